/*
 * Lets the user build a list of cards, each picked by account and then by card. The same list
 * serves cards that trigger a task and cards that it sends; `type` and `output` decide the
 * catalogue, the wording and the limit. The entries belong to the parent, and each row hands back
 * a complete new entry for its place. A row's own state is just its popover and search text.
 */
import { ChevronDown, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { searchedText } from '#common/checks.ts'
import { isConnected } from '#common/console/platforms.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import type { TaskCardRef } from '#common/staff/tasks.ts'
import { CardCatalogNotice, useCardCatalog } from '#ui/console/shared/card-catalog.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import {
  Button,
  NativeSelect,
  Popover,
  PopoverContent,
  PopoverTrigger,
  RemoveTool,
  SearchInput,
} from '#ui/kit/parts/index.ts'
import type { Catalogue } from '../../shared/form.tsx'
import { emptyCard } from './form.ts'

/**
 * The number of rows at which the add button is disabled. A longer stored list is still shown in
 * full and isn't cut.
 */
const MOST = { sent: 100, met: 20 }

/** Whether the account's cards can be read. */
const hasCards = ({ status = '', data }: ConsoleRecord) =>
  data.platform === 'xiaohongshu' && isConnected(data.authorized, status)

type Kind = {
  type: 'note_card' | 'contact_card'
  /** True for cards that the task sends, false for cards that trigger it. */
  output: boolean
}

type TaskCardListProps = Partial<Kind> & {
  /**
   * Should hold at least one entry, possibly a blank one. `taskFormOf` ensures this at the start,
   * and a sole row can't be removed. The check in `faultOf` would accept an empty list, since it
   * only looks for blank or repeated entries.
   */
  value: readonly TaskCardRef[]
  /**
   * Receives a new array; `value` itself isn't changed.
   */
  onChange(value: TaskCardRef[]): void
  channels: Catalogue
  disabled: boolean
}

/** Selects cards from the shop's accounts. */
export function TaskCardList({ value, onChange, channels, disabled, ...kind }: TaskCardListProps) {
  // Without a kind, the list is for note cards that trigger the task, which is how the trigger
  // section uses it.
  const { type = 'note_card', output = false } = kind
  return (
    <div className="stack">
      <b>{output ? '选择卡片' : '消息内容属于'}</b>
      {channels.error && (
        <p className="small trouble" role="alert">
          {channels.error}
        </p>
      )}
      <ul className="task-cards">
        {value.map((entry, index) => (
          <TaskCardRow
            // biome-ignore lint/suspicious/noArrayIndexKey: a card is its place
            key={index}
            entry={entry}
            index={index}
            channels={channels}
            disabled={disabled}
            type={type}
            output={output}
            onChange={next => onChange(value.with(index, next))}
            remove={value.length > 1 ? () => onChange(value.toSpliced(index, 1)) : undefined}
          />
        ))}
      </ul>
      {output && <p className="small quiet">最多可添加100条</p>}
      <Button
        variant="link"
        className="start"
        disabled={disabled || value.length >= (output ? MOST.sent : MOST.met)}
        onClick={() => onChange([...value, emptyCard])}
      >
        <Plus className="icon" />
        {output ? '添加卡片' : '添加笔记卡'}
      </Button>
    </div>
  )
}

type TaskCardRowProps = Kind & {
  entry: TaskCardRef
  index: number
  channels: Catalogue
  disabled: boolean
  /**
   * Replaces the whole entry. Choosing another account therefore sends an empty `card_id`, so that
   * a card of the former account isn't kept with the new one.
   */
  onChange(entry: TaskCardRef): void
  /**
   * Undefined for a sole row, which then shows no remove button.
   */
  remove: (() => void) | undefined
}

function TaskCardRow({ entry, index, channels, disabled, onChange, remove, type, output }: TaskCardRowProps) {
  const { channel_id, card_id } = entry
  // Rows are keyed by place, so this state belongs to the place and not to the card. After the
  // first of three rows is removed, the second entry takes over the first row's state.
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  // Each row reads the catalogue of its own account, so rows with different accounts offer
  // different cards.
  const catalog = useCardCatalog({
    ...(output
      ? { path: '/task-message-card-catalog', group: 'task-message-card-catalog' }
      : { path: '/task-note-catalog', group: 'task-note-catalog', oneType: true }),
    channelId: channel_id,
    type,
  })
  const word = type === 'contact_card' ? '小红书名片卡' : '笔记卡'
  const place = `第${index + 1}条${output ? '发送' : ''}`
  const label = `${place}${word}`

  const accounts = channels.items.filter(hasCards)
  // True if the stored account isn't among the usable ones, for example because it was
  // disconnected or the accounts are still loading. It then gets an option of its own; otherwise
  // the select would have a value that none of its options matches.
  const isLost = channel_id !== '' && !accounts.some(({ id }) => id === channel_id)
  const gone = channels.loading ? '…' : '暂不可用'
  // An account without a configured card service counts as having no cards, whatever else the
  // answer holds.
  const cards = catalog.data?.configured === false ? [] : (catalog.data?.items ?? [])
  // Finds the search text anywhere in the name, ignoring case.
  const found = cards.filter(({ name }) => name.toLowerCase().includes(searchedText(search).toLowerCase()))
  // Looks in `cards`, not in `found`, so searching doesn't change the name on the trigger. A card
  // that is missing from the catalogue keeps its id and is merely labelled as unavailable.
  const chosen = cards.find(({ id }) => id === card_id)?.name ?? (catalog.isLoading ? '…' : '暂不可用')

  function turn(next: boolean) {
    // Cleared on opening and on closing, so each opening starts with the full list.
    setSearch('')
    setOpen(next)
  }
  return (
    <li>
      <NativeSelect
        aria-label={`${place}小红书账号`}
        disabled={disabled}
        value={channel_id}
        onChange={event => onChange({ channel_id: event.target.value, card_id: '' })}
      >
        <Options
          first="请选择小红书账号"
          options={[
            ...accounts.map(({ id, name }) => [id, name] as const),
            ...(isLost ? [[channel_id, gone] as const] : []),
          ]}
        />
      </NativeSelect>
      <Popover open={open && !disabled} onOpenChange={turn}>
        <PopoverTrigger
          type="button"
          className="input select-trigger"
          aria-label={label}
          title={card_id && chosen}
          data-placeholder={card_id ? undefined : ''}
          disabled={disabled}
        >
          <span className="cut">{card_id ? chosen : `请选择${word}`}</span>
          <ChevronDown className="icon" />
        </PopoverTrigger>
        <PopoverContent align="start" className="checklist" aria-label={label}>
          <SearchInput
            aria-label={`搜索${label}`}
            placeholder="搜索..."
            value={search}
            onChange={event => setSearch(event.target.value)}
          />
          {channel_id && (
            <CardCatalogNotice catalog={catalog} loading="读取笔记卡中…" unconfigured="该账号的卡片服务尚未配置" />
          )}
          <div className="options">
            {found.map(({ id, name }) => (
              <button
                key={id}
                type="button"
                className="row"
                aria-pressed={id === card_id}
                onClick={() => {
                  // Repeats the account because the parent swaps the entry as a whole.
                  onChange({ channel_id, card_id: id })
                  // Goes through `turn` so that the search is cleared too.
                  turn(false)
                }}
              >
                {name}
              </button>
            ))}
            {found.length === 0 && (!channel_id || (catalog.data && catalog.data.configured !== false)) && (
              <p className="quiet">没有找到选项</p>
            )}
          </div>
        </PopoverContent>
      </Popover>
      {remove && (
        <RemoveTool label={`移除${label}`} disabled={disabled} onClick={remove}>
          <X className="icon" />
        </RemoveTool>
      )}
    </li>
  )
}
