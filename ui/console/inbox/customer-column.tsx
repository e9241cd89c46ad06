/*
 * Lays out the side column about one conversation's customer: identity, virtual numbers, facts,
 * editable fields, impression and tags. The conversation comes in as a prop, while the definitions
 * of fields, tags and tag groups come from useConversationResource. When either editor has saved,
 * a callback marks the cached lists that show the same data as stale and has the parent read the
 * conversation again, since the column keeps no copy of its own.
 */
import { useQueryClient } from '@tanstack/react-query'
import { memo } from 'react'
import type { ConversationDetail } from '#common/console/conversations.ts'
import type { CustomerFieldDefinition, CustomerTag } from '#common/console/customers.ts'
import {
  CopyCustomerIdButton,
  CustomerFieldEditor,
  CustomerIdentity,
  CustomerImpression,
  CustomerTagEditor,
  DouyinVirtualNumbers,
} from '../customers/index.ts'
import { consoleKey } from '../shared/requests/catalog.ts'
import { useConversationResource } from './queries.ts'

export type CustomerColumnProps = {
  detail: ConversationDetail
  /** Reads the conversation again. */
  onSaved(): unknown
}

/** Who is at the other end, and what the shop knows of them. */
export const CustomerColumn = memo(function CustomerColumn({ detail, onSaved }: CustomerColumnProps) {
  const { conversation, customer, channel } = detail
  const queries = useQueryClient()
  const definitions = useConversationResource<CustomerFieldDefinition>('field')
  const tags = useConversationResource<CustomerTag>('tag')
  const groups = useConversationResource<{ id: string; name: string }>('tag_group')
  // Builds an editor's save handler from the key of the queries that its save makes stale.
  // invalidateQueries matches by prefix, so longer keys that begin with the same parts are marked
  // too.
  const savedBeside =
    (...group: string[]) =>
    () => {
      // Not awaited: the editor gets back only the result of onSaved, so a slow list doesn't hold
      // it up.
      void queries.invalidateQueries({ queryKey: consoleKey(...group) })
      return onSaved()
    }
  const widget = { conversationId: conversation.id, customer }
  return (
    <aside className="customer scrolls" aria-label="顾客信息">
      <h2>顾客信息</h2>
      <CustomerIdentity customer={customer}>
        <CopyCustomerIdButton id={customer.id} />
      </CustomerIdentity>
      <DouyinVirtualNumbers customer={customer} />
      <div className="known">
        <dl className="customer-facts">
          <div>
            <dt>接入渠道</dt>
            <dd className="phrases">{channel.name}</dd>
          </div>
          <div>
            <dt>是否客资</dt>
            <dd>{customer.data.is_lead ? '是' : '否'}</dd>
          </div>
        </dl>
        <CustomerFieldEditor {...widget} definitions={definitions} onSaved={savedBeside('conversation', 'list')} />
      </div>
      <CustomerImpression customer={customer} showEmpty />
      <section className="stack">
        <h3>标签</h3>
        <CustomerTagEditor {...widget} tags={tags} groups={groups} onSaved={savedBeside('records', 'customers')} />
      </section>
    </aside>
  )
})
