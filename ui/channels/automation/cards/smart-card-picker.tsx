/*
 * Offers smart cards in two ways: a single select over the cards of the whole shop, or a list of
 * rows that pair an account with one of its cards. Accounts and cards come in as props and are
 * filtered on each render, and changes go out as new lists or ids. In the list, the choice in one
 * row limits the accounts that the others offer.
 */
import './cards.css'
import { Plus, X } from 'lucide-react'
import type { AutomationChannel, AutomationSmartCard, SmartCardEntry } from '#common/channels/flows/records.ts'
import { automationLimits } from '#common/channels/flows/vocabularies.ts'
import { CARD_PLATFORM_LABELS } from '#common/console/cards.ts'
import { isConnected } from '#common/console/platforms.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { Button, Field, NativeSelect, RemoveTool } from '#ui/kit/parts/index.ts'
import { withChosen } from '../offered.ts'

const namesOf = (records: readonly { id: string; name: string }[]) => records.map(({ id, name }) => [id, name] as const)
/**
 * Applies to the choices only. The stored id is handed to `withChosen` separately, along with a
 * label in case it isn't offered.
 */
const isOffered = ({ status }: AutomationSmartCard) => status === 'active'

/**
 * An empty `value` means that no card is chosen.
 */
type SmartCardSelectProps = {
  cards: readonly AutomationSmartCard[]
  value: string
  onChange(cardId: string): void
}

/** One of the shop's smart cards, whatever account it belongs to. */
export const SmartCardSelect = ({ cards, value, onChange }: SmartCardSelectProps) => (
  <Field label="消息卡片">
    <NativeSelect value={value} onChange={event => onChange(event.target.value)}>
      <Options first="请选择卡片" options={withChosen(namesOf(cards.filter(isOffered)), value, '卡片已失效')} />
    </NativeSelect>
  </Field>
)

/**
 * Typed by plain string because a channel's platform need not be one of the labelled ones.
 */
const platformLabels: Readonly<Record<string, string>> = CARD_PLATFORM_LABELS

/**
 * Rows may be incomplete: an added one has neither account nor card, and one whose account was
 * just changed has no card.
 */
type SmartCardPickerProps = {
  channels: readonly AutomationChannel[]
  cards: readonly AutomationSmartCard[]
  value: readonly SmartCardEntry[]
  onChange(value: SmartCardEntry[]): void
}

/** Another smart card for each account that the conversation may come from. */
export function SmartCardPicker({ channels, cards, value, onChange }: SmartCardPickerProps) {
  // New choices need a labelled platform and a working connection. Rows that already exist aren't
  // removed if their account stops meeting this.
  const accounts = channels.filter(
    ({ platform, authorized, status }) => Object.hasOwn(platformLabels, platform) && isConnected(authorized, status),
  )
  // Gives '平台 · 名称', with the raw platform where there is no label.
  const nameOf = ({ platform, name }: AutomationChannel) => `${platformLabels[platform] ?? platform} · ${name}`
  return (
    <div className="stack">
      <b>消息内容</b>
      <ol className="account-cards">
        {value.map(({ channel_id, smart_card_id }, index) => {
          const place = index + 1
          // Hides accounts used by other rows but keeps the row's own. If rows hold a and b, the
          // row of b is offered b and any unused account. Rows without an account block nothing,
          // since no account is compared with them successfully unless its id is empty.
          const isFree = ({ id }: AutomationChannel) => id === channel_id || !value.some(row => row.channel_id === id)
          // Uses the unfiltered channels, so that losing the connection doesn't make an account
          // look deleted.
          const stored = channels.find(({ id }) => id === channel_id)
          const free = accounts.filter(isFree).map(account => [account.id, nameOf(account)] as const)
          // The test for an empty id keeps a row without an account from matching cards that have
          // no account either.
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
