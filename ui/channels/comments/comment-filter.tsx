/*
 * Renders the search controls above a list of comments and edits the typed half of a useFilter
 * value; applying and resetting are left to the owner through onSearch and onReset. The platform
 * in the typed filter decides the controls: xiaohongshu gets dates and reply states besides the
 * text and account inputs.
 */
import { COMMENT_REPLY_STATES, type CommentFilter } from '#common/channels/comments.ts'
import { FilterButtons } from '#ui/console/shared/lists/record-table.tsx'
import { searchField, type useFilter } from '#ui/console/shared/lists/use-paged-list.ts'
import { ChecklistPicker, DateInput, SearchInput } from '#ui/kit/parts/index.ts'
import { endOfDay, startOfDay, toDateInputValue } from './rules.ts'

type CommentFilterBarProps = {
  filter: ReturnType<typeof useFilter<CommentFilter>>
  accounts: readonly { id: string; name: string }[]
  onSearch(): void
  onReset(): void
}

/** Applies only after "搜索". */
export function CommentFilterBar({ filter, accounts, onSearch, onReset }: CommentFilterBarProps) {
  const { typed, type } = filter
  const isRedbook = typed.platform === 'xiaohongshu'
  // Called as plain functions, picker and day return their elements in place. As components
  // defined in here they would be new types on each render, and React would remount their inputs.
  const picker = (label: string, options: typeof accounts, field: 'channel_ids' | 'states') => (
    <CommentPicker label={label} choices={options} value={typed[field]} onChange={ids => type({ [field]: ids })} />
  )
  // A cleared date parses to undefined, so the earlier time stays. Picking 2026-12-27 stores
  // 00:00:00 of that day for start and 23:59:59 for end, in local time.
  const day = (label: string, field: 'start' | 'end', read: typeof startOfDay) => (
    <DateInput
      aria-label={label}
      value={toDateInputValue(typed[field])}
      onChange={day => type({ [field]: read(day) ?? typed[field] })}
    />
  )
  return (
    <search className="beside filters">
      <SearchInput
        aria-label="搜索评论"
        placeholder={isRedbook ? '请输入笔记名称或顾客名称' : '请输入顾客名称'}
        {...searchField(filter, onSearch)}
      />
      {isRedbook && (
        <>
          <span className="quiet">评论时间</span>
          {day('评论开始日期', 'start', startOfDay)}
          {day('评论结束日期', 'end', endOfDay)}
        </>
      )}
      {picker(isRedbook ? '小红书账号' : '视频号账号', accounts, 'channel_ids')}
      {isRedbook &&
        picker(
          '回复状态',
          COMMENT_REPLY_STATES.map(([id, name]) => ({ id, name })),
          'states',
        )}
      <FilterButtons onReset={onReset} onSearch={onSearch} />
    </search>
  )
}

type CommentPickerProps = {
  label: string
  choices: readonly { id: string; name: string }[]
  value: readonly string[]
  onChange(ids: string[]): void
}

/**
 * The summary follows the order of choices, not of ticking: choices A, B, C with value [C, A] end
 * in A、C. Ids without a choice aren't named.
 */
const CommentPicker = ({ label, choices, value, onChange }: CommentPickerProps) => (
  <ChecklistPicker
    label={label}
    placeholder={`${label}　请选择${label}`}
    options={choices}
    value={value}
    summary={`${label}　${choices
      .filter(({ id }) => value.includes(id))
      .map(({ name }) => name)
      .join('、')}`}
    searchLabel={`${label}搜索`}
    searchHint="搜索..."
    empty="没有找到选项"
    onChange={onChange}
  />
)
