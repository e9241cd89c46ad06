import type { CustomerCondition, CustomerData } from '#common/console/customers.ts'
import type { Core } from '../../core/core.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { conditionFields, customersBy, fieldOf } from '../conditions.ts'
import { type On, pageOf } from '../console-route.ts'
import { exportRoutes } from '../exports.ts'
import { withContacts } from '../inbox/contacts.ts'
import type { Desks } from '../store/desk.ts'
import { inOrder, recordView } from '../store/kinds.ts'
import type { Desk, Records, Row } from '../store/records.ts'

const shownAtFirst = ['name', 'is_resource', 'dialog_source', 'wechat', 'phone', 'customer_tag']
const FIXED = 3

type Column = { key: string; visible: boolean }

/** A member's own choice of columns; fields that came later stand at its end. */
function columnsOf({ records, userId }: Desk) {
  const row = records.list('columns').find(({ name }) => name === userId)
  const keys = conditionFields(records).map(({ key }) => key)
  const chosen = ((row?.data.items ?? []) as Column[]).filter(({ key }) => keys.includes(key))
  const rest = keys.filter(key => !chosen.some(column => column.key === key))
  const items = [...chosen, ...rest.map(key => ({ key, visible: !row && shownAtFirst.includes(key) }))]
  return { row, view: { version: row?.version ?? 0, items } }
}

const filterOf = ({ q, conditions }: Record<string, unknown>) => ({
  q: String(q),
  conditions: conditions as CustomerCondition[],
})

/** A customer as a line of a table, with names in place of ids. */
function exportedRows(records: Records, body: Record<string, unknown>): unknown[][] {
  const { filters, columns } = body as { filters: Record<string, unknown>; columns: string[] }
  const fields = new Map(conditionFields(records).map(field => [field.key, field]))
  const nameOf = (id: unknown) => records.find('tag', id)?.name ?? records.find('channel', id)?.name ?? ''
  const cellOf = (customer: Row<'customer'>, key: string) => {
    const value = fieldOf(customer, key)
    switch (fields.get(key)?.type) {
      case 'bool':
        return value ? '是' : '否'
      case 'date':
        return recordView(records, customer).data.created_at
      case 'tags':
      case 'channel':
        return [value ?? []].flat().map(nameOf)
      default:
        return value
    }
  }
  const rows = customersBy(records, filterOf(filters)).map(customer => columns.map(key => cellOf(customer, key)))
  return [columns.map(key => fields.get(key)?.name ?? key), ...rows]
}

type Change = (data: CustomerData, body: Record<string, unknown>, now: number) => CustomerData
/** The three things that people change while they talk to a customer. */
const changes: Record<'fields' | 'tags' | 'block', Change> = {
  fields: (data, { fields }, now) =>
    withContacts({ ...data, fields: { ...data.fields, ...(fields as CustomerData['fields']) } }, now),
  tags: (data, { tag_ids }) => ({ ...data, tag_ids: tag_ids as string[] }),
  block: (data, { is_blocked }) => ({ ...data, is_blocked: is_blocked === true }),
}

export const customerRoutes = (on: On, core: Pick<Core, 'jobs' | 'clock'>, desks: Desks): Route[] => {
  function change({ records, now }: Desk, id: unknown, what: keyof typeof changes, body: Record<string, unknown>) {
    const customer = records.get('customer', id)
    const data = changes[what](customer.data, body, Math.floor(now / 1000))
    return recordView(records, records.save(customer, body.expected_version, { data }))
  }

  return [
    ...(['fields', 'tags', 'block'] as const).flatMap(what => [
      on('PUT', `/customers/<id>/${what}`, (desk, { params, body }) => change(desk, params.id, what, body)),
      on('PUT', `/conversations/<id>/customer-${what}`, (desk, { params, body }) =>
        change(desk, desk.records.get('conversation', params.id).data.customer_id, what, body),
      ),
    ]),
    on('POST', '/customers/search', ({ records }, { body }) => {
      const page = pageOf(customersBy(records, filterOf(body)), body)
      return { ...page, items: page.items.map(customer => recordView(records, customer)) }
    }),
    on('GET', '/customer-resources', desk => {
      const { records, workspace } = desk
      const of = (kind: string) => inOrder(desk, kind).map(row => recordView(records, row))
      const named = (kind: string) => of(kind).map(({ id, name }) => ({ id, name }))
      return {
        workspace_id: workspace.id,
        fields: conditionFields(records),
        field_definitions: of('field'),
        tag_records: of('tag'),
        tag_groups: of('tag_group'),
        channel: named('channel'),
        tag: named('tag'),
      }
    }),
    on('GET', '/customer-columns', desk => columnsOf(desk).view),
    on('PUT', '/customer-columns', (desk, { body }) => {
      const { row, view } = columnsOf(desk)
      const items = body.items as Column[]
      checkVersion(body.expected_version, view.version)
      if (items.slice(0, FIXED).some(({ key, visible }, index) => key !== shownAtFirst[index] || !visible))
        throw refusal(422, '前三列不能移动或隐藏')
      if (row) desk.records.save(row, row.version, { data: { items } })
      else desk.records.add('columns', desk.userId, { items })
      return columnsOf(desk).view
    }),
    ...exportRoutes(on, core, desks.recordsOf, { kind: 'customers', path: '/customer-exports', rows: exportedRows }),
    on('GET', '/customers/<id>/history', ({ records }, { params, query }) => {
      const talks = records.list('conversation').filter(({ data }) => data.customer_id === params.id)
      const wanted = query.get('conversation_id')
      const at = wanted ? talks.findIndex(({ id }) => id === wanted) : talks.length - 1
      const talk = talks[at]
      if (!talk) return { items: [] }
      const { messages = [], id: conversation_id } = talk
      const before = messages.findIndex(({ id }) => id === query.get('before_id'))
      const end = before < 0 ? messages.length : before
      const start = Math.max(0, end - Number(query.get('limit') ?? 100))
      return {
        items: messages.slice(start, end).map(message => ({ ...message, conversation_id })),
        ...(start > 0 && { conversation_id, before_id: messages[start]?.id }),
        ...(talks[at - 1] && { previous_conversation_id: talks[at - 1]?.id }),
      }
    }),
  ]
}
