/*
 * Draws the search form, the filters and the result count above the list of platform people. The
 * fields are controlled by the library's state, and each change goes straight to a library method.
 * They take effect at different moments: gender and age at once, the country after a pause in
 * typing, and the search text on submitting.
 */
import { useId } from 'react'
import { Button, Input, NativeSelect, SearchInput } from '#ui/kit/parts/index.ts'
import type { PlatformLibrary, PlatformLibraryState } from './platform-library.ts'

/**
 * The first value of each pair goes to the library unchanged and the second is only the label. The
 * empty value means no restriction.
 */
const genders = [
  ['', '全部性别'],
  ['女', '女'],
  ['男', '男'],
] as const

/**
 * The ranges are sent as these strings with a plain hyphen; the dash is for display only. The last
 * one is labelled as open-ended but asks for 51-100.
 */
const ages = [
  ['', '全部年龄'],
  ['18-25', '18–25 岁'],
  ['26-35', '26–35 岁'],
  ['36-50', '36–50 岁'],
  ['51-100', '51 岁以上'],
] as const

/**
 * Mere suggestions for the datalist; any other country can be typed.
 */
const countries = ['中国', '日本', '韩国', '美国']

type Options = readonly (readonly [value: string, label: string])[]

const Filter = (props: { label: string; value: string; options: Options; onChange(value: string): void }) => (
  <NativeSelect aria-label={props.label} value={props.value} onChange={event => props.onChange(event.target.value)}>
    {props.options.map(([value, label]) => (
      <option key={value} value={value}>
        {label}
      </option>
    ))}
  </NativeSelect>
)

/** What the platform's people are narrowed by, and how many are left. */
export function PlatformFilters({ library, state }: { library: PlatformLibrary; state: PlatformLibraryState }) {
  // `countryText` is what stands in the field and `country` what is asked for, so the link to all
  // countries follows the filter in use and not unfinished typing. `total` goes back to null with
  // every new filter, which brings the loading text back until an answer or an error comes.
  const { searchText, countryText, country, gender, age, total } = state
  const suggestions = useId()
  return (
    <div className="filters">
      <form
        className="beside"
        onSubmit={event => {
          // Keeps the browser from submitting the form itself, which would load the page anew and
          // lose the dialog.
          event.preventDefault()
          library.search()
        }}
      >
        <SearchInput
          aria-label="搜索平台人物"
          placeholder="例如：亲切的探店博主、专业房产经纪人、工厂讲解员"
          maxLength={200}
          value={searchText}
          onChange={event => library.typeSearch(event.target.value)}
        />
        <Button type="submit" variant="secondary">
          搜索
        </Button>
      </form>
      <div className="beside">
        <Filter label="人物性别" value={gender} options={genders} onChange={library.setGender} />
        <Filter label="人物年龄" value={age} options={ages} onChange={library.setAge} />
        <span className="beside country">
          <span className="small quiet">国家与地区</span>
          <Input
            aria-label="人物国家与地区"
            placeholder="全部"
            maxLength={60}
            list={suggestions}
            value={countryText}
            onChange={event => library.typeCountry(event.target.value)}
          />
          <datalist id={suggestions}>
            {countries.map(name => (
              <option key={name} value={name} />
            ))}
          </datalist>
        </span>
        {country && (
          <Button variant="link" size="sm" onClick={library.allCountries}>
            查看所有国家
          </Button>
        )}
      </div>
      <p className="beside small quiet" role="status">
        <span>
          {total === null ? !state.error && '正在读取人物目录…' : `共 ${total.toLocaleString('zh-CN')} 个人物`}
        </span>
        <span className="push">点击人物查看全部造型</span>
      </p>
    </div>
  )
}
