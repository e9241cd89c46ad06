import { useQuery } from '@tanstack/react-query'
import { MessagesSquare, X } from 'lucide-react'
import { useState } from 'react'
import type { Customer, CustomerData, CustomerFieldDefinition, CustomerResources } from '#common/console/customers.ts'
import { Button, FailedFace, LoadingFace, Tool } from '#ui/kit/parts/index.ts'
import { consoleKey, useConsoleRefreshOf } from '../../shared/requests/catalog.ts'
import { readRecord } from '../../shared/requests/request.ts'
import { CustomerBlockButton } from '../editing/customer-block-button.tsx'
import { CustomerFieldEditor } from '../editing/customer-field-editor.tsx'
import { CustomerTagEditor } from '../editing/customer-tag-editor.tsx'
import { CustomerHistoryPanel, CustomerShareButton } from './history.tsx'
import {
  CopyCustomerIdButton,
  CustomerIdentity,
  CustomerImpression,
  CustomerVisitInfo,
  DouyinVirtualNumbers,
  XiaohongshuProfileCard,
} from './panels.tsx'

const systemFields = [
  'remark_name',
  'tel',
  'weixin',
  'description',
  'manual_tag_resource',
  'lead_capture_text2sql_pushed_at',
]
const isSystem = ({ data }: CustomerFieldDefinition) => systemFields.includes(data.key ?? '')

type CustomerSideProps = { id: string; resources: CustomerResources | undefined; onClose(): void }

/**
 * The profile of one customer beside the table, and the conversation history beside that, which stays open for the next
 * customer.
 */
export function CustomerSide({ id, resources, onClose }: CustomerSideProps) {
  const [history, setHistory] = useState(false)
  const refresh = useConsoleRefreshOf()
  const detail = useQuery({
    queryKey: consoleKey('records', 'customer-detail', id),
    queryFn: () => readRecord<CustomerData>('customer', id),
    retry: false,
  })
  const customer = detail.data
  const failure = customer ? null : detail.error
  const hasHistory = history && !failure
  /** Resolves with the customer; the lists are refetched in the background. */
  const reload = () => {
    void refresh('records', 'customers')
    void refresh('conversation')
    return detail.refetch()
  }
  return (
    <>
      <aside key={id} className="customer-side scrolls" aria-label="顾客资料">
        {!hasHistory && (
          <Tool className="close" label="关闭顾客资料" onClick={onClose}>
            <X className="icon" />
          </Tool>
        )}
        {customer ? (
          <Profile
            customer={customer}
            resources={resources}
            history={history}
            onSaved={reload}
            onToggleHistory={() => setHistory(shown => !shown)}
          />
        ) : failure ? (
          <FailedFace title="顾客资料没有打开" text={failure.message} onRetry={() => void detail.refetch()} />
        ) : (
          <LoadingFace label="正在加载顾客资料…" />
        )}
      </aside>
      {hasHistory && (
        <CustomerHistoryPanel
          key={`history ${id}`}
          customerId={id}
          name={customer?.name ?? ''}
          onClose={() => setHistory(false)}
        />
      )}
    </>
  )
}

type ProfileProps = {
  customer: Customer
  resources: CustomerResources | undefined
  history: boolean
  onSaved(): unknown
  onToggleHistory(): void
}

function Profile({ customer, resources, history, onSaved, onToggleHistory }: ProfileProps) {
  const { field_definitions = [], tag_records = [], tag_groups = [], channel = [] } = resources ?? {}
  const own = field_definitions.filter(field => !isSystem(field))
  return (
    <>
      <CustomerIdentity customer={customer}>
        <CopyCustomerIdButton id={customer.id} />
      </CustomerIdentity>
      <div className="beside">
        <CustomerBlockButton customer={customer} onSaved={onSaved} />
        <CustomerShareButton customer={customer} />
        <Button variant="outline" size="sm" aria-pressed={history} onClick={onToggleHistory}>
          <MessagesSquare className="icon" />
          对话记录
        </Button>
      </div>
      <CustomerImpression customer={customer} />
      <section className="customer-panel">
        <h3>标签</h3>
        <CustomerTagEditor customer={customer} onSaved={onSaved} tags={tag_records} groups={tag_groups} />
      </section>
      <section className="customer-panel">
        <h3>顾客信息</h3>
        <CustomerFieldEditor customer={customer} onSaved={onSaved} definitions={field_definitions.filter(isSystem)} />
      </section>
      <DouyinVirtualNumbers customer={customer} />
      <XiaohongshuProfileCard customer={customer} />
      {/* Stays mounted without fields: a value may have been typed into the last one. */}
      <section className="customer-panel" hidden={own.length === 0}>
        <h3>自定义信息</h3>
        <CustomerFieldEditor customer={customer} onSaved={onSaved} definitions={own} showAll allowAdd={false} />
      </section>
      <CustomerVisitInfo customer={customer} channels={channel} />
    </>
  )
}
