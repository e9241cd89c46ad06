import type { ConversationDetail } from '#common/console/conversations.ts'
import { letterOf } from './list/conversation-row.tsx'

export type CustomerColumnProps = {
  detail: ConversationDetail
  /** After a change of the customer. */
  onSaved(): unknown
}

/** Who is at the other end. */
export function CustomerColumn({ detail }: CustomerColumnProps) {
  const { customer, channel } = detail
  return (
    <aside className="customer scrolls" aria-label="顾客信息">
      <h2>顾客信息</h2>
      <div className="beside">
        <span className="avatar" aria-hidden="true">
          {letterOf(customer.name)}
        </span>
        <b>{customer.name}</b>
      </div>
      <dl className="facts phrases">
        <dt>接入渠道</dt>
        <dd>{channel.name}</dd>
        <dt>是否客资</dt>
        <dd>{customer.data.is_lead ? '是' : '否'}</dd>
      </dl>
    </aside>
  )
}
