/*
 * Lists the automation flows, gathers what a flow editor can choose from, and stores the order of
 * the flows. Positions live on the flows themselves, while one separate record carries the
 * revision that guards them as a whole. A page reads that revision with the list and sends it back
 * when it reorders, so two people who sort at the same time can't silently overwrite each other.
 */
import type { AutomationResources } from '#common/channels/flows/records.ts'
import type { PlainRecord } from '#common/checks.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { conditionFields } from '../conditions.ts'
import { type OnRequest, pageOf } from '../console-route.ts'
import { triggers } from '../flows.ts'
import { inOrder, recordView } from '../kinds.ts'
import type { Records, Session } from '../records.ts'

/** The record whose version guards the order of the flows. */
const orderOf = (records: Records) => records.list('automation_order')[0]

/**
 * Types without an entry keep their own name, so text and select become 'string' and bool stays
 * 'bool'.
 */
const fieldTypes: Readonly<Record<string, string>> = { text: 'string', select: 'string' }

/**
 * Most kinds come in their console order; members are taken as the records list them. Channel and
 * smart card data is converted explicitly, so `authorized` is true only for a stored true.
 */
function resourcesOf(session: Session): AutomationResources {
  const { records } = session
  const named = (kind: string) => inOrder(session, kind).map(({ id, name }) => ({ id, name }))
  const fields = conditionFields(records).map(({ key, name, type }) => ({ key, name, type: fieldTypes[type] ?? type }))
  return {
    triggers,
    fields: [...fields, { key: 'is_spoken', name: '开口状态', type: 'bool' }],
    channel: inOrder(session, 'channel').map(({ id, name, status, data }) => ({
      id,
      name,
      status,
      platform: String(data.platform),
      authorized: data.authorized === true,
    })),
    tag: named('tag'),
    staff: named('staff'),
    member: records.list('member').map(({ id, name }) => ({ id, name })),
    smart_card: inOrder(session, 'smart_card').map(({ id, name, status = '', data }) => ({
      id,
      name,
      status,
      channel_id: String(data.channel_id),
    })),
    knowledge_space: named('knowledge_space'),
  }
}

export const flowRoutes = (on: OnRequest): Route[] => [
  on('GET', '/automations', (session, { query }) => {
    const q = (query.get('q') ?? '').toLowerCase()
    const enabled = query.get('enabled')
    // An absent or empty `enabled` filters nothing. With 'false' a flow that has no enabled field
    // matches too, since anything but true counts as off.
    const rows = inOrder(session, 'automation').filter(
      ({ name, data }) => name.toLowerCase().includes(q) && (!enabled || `${data.enabled === true}` === enabled),
    )
    const { items, total } = pageOf(rows, query)
    return {
      items: items.map(row => recordView(session.records, row)),
      total,
      order_revision: orderOf(session.records)?.version ?? 0,
    }
  }),
  on('GET', '/automations/resources', resourcesOf),
  on('PUT', '/automations/order', ({ records }, { body }) => {
    // There is no such record before the first reordering; the list then reports revision 0, and 0
    // is what must come back.
    const order = orderOf(records)
    checkVersion(body.revision, order?.version ?? 0)
    const versions = Object.entries(body.versions as PlainRecord)
    // Object keys are unique, so an equal count together with a found row for each id means that
    // the whole list was sent. Six flows and five ids are a conflict.
    if (versions.length !== records.list('automation').length) throw refusal(409, '列表已更新，请重新加载')
    // Every version is checked before the first position is written, so a stale flow leaves the
    // old order untouched.
    const rows = versions.map(([id, version]) => {
      const row = records.get('automation', id)
      checkVersion(version, row.version)
      return row
    })
    rows.forEach((row, position) => {
      records.touch(row, { position })
    })
    // Saving without a change still raises the version, which makes the revision that other pages
    // hold out of date.
    if (order) records.save(order, order.version, {})
    else records.add('automation_order', '自动化顺序', {})
    return { order_revision: orderOf(records)?.version }
  }),
]
