/*
 * Turns the accounts checked in a list into entries of account and card, and shows a row for each
 * entry. Both parts edit the same `value`: the checklist rebuilds it from ids, while a row
 * replaces or removes the entry at its own index. Nothing is stored here, so the parent must pass
 * the reported list back in.
 */
import './cards.css'
import type { AutomationChannel, CardAccountEntry } from '#common/channels/flows/records.ts'
import { automationLimits } from '#common/channels/flows/vocabularies.ts'
import { CARD_TYPE_PLATFORMS, type PlatformCardType } from '#common/console/cards.ts'
import { isConnected } from '#common/console/platforms.ts'
import { ChecklistPicker, Field } from '#ui/kit/parts/index.ts'
import { AccountCardRow } from './account-card-row.tsx'

/**
 * An account should occur once in `value`, because its id is the key of its row.
 */
type SendAccountPickerProps = {
  type: PlatformCardType
  value: readonly CardAccountEntry[]
  channels: readonly AutomationChannel[]
  onChange(value: CardAccountEntry[]): void
}

/** Which accounts send a platform's card, and which card each of them sends. */
export function SendAccountPicker({ type, value, channels, onChange }: SendAccountPickerProps) {
  // Also finds accounts that the checklist no longer offers, such as disconnected ones. Undefined
  // leads to the label '账号已失效'.
  const accountOf = (id: string) => channels.find(channel => channel.id === id)
  // Looks up the existing entry before creating one, or checking a second account would erase the
  // first one's card. A new entry's empty `card_id` is what lets its row fill in an only card.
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
