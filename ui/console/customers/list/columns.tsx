/*
 * Supplies the columns of the customer table: the queries for resources and the user's own choice,
 * the titles, and the cells. `visibleColumns` turns the stored choice into keys, and
 * `customerColumns` turns keys into table columns. The resources translate ids of tags and
 * channels into names, so cells and titles have fallbacks until they arrive.
 */
import { useQuery } from '@tanstack/react-query'
import type { Customer, CustomerColumns, CustomerConditionField, CustomerResources } from '#common/console/customers.ts'
import type { Column } from '../../shared/lists/record-table.tsx'
import { consoleKey } from '../../shared/requests/catalog.ts'
import { customerRequest } from '../../shared/requests/request.ts'
import { CustomerListIdentity } from '../profile/panels.tsx'

/** Fields that duplicate a property of the customer's record. */
const doubles: Record<string, string> = {
  'field:tel': 'phone',
  'field:weixin': 'wechat',
  'field:remark_name': 'remark_name',
  'field:description': 'description',
  'field:manual_tag_resource': 'manual_tag_resource',
}

/**
 * Drops a field only if the property it duplicates is in the same list: `field:tel` goes when
 * `phone` is there and stays otherwise.
 */
export function withoutDoubles(fields: readonly CustomerConditionField[]): CustomerConditionField[] {
  const keys = new Set(fields.map(({ key }) => key))
  return fields.filter(({ key }) => !keys.has(doubles[key] ?? ''))
}

/** The tags, channels and fields of customers. */
export const useCustomerResources = () =>
  useQuery({
    queryKey: consoleKey('records', 'customer-resources'),
    // The filtered fields are what is cached, so users of this query get no duplicates.
    queryFn: async () => {
      const answer = await customerRequest('GET', '/customer-resources')
      return { ...answer, fields: withoutDoubles(answer.fields) }
    },
    retry: false,
  })

export const readColumns = () => customerRequest('GET', '/customer-columns')

/** Every user has their own columns in each enterprise. */
export const columnsKey = (workspaceId: string, userId: string) =>
  consoleKey('records', 'customer-columns', workspaceId, userId)

/**
 * Nothing is fetched before the workspace is known; until then `visibleColumns` gets undefined and
 * uses its default.
 */
export const useCustomerColumns = (workspaceId: string | undefined, userId: string) =>
  useQuery({
    queryKey: columnsKey(workspaceId ?? '', userId),
    queryFn: readColumns,
    enabled: workspaceId !== undefined,
    retry: false,
  })

/** The columns that the user has chosen, and their cells. */

const fixedNames: Record<string, string> = {
  name: '姓名',
  is_resource: '客资',
  dialog_source: '渠道来源',
  phone: '电话',
  wechat: '微信',
  customer_tag: '顾客标签',
}
/**
 * A field that isn't known, or not yet, is titled with its bare key.
 */
export const columnName = (key: string, resources: CustomerResources | undefined): string =>
  fixedNames[key] ?? resources?.fields.find(field => field.key === key)?.name ?? key

const shownAtFirst = ['name', 'is_resource', 'dialog_source', 'wechat', 'phone']
/** The columns that fit beside the open profile. */
const besideProfile = ['name', 'is_resource', 'dialog_source']

/**
 * The default stands in only for missing columns: if every column is hidden, the list is empty.
 */
export const visibleColumns = (columns: CustomerColumns | undefined): string[] =>
  columns?.items.filter(({ visible }) => visible).map(({ key }) => key) ?? shownAtFirst

/**
 * An id without a match becomes an empty name and keeps its place.
 */
const namesIn = (list: readonly { id: string; name: string }[], ids: readonly unknown[]) =>
  ids.map(id => list.find(each => each.id === id)?.name ?? '')

/**
 * A `field:` key reads only the customer's fields, so `field:city` gives `fields.city`. Other keys
 * try the record's own property first and the fields after it.
 */
function valueIn({ data }: Customer, key: string, resources: CustomerResources | undefined): unknown {
  if (key === 'dialog_source') return resources?.channel.find(({ id }) => id === data.channel_id)?.name ?? data.channel
  if (key === 'customer_tag') return namesIn(resources?.tag ?? [], Array.isArray(data.tag_ids) ? data.tag_ids : [])
  if (key.startsWith('field:')) return data.fields?.[key.slice('field:'.length)]
  return (data as Record<string, unknown>)[key] ?? data.fields?.[key]
}

export function cellText(customer: Customer, key: string, resources: CustomerResources | undefined): string {
  const value = valueIn(customer, key, resources)
  // The dash replaces only empty text: 0 is shown as "0", while null, an empty list or a single
  // unmatched tag gives "—".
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
  // Beside the profile, the user's choice in `keys` is ignored.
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
