/*
 * Shows one sending account with a select for its card, and chooses the card itself if the account
 * has exactly one. The catalog is loaded per account and card type; notices about it and the
 * select share the same box. The entry is owned by the parent, which gets a complete replacement
 * through `onChange`.
 */
import { X } from 'lucide-react'
import { useEffect } from 'react'
import type { AutomationChannel, CardAccountEntry } from '#common/channels/flows/records.ts'
import { CARD_TYPE_LABELS, type PlatformCardType } from '#common/console/cards.ts'
import { CardCatalogNotice, useCardCatalog } from '#ui/console/shared/card-catalog.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { NativeSelect, RemoveTool } from '#ui/kit/parts/index.ts'
import { withChosen } from '../offered.ts'

/**
 * `entry.card_id` is an empty string while no card is chosen.
 */
type AccountCardRowProps = {
  entry: CardAccountEntry
  type: PlatformCardType
  /** None when it is no longer among the shop's accounts. */
  account: AutomationChannel | undefined
  onChange(entry: CardAccountEntry): void
  remove(): void
}

/** One account, and which of its cards it sends. */
export function AccountCardRow({ entry, type, account, onChange, remove }: AccountCardRowProps) {
  const { channel_id, card_id } = entry
  // A `collect_card` has no card to select, so the catalog request is switched off and the box is
  // left out.
  const hasCards = type !== 'collect_card'
  const catalog = useCardCatalog({
    path: '/automations/card-catalog',
    group: 'automation-card-catalog',
    channelId: channel_id,
    type,
    enabled: hasCards,
  })
  // Stays empty until a configured catalog has arrived, so nothing is chosen before then.
  const cards = catalog.data?.configured ? catalog.data.items : []
  const only = cards.length === 1 ? cards[0]?.id : undefined
  // After every draw: where two rows find their cards at once, the second one's list doesn't know the first one's.
  useEffect(() => {
    // The check for an empty `card_id` ends the repetition and protects a choice already made. If
    // another row's change has wiped this one's, `card_id` is empty again and the next render
    // repeats the report.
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
