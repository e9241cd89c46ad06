import type { Customer, CustomerColumns, CustomerResources } from '#common/console/customers.ts'
import type { Column } from '../../shared/lists/record-table.tsx'
import { CustomerListIdentity } from '../profile/identity.tsx'

/** The columns that a person has chosen, and what stands in them. */

const fixedNames: Record<string, string> = {
  name: '姓名',
  is_resource: '客资',
  dialog_source: '渠道来源',
  phone: '电话',
  wechat: '微信',
  customer_tag: '顾客标签',
}
export const columnName = (key: string, resources: CustomerResources | undefined): string =>
  fixedNames[key] ?? resources?.fields.find(field => field.key === key)?.name ?? key

const shownAtFirst = ['name', 'is_resource', 'dialog_source', 'wechat', 'phone']
/** Beside the open profile there is no room for more. */
const besideProfile = ['name', 'is_resource', 'dialog_source']

export const visibleColumns = (columns: CustomerColumns | undefined): string[] =>
  columns?.items.filter(({ visible }) => visible).map(({ key }) => key) ?? shownAtFirst

const namesIn = (list: readonly { id: string; name: string }[], ids: readonly unknown[]) =>
  ids.map(id => list.find(each => each.id === id)?.name ?? '')

function valueIn({ data }: Customer, key: string, resources: CustomerResources | undefined): unknown {
  if (key === 'dialog_source') return resources?.channel.find(({ id }) => id === data.channel_id)?.name ?? data.channel
  if (key === 'customer_tag') return namesIn(resources?.tag ?? [], Array.isArray(data.tag_ids) ? data.tag_ids : [])
  if (key.startsWith('field:')) return data.fields?.[key.slice('field:'.length)]
  return (data as Record<string, unknown>)[key] ?? data.fields?.[key]
}

export function cellText(customer: Customer, key: string, resources: CustomerResources | undefined): string {
  const value = valueIn(customer, key, resources)
  return (Array.isArray(value) ? value.join('、') : String(value ?? '')) || '—'
}

const Text = ({ text }: { text: string }) => (
  <span className="cut" title={text}>
    {text}
  </span>
)

export function customerColumns(
  keys: readonly string[],
  resources: CustomerResources | undefined,
  isBesideProfile: boolean,
): Column<Customer>[] {
  return (isBesideProfile ? besideProfile : keys).map(key => ({
    id: key,
    title: columnName(key, resources),
    ...(key === 'is_resource' && { width: '96px' }),
    cell(customer) {
      if (key === 'name') return <CustomerListIdentity customer={customer} />
      if (key !== 'is_resource') return <Text text={cellText(customer, key, resources)} />
      return customer.data.is_lead ? <span className="badge done">已留资</span> : <span className="badge">未留资</span>
    },
  }))
}
