/*
 * Lets the user choose which card an automation sends, either platform cards for each sending
 * account or the shop's own smart cards. The selection belongs to the parent: the components
 * receive it as `value` or `entry` and report a changed copy through `onChange`. For platform
 * cards, the account checklist produces the entries, and each row then loads the cards of its
 * account and may fill in the card by itself. Smart cards are passed in already loaded and are
 * merely filtered here. Accounts and cards that have since disappeared stay visible with a label
 * saying so, so that the user can replace or remove them.
 */
import './cards.css'
import { Plus, X } from 'lucide-react'
import { useEffect } from 'react'
import type {
  AutomationChannel,
  AutomationSmartCard,
  CardAccountEntry,
  SmartCardEntry,
} from '#common/channels/flows/records.ts'
import { automationLimits } from '#common/channels/flows/vocabularies.ts'
import {
  CARD_PLATFORM_LABELS,
  CARD_TYPE_LABELS,
  CARD_TYPE_PLATFORMS,
  type PlatformCardType,
} from '#common/console/cards.ts'
import { isConnected } from '#common/console/platforms.ts'
import { CardCatalogNotice, useCardCatalog } from '#ui/console/shared/card-catalog.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { Button, ChecklistPicker, Field, NativeSelect, RemoveTool } from '#ui/kit/parts/index.ts'
import { withChosen } from './choice.tsx'

/**
 * `value` has one entry per chosen account, and `card_id` is an empty string until a card is
 * chosen. `channels` may hold accounts of other platforms or disconnected ones, as the picker
 * filters them itself.
 */
type SendAccountPickerProps = {
  type: PlatformCardType
  value: readonly CardAccountEntry[]
  channels: readonly AutomationChannel[]
  onChange(value: CardAccountEntry[]): void
}

/** Selects the accounts that send a platform's card, and the card for each of them. */
export function SendAccountPicker({ type, value, channels, onChange }: SendAccountPickerProps) {
  // Searches the unfiltered accounts, so one that was disconnected after being chosen still shows
  // its name.
  const accountOf = (id: string) => channels.find(channel => channel.id === id)
  // Entries that remain checked are reused, which keeps their cards. With `[{a, card 7}]` stored
  // and `a` and `b` checked, the result is `[{a, card 7}, {b, ''}]`. Unchecking an account
  // discards its card.
  const choose = (ids: readonly string[]) =>
    onChange(ids.map(id => value.find(({ channel_id }) => channel_id === id) ?? { channel_id: id, card_id: '' }))
  return (
    <div className="stack">
      <Field label="发送账号">
        <ChecklistPicker
          label="发送账号"
          placeholder="选择发送账号（可多选，选完自动匹配卡片）"
          searchLabel="搜索发送账号"
          searchHint="搜索..."
          empty="没有找到选项"
          options={channels.filter(
            ({ platform, authorized, status }) =>
              platform === CARD_TYPE_PLATFORMS[type] && isConnected(authorized, status),
          )}
          value={value.map(({ channel_id }) => channel_id)}
          summary={value.map(({ channel_id }) => accountOf(channel_id)?.name ?? '账号已失效').join('、')}
          most={automationLimits.cards}
          onChange={choose}
        />
      </Field>
      {value.length > 0 && (
        <ul className="account-cards">
          {value.map((entry, index) => (
            <AccountCardRow
              key={entry.channel_id}
              entry={entry}
              type={type}
              account={accountOf(entry.channel_id)}
              onChange={next => onChange(value.with(index, next))}
              remove={() => onChange(value.toSpliced(index, 1))}
            />
          ))}
        </ul>
      )}
    </div>
  )
}

/**
 * The row changes nothing itself. Its parent puts the reported entry at the row's place or removes
 * it there.
 */
type AccountCardRowProps = {
  entry: CardAccountEntry
  type: PlatformCardType
  /** Undefined if the account no longer exists. */
  account: AutomationChannel | undefined
  /**
   * Expects the whole entry, with `channel_id` included, because it replaces the old one.
   */
  onChange(entry: CardAccountEntry): void
  remove(): void
}

/** An account and the card that it sends. */
export function AccountCardRow({ entry, type, account, onChange, remove }: AccountCardRowProps) {
  const { channel_id, card_id } = entry
  // For `collect_card` no catalog is requested and no card select is shown, so its `card_id` stays
  // as it is.
  const hasCards = type !== 'collect_card'
  const catalog = useCardCatalog({
    path: '/automations/card-catalog',
    group: 'automation-card-catalog',
    channelId: channel_id,
    type,
    enabled: hasCards,
  })
  // While the catalog is loading, or if the account's card service isn't configured, the list is
  // empty. That hides the select and prevents the automatic choice below.
  const cards = catalog.data?.configured ? catalog.data.items : []
  // Defined only if there is exactly one card. With two or more the user has to decide.
  const only = cards.length === 1 ? cards[0]?.id : undefined
  // Runs after every render: if two rows load their cards at the same time, the second change is based on a stale list
  // and overwrites the first.
  useEffect(() => {
    // Take rows A and B that both start from empty cards. A reports `[A1, '']`, B reports `['',
    // B1]` and wins; on the next render A is still empty and reports `[A1, B1]`. After that
    // `card_id` is set, which ends the repetition. A stored card that is no longer in the catalog
    // isn't empty either, so it is not replaced. Clearing the card of an account with a single one
    // fills it in again.
    if (only && !card_id) onChange({ channel_id, card_id: only })
  })
  return (
    <li>
      <b className="cut" title={account?.name}>
        {account?.name ?? '账号已失效'}
      </b>
      {hasCards && (
        <div className="card">
          <CardCatalogNotice
            catalog={catalog}
            loading="读取卡片中…"
            unconfigured="该账号的卡片服务尚未配置"
            empty={`该账号暂无「${CARD_TYPE_LABELS[type]}」，请先在平台创建卡片`}
          />
          {cards.length > 0 && (
            <NativeSelect
              aria-label={`${account?.name ?? '发送账号'}卡片`}
              value={card_id}
              onChange={event => onChange({ channel_id, card_id: event.target.value })}
            >
              <Options
                first="请选择卡片"
                options={withChosen(
                  cards.map(({ id, name }) => [id, name]),
                  card_id,
                  '卡片已失效',
                )}
              />
            </NativeSelect>
          )}
        </div>
      )}
      <RemoveTool label={`移除发送账号 ${account?.name ?? channel_id}`} onClick={remove}>
        <X className="icon" />
      </RemoveTool>
    </li>
  )
}

/**
 * The `[value, label]` pairs that `withChosen` and `Options` work with.
 */
const namesOf = (records: readonly { id: string; name: string }[]) => records.map(({ id, name }) => [id, name] as const)
/**
 * Inactive cards can't be newly chosen. If one is already stored, `withChosen` adds it back as
 * '卡片已失效', so the select doesn't silently show another choice.
 */
const isOffered = ({ status }: AutomationSmartCard) => status === 'active'

/**
 * `value` is the card's id, or an empty string as long as none is chosen.
 */
type SmartCardSelectProps = {
  cards: readonly AutomationSmartCard[]
  value: string
  onChange(cardId: string): void
}

/** Selects a smart card of any account. */
export const SmartCardSelect = ({ cards, value, onChange }: SmartCardSelectProps) => (
  <Field label="消息卡片">
    <NativeSelect value={value} onChange={event => onChange(event.target.value)}>
      <Options first="请选择卡片" options={withChosen(namesOf(cards.filter(isOffered)), value, '卡片已失效')} />
    </NativeSelect>
  </Field>
)

/**
 * The wider type lets a platform that is just a string be looked up, which may find nothing.
 */
const platformLabels: Readonly<Record<string, string>> = CARD_PLATFORM_LABELS

/**
 * The order of `value` is the order of the rows. A new row starts with two empty ids, and the add
 * button is disabled once the limit is reached.
 */
type SmartCardPickerProps = {
  channels: readonly AutomationChannel[]
  cards: readonly AutomationSmartCard[]
  value: readonly SmartCardEntry[]
  onChange(value: SmartCardEntry[]): void
}

/** Selects a different smart card for each account. */
export function SmartCardPicker({ channels, cards, value, onChange }: SmartCardPickerProps) {
  // `Object.hasOwn` accepts only platforms listed in the labels. A plain lookup would also find
  // inherited names such as `toString`.
  const accounts = channels.filter(
    ({ platform, authorized, status }) => Object.hasOwn(platformLabels, platform) && isConnected(authorized, status),
  )
  // The platform comes first, which distinguishes accounts of the same name on different
  // platforms. A stored account's platform may have no label, and then its raw value is shown.
  const nameOf = ({ platform, name }: AutomationChannel) => `${platformLabels[platform] ?? platform} · ${name}`
  return (
    <div className="stack">
      <b>消息内容</b>
      <ol className="account-cards">
        {value.map(({ channel_id, smart_card_id }, index) => {
          // Counts from 1, for the labels that screen readers announce.
          const place = index + 1
          // An account can have just one row. With accounts a, b and c and rows for a and b, the
          // first row offers a and c, and the second b and c. A row has to keep its own account,
          // or its select couldn't show it.
          const isFree = ({ id }: AutomationChannel) => id === channel_id || !value.some(row => row.channel_id === id)
          // Looked up among all channels rather than `accounts`: a disconnected account keeps its
          // name, and only one that is gone reads '账号已失效'.
          const stored = channels.find(({ id }) => id === channel_id)
          const free = accounts.filter(isFree).map(account => [account.id, nameOf(account)] as const)
          // A row without an account offers no cards, not even ones whose own `channel_id` is
          // empty. Selecting another account also resets the card, since cards belong to one
          // account.
          const offered = cards.filter(card => isOffered(card) && channel_id !== '' && card.channel_id === channel_id)
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a row without an account is its place
            <li key={index}>
              <NativeSelect
                aria-label={`卡片渠道账号 ${place}`}
                value={channel_id}
                onChange={event => onChange(value.with(index, { channel_id: event.target.value, smart_card_id: '' }))}
              >
                <Options
                  first="选择渠道账号"
                  options={withChosen(free, channel_id, stored ? nameOf(stored) : '账号已失效')}
                />
              </NativeSelect>
              <NativeSelect
                aria-label={`消息卡片 ${place}`}
                value={smart_card_id}
                onChange={event => onChange(value.with(index, { channel_id, smart_card_id: event.target.value }))}
              >
                <Options first="请选择卡片" options={withChosen(namesOf(offered), smart_card_id, '卡片已失效')} />
              </NativeSelect>
              <RemoveTool label={`移除卡片条件 ${place}`} onClick={() => onChange(value.toSpliced(index, 1))}>
                <X className="icon" />
              </RemoveTool>
            </li>
          )
        })}
      </ol>
      <Button
        variant="link"
        className="start"
        disabled={value.length >= automationLimits.cards}
        onClick={() => onChange([...value, { channel_id: '', smart_card_id: '' }])}
      >
        <Plus className="icon" />
        添加条件
      </Button>
    </div>
  )
}
