/*
 * Lets the user browse and filter virtual people and choose one look of one person. The dialog
 * owns a library: filters and buttons call its methods, and the state read from its store comes
 * back as props to the list, the filters and the person's view. `person` in that state decides
 * whether the list or the looks are shown. A choice leaves through `onSelect` and closes the
 * dialog, after which the picker field keeps the look and passes its id to the parent.
 * `usePresetLook` finds the look for an id that wasn't picked in the field.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Check, UserRound, X } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import type { PlatformPortrait, PlatformPortraitLook } from '#common/creation/persons.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { ModeDrawing } from '#ui/kit/drawings/index.ts'
import {
  Button,
  ChoiceDialog,
  EmptyFace,
  FailedFace,
  Failure,
  Input,
  LazyPicture,
  LoadingFace,
  MediaCard,
  MediaGrid,
  NativeSelect,
  SearchInput,
  Tool,
} from '#ui/kit/parts/index.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import type { ChosenPreset } from '../rules.ts'
import { createPlatformLibrary, type PlatformLibrary, type PlatformLibraryState } from './platform-library.ts'
import './platform.css'

type PlatformPortraitPickerProps = {
  /** The id of a look; empty for none. */
  value: string
  /**
   * Blocks removing the look and opening the dialog; the dialog itself doesn't receive it.
   */
  disabled?: boolean
  /** The number by which prompts refer to the look. */
  reference?: number
  /** Gets an empty text when the look is removed. */
  onChange(id: string): void
}

/** A field that holds one of the platform's people. */
export function PlatformPortraitPicker({ value, disabled, reference, onChange }: PlatformPortraitPickerProps) {
  const [open, setOpen] = useState(false)
  // The whole look is kept because the parent gets, and hands back, nothing but its id.
  const [picked, setPicked] = useState<PlatformPortraitLook>()
  // True once the parent returns the id just picked. If 'platform_1' was picked and `value`
  // becomes 'platform_2', the pick no longer counts and the query takes over.
  const isPicked = picked?.id === value
  // Hooks can't be called conditionally, so the empty id is what turns the request off.
  const known = usePresetLook(isPicked ? '' : value)
  const look = isPicked ? picked : known

  return (
    <div className="platform-picker">
      {value && (
        <div className="chosen">
          {look ? (
            <LazyPicture src={look.url} alt="" ratio="3 / 4" referrerPolicy="no-referrer" />
          ) : (
            <UserRound className="icon" aria-hidden="true" />
          )}
          <span className="words">
            <b className="cut">{look?.name ?? '已选平台形象'}</b>
            <small className="quiet">平台虚拟人物 · 无需本人扫码</small>
            {reference !== undefined && <small className="quiet">{`@图片${reference} · 人物参考`}</small>}
          </span>
          <Tool label="移除平台形象" disabled={disabled} onClick={() => onChange('')}>
            <X className="icon" />
          </Tool>
        </div>
      )}
      <Button variant="outline" disabled={disabled} onClick={() => setOpen(true)}>
        {value ? '更换平台形象' : '平台形象库'}
      </Button>
      <PlatformPortraitDialog
        open={open}
        onOpenChange={setOpen}
        selectedId={value}
        onSelect={chosen => {
          setPicked(chosen)
          onChange(chosen.id)
        }}
      />
    </div>
  )
}

/** The ready-made person with this id, of the platform or not; undefined until it has loaded. */
export function usePresetLook(id: string): ChosenPreset | undefined {
  // The account's key is part of the query key, so accounts with different keys don't share a
  // cached answer.
  const session = useSession()
  const { data } = useQuery<ChosenPreset | null>({
    queryKey: ['preset-look', accountKey(session), id],
    networkMode: 'always',
    // Every answer has new URLs: refetching on focus would make the picture flicker.
    staleTime: 120_000,
    enabled: session.user !== null && id !== '',
    // The prefix decides the source: an id such as 'platform_7' is requested by itself, any other
    // is searched for in the whole catalogue. A miss there becomes null, because a query function
    // must not return undefined.
    async queryFn() {
      if (id.startsWith('platform_')) return creationApi.platformPortrait(id)
      const { presets = [] } = await creationApi.portraitCatalog()
      return presets.find(preset => preset.id === id) ?? null
    },
  })
  // Null for an unknown id and data that hasn't arrived both become undefined, so callers have one
  // case to handle.
  return id ? (data ?? undefined) : undefined
}

type PlatformPortraitDialogProps = {
  open: boolean
  onOpenChange(open: boolean): void
  onSelect(look: PlatformPortraitLook): void
  /** The look that is chosen now. */
  selectedId?: string
}

/** "平台形象库": virtual people, who need no authorisation. */
export function PlatformPortraitDialog({ open, onOpenChange, onSelect, selectedId }: PlatformPortraitDialogProps) {
  // The initialiser runs once for each mounted dialog. Creating the library directly in the body
  // would make a new store at each render and lose the filters and the people loaded so far.
  const [library] = useState(() => createPlatformLibrary(creationApi.platformPortraits))
  const state = useStore(library.store)
  const { person } = state
  // `library.close` is the cleanup, so it runs when `open` turns false and also on unmount. It is
  // passed on as a bare function, like the other library methods used as handlers below, so these
  // must work without `this`.
  useEffect(() => {
    if (!open) return
    library.open()
    return library.close
  }, [library, open])
  /** The scroll position of the list, restored when the user comes back from a person. */
  const scrolled = useRef(0)

  // Both ways to a look end here: the click on a person who has just one, and the click in the
  // person's own view.
  function choose(look: PlatformPortraitLook) {
    onSelect(look)
    onOpenChange(false)
  }
  // Handles a click on a person. Exactly one image is chosen at once, which saves a step; two or
  // more open the person's view. A person without images also gets there, since `only` is
  // undefined then.
  function look(chosen: PlatformPortrait, card: Element) {
    const [only, ...more] = chosen.images
    if (only && more.length === 0) return choose(only)
    // Has to be read before `show` replaces the list with the looks. It is 0 if the card isn't
    // inside a `.dialog-body`.
    scrolled.current = card.closest('.dialog-body')?.scrollTop ?? 0
    library.show(chosen)
  }

  return (
    <ChoiceDialog
      open={open}
      className="platform-portraits"
      title="平台形象库"
      text="官方提供的虚拟人物，选好形象即可使用，无需本人扫码授权。"
      toolbar={
        person ? (
          <PersonHead person={person} onBack={() => library.show(null)} />
        ) : (
          <PlatformFilters library={library} state={state} />
        )
      }
      view={person?.id ?? ''}
      cancelLabel="关闭"
      onClose={() => onOpenChange(false)}
    >
      {person ? (
        <Looks person={person} selectedId={selectedId} onChoose={choose} />
      ) : (
        <People library={library} state={state} selectedId={selectedId} onLook={look} scrolled={scrolled} />
      )}
    </ChoiceDialog>
  )
}

type PeopleProps = {
  library: PlatformLibrary
  state: PlatformLibraryState
  selectedId?: string
  /**
   * Owned by the dialog, because this list is unmounted while a person is shown. 0 means that
   * there is nothing to restore.
   */
  scrolled: { current: number }
  onLook(person: PlatformPortrait, card: Element): void
}

/**
 * Leaves out what is empty, separator included: no country, '女' and 30 give "女 · 30岁".
 */
const aboutPerson = ({ country, gender, age }: PlatformPortrait) =>
  [country, gender, age && `${age}岁`].filter(Boolean).join(' · ')

function People({ library, state, selectedId, scrolled, onLook }: PeopleProps) {
  const { people, total, hasMore, loading, error } = state
  // A ref callback: React calls it with the element when the list is mounted, which is the first
  // moment at which its scrolling parent can be found, and with null when it goes away.
  const goOn = (grid: HTMLElement | null) => {
    const list = grid?.closest('.dialog-body')
    if (!list || scrolled.current === 0) return
    list.scrollTop = scrolled.current
    // Makes the restoring happen once. The callback is a new function at each render, so React may
    // call it again, and the user would be pulled back to the old position.
    scrolled.current = 0
  }
  // These faces fill the dialog only while there are no people. An error comes first, and a
  // `total` of null counts as loading, so "nothing found" can't appear before a total is known.
  if (people.length === 0) {
    if (error) return <FailedFace title="形象库未能加载" text={error} retryLabel="重新加载" onRetry={library.reload} />
    if (loading || total === null) return <LoadingFace label="正在加载形象…" />
    return <EmptyFace drawing={<ModeDrawing name="avatar" />} title="暂未找到匹配人物，试试其他描述或筛选。" />
  }
  // With people on the screen, an error is shown below them and takes the place of the button for
  // more. While loading, that button stays visible as busy even if `hasMore` is false.
  return (
    <div className="stack" ref={goOn}>
      <MediaGrid label="平台人物">
        {people.map(person => {
          const { id, name, images } = person
          // One matching look marks the whole person, though the card's picture is the first look,
          // not necessarily the chosen one.
          const isChosen = images.some(look => look.id === selectedId)
          return (
            <MediaCard
              key={id}
              aria-label={`查看${name}的${images.length}套造型`}
              picture={<LazyPicture src={images[0]?.url} alt="" referrerPolicy="no-referrer" />}
              badge={`${images.length} 套造型`}
              title={name}
              text={aboutPerson(person)}
              chosen={isChosen || undefined}
              onClick={event => onLook(person, event.currentTarget)}
            />
          )
        })}
      </MediaGrid>
      {error && (
        <Failure
          title={error}
          action={
            <Button variant="outline" size="sm" onClick={library.reload}>
              重新加载
            </Button>
          }
        />
      )}
      {!error && (hasMore || loading) && (
        <Button variant="outline" className="more" busy={loading} onClick={library.more}>
          {loading ? '正在加载形象…' : '加载更多人物'}
        </Button>
      )}
    </div>
  )
}

/**
 * Takes the place of the filters in the toolbar while a person is shown.
 */
const PersonHead = ({ person: { name, images }, onBack }: { person: PlatformPortrait; onBack(): void }) => (
  <div className="beside">
    <Button variant="outline" size="sm" onClick={onBack}>
      <ArrowLeft className="icon" />
      返回人物列表
    </Button>
    <b className="cut">{name}</b>
    <span className="small quiet">{`${images.length} 套造型`}</span>
  </div>
)

type LooksProps = { person: PlatformPortrait; selectedId?: string; onChoose(look: PlatformPortraitLook): void }

/**
 * The look that is already chosen can be clicked too; it is reported again and the dialog closes.
 */
const Looks = ({ person: { name, description, images }, selectedId, onChoose }: LooksProps) => (
  <div className="stack">
    {description && <p className="quiet">{description}</p>}
    <MediaGrid label={`${name}的造型`} least={168}>
      {images.map(look => (
        <MediaCard
          key={look.id}
          aria-label={`使用${look.name}造型${look.look}`}
          picture={<LazyPicture src={look.url} alt="" referrerPolicy="no-referrer" />}
          title={`造型 ${look.look}`}
          text={look.id === selectedId ? <Check className="icon" aria-label="已选择" /> : '选择形象'}
          chosen={look.id === selectedId}
          onClick={() => onChoose(look)}
        />
      ))}
    </MediaGrid>
  </div>
)

const genders = [
  ['', '全部性别'],
  ['女', '女'],
  ['男', '男'],
] as const

/**
 * The value is what the library gets, the label only what the user reads: '51-100' appears as "51
 * 岁以上".
 */
const ages = [
  ['', '全部年龄'],
  ['18-25', '18–25 岁'],
  ['26-35', '26–35 岁'],
  ['36-50', '36–50 岁'],
  ['51-100', '51 岁以上'],
] as const

/**
 * Suggestions only; the field accepts other text of up to 60 characters.
 */
const countries = ['中国', '日本', '韩国', '美国']

type Options = readonly (readonly [value: string, label: string])[]

/**
 * The selection follows `value`, so a change becomes visible once it is in the library's state.
 * Values serve as keys and must be unique within `options`.
 */
const Filter = (props: { label: string; value: string; options: Options; onChange(value: string): void }) => (
  <NativeSelect aria-label={props.label} value={props.value} onChange={event => props.onChange(event.target.value)}>
    {props.options.map(([value, label]) => (
      <option key={value} value={value}>
        {label}
      </option>
    ))}
  </NativeSelect>
)

/** The filters, and the number of people found. */
function PlatformFilters({ library, state }: { library: PlatformLibrary; state: PlatformLibraryState }) {
  // The two text fields show `searchText` and `countryText`, which follow the typing, whereas the
  // link to all countries depends on `country`. While `total` is null the status line says that
  // the catalogue is being read, or nothing if there is an error.
  const { searchText, countryText, country, gender, age, total } = state
  // Ties the input to its list of suggestions by an id that stays unique if this component is on
  // the page twice.
  const suggestions = useId()
  return (
    <div className="filters">
      <form
        className="beside"
        onSubmit={event => {
          // Otherwise the browser would submit the form itself and load the page anew. The Enter
          // key and the button both arrive here.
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
