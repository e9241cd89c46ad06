/*
 * Searches, edits and exports customers, pages through their conversations and serves a read-only
 * history under a share link. An edit can come through the customer or through one of their
 * conversations, and both ways end in the same function and version check. Columns are kept per
 * member and brought into line with the current fields at each reading. The share page has no
 * session, so a share itself records the workspace and the customer it is for.
 */
import type { ConversationMessage } from '#common/console/conversations.ts'
import type { CustomerCondition, CustomerData } from '#common/console/customers.ts'
import type { Core } from '../../core/core.ts'
import { checkVersion, originOf, Reply, type Route, refusal, route } from '../../core/route.ts'
import { newId, newToken, sha256 } from '../../core/secrets.ts'
import { conditionFields, customersBy, fieldOf } from '../conditions.ts'
import { type OnRequest, pageOf, storedUnder } from '../console-route.ts'
import { dateTime } from '../days.ts'
import type { Files } from '../files.ts'
import { withContacts } from '../inbox/contacts.ts'
import { inOrder, recordView } from '../kinds.ts'
import type { Records, Row, Session, Workspace } from '../records.ts'
import type { Workspaces } from '../workspaces.ts'
import { exportRoutes } from './exports.ts'

/**
 * The order matters as well: the leading FIXED entries must stay in front, in this order.
 */
const shownAtFirst = ['name', 'is_resource', 'dialog_source', 'wechat', 'phone', 'customer_tag']
const FIXED = 3

type Column = { key: string; visible: boolean }

/** A member's own choice of columns; newer fields are appended. */
function columnsOf({ records, userId }: Session) {
  // The member's id is stored as the name of the row, which makes it one row per member.
  const row = records.list('columns').find(({ name }) => name === userId)
  const keys = conditionFields(records).map(({ key }) => key)
  // A saved column whose field has since been removed is dropped, so pages don't meet unknown
  // keys.
  const chosen = ((row?.data.items ?? []) as Column[]).filter(({ key }) => keys.includes(key))
  const rest = keys.filter(key => !chosen.some(column => column.key === key))
  // Before anything is saved, the fields in `shownAtFirst` are visible. Once a choice exists, a
  // field added later starts hidden at the end.
  const items = [...chosen, ...rest.map(key => ({ key, visible: !row && shownAtFirst.includes(key) }))]
  return { row, view: { version: row?.version ?? 0, items } }
}

const filterOf = ({ q, conditions }: Record<string, unknown>) => ({
  q: String(q),
  conditions: conditions as CustomerCondition[],
})

/** The table to export, with names in place of ids. */
function exportedRows(records: Records, body: Record<string, unknown>): unknown[][] {
  // The result is one row of titles and then one row per customer, in the order of the requested
  // columns.
  const { filters, columns } = body as { filters: Record<string, unknown>; columns: string[] }
  const fields = new Map(conditionFields(records).map(field => [field.key, field]))
  // Tags and channels share this lookup; an id that is found in neither becomes an empty cell.
  const nameOf = (id: unknown) => records.find('tag', id)?.name ?? records.find('channel', id)?.name ?? ''
  const cellOf = (customer: Row<'customer'>, key: string) => {
    const value = fieldOf(customer, key)
    // A customer has one channel but a list of tags. Both are flattened into a list before the
    // names are looked up, and a missing value becomes an empty one.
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
  // A column whose field is unknown is titled with its key.
  return [columns.map(key => fields.get(key)?.name ?? key), ...rows]
}

/**
 * Builds new data from the old without saving; `now` is in seconds.
 */
type Change = (data: CustomerData, body: Record<string, unknown>, now: number) => CustomerData
/** The three changes that can also be made from a conversation. */
const changes: Record<'fields' | 'tags' | 'block', Change> = {
  // Merges the given fields into the old ones, so fields that weren't sent keep their value.
  fields: (data, { fields }, now) =>
    withContacts({ ...data, fields: { ...data.fields, ...(fields as CustomerData['fields']) } }, now),
  // Replaces the whole list, so a tag that isn't sent is taken off.
  tags: (data, { tag_ids }) => ({ ...data, tag_ids: tag_ids as string[] }),
  block: (data, { is_blocked }) => ({ ...data, is_blocked: is_blocked === true }),
}

export const customerRoutes = (on: OnRequest, core: Pick<Core, 'jobs' | 'clock'>, workspaces: Workspaces): Route[] => {
  // Applies one change to the stored data and saves it under the version the page saw. The answer
  // is the fresh view, with the version the next edit needs.
  function change({ records, now }: Session, id: unknown, what: keyof typeof changes, body: Record<string, unknown>) {
    const customer = records.get('customer', id)
    const data = changes[what](customer.data, body, Math.floor(now / 1000))
    return recordView(records, records.save(customer, body.expected_version, { data }))
  }

  // Makes two routes per change: tags, for example, can be put to /customers/<id>/tags or to
  // /conversations/<id>/customer-tags, where the customer is taken from the conversation.
  return [
    ...(['fields', 'tags', 'block'] as const).flatMap(what => [
      on('PUT', `/customers/<id>/${what}`, (session, { params, body }) => change(session, params.id, what, body)),
      on('PUT', `/conversations/<id>/customer-${what}`, (session, { params, body }) =>
        change(session, session.records.get('conversation', params.id).data.customer_id, what, body),
      ),
    ]),
    on('POST', '/customers/search', ({ records }, { body }) => {
      // The page is cut first, so views are built for the customers it shows and not for the full
      // result.
      const page = pageOf(customersBy(records, filterOf(body)), body)
      return { ...page, items: page.items.map(customer => recordView(records, customer)) }
    }),
    on('GET', '/customer-resources', session => {
      const { records, workspace } = session
      const of = (kind: string) => inOrder(session, kind).map(row => recordView(records, row))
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
    on('GET', '/customer-columns', session => columnsOf(session).view),
    on('PUT', '/customer-columns', (session, { body }) => {
      const { row, view } = columnsOf(session)
      // A member without a saved choice has version 0. The page's version is compared here, so the
      // save below can use the row's own.
      const items = body.items as Column[]
      checkVersion(body.expected_version, view.version)
      // The leading columns have to be the first FIXED keys of `shownAtFirst`, in that order and
      // visible.
      if (items.slice(0, FIXED).some(({ key, visible }, index) => key !== shownAtFirst[index] || !visible))
        throw refusal(422, '前三列不能移动或隐藏')
      if (row) session.records.save(row, row.version, { data: { items } })
      else session.records.add('columns', session.userId, { items })
      // Read again, so that the answer has the new version and any field that the page left out.
      return columnsOf(session).view
    }),
    ...exportRoutes(on, core, workspaces.recordsOf, {
      kind: 'customers',
      path: '/customer-exports',
      rows: exportedRows,
    }),
    on('GET', '/customers/<id>/history', ({ records }, { params, query }) => {
      // Pages backwards through one conversation and then points to the one before it. Without a
      // conversation_id it begins with the last. An unknown id, or a customer without
      // conversations, gives index -1 and so an empty list.
      const talks = records.list('conversation').filter(({ data }) => data.customer_id === params.id)
      const wanted = query.get('conversation_id')
      const at = wanted ? talks.findIndex(({ id }) => id === wanted) : talks.length - 1
      const talk = talks[at]
      if (!talk) return { items: [] }
      const { messages = [], id: conversation_id } = talk
      // A missing or unknown before_id gives -1, and the page then ends with the newest message.
      const before = messages.findIndex(({ id }) => id === query.get('before_id'))
      const end = before < 0 ? messages.length : before
      // With 250 messages and a limit of 100 the first page holds 150 to 249 and names message 150
      // as before_id. The next holds 50 to 149, and the last 0 to 49, without a before_id.
      const start = Math.max(0, end - Number(query.get('limit') ?? 100))
      return {
        items: messages.slice(start, end).map(message => ({ ...message, conversation_id })),
        ...(start > 0 && { conversation_id, before_id: messages[start]?.id }),
        ...(talks[at - 1] && { previous_conversation_id: talks[at - 1]?.id }),
      }
    }),
  ]
}

/** Only a digest of the token is stored, so the cloud's files don't open the page. */
type Share = { id: string; token: string; workspace: Workspace; customer: string }

/**
 * The ampersand must go first, or the entities made by the later steps would be escaped again.
 * Single quotes are left as they are, so attributes filled with this text need double quotes.
 */
const escaped = (text: unknown) =>
  String(text).replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')

/** Share links to a customer's history. The page needs no account. */
export const shareRoutes = (
  on: OnRequest,
  { store, ledger }: Pick<Core, 'store' | 'ledger'>,
  { workspaces, files }: { workspaces: Workspaces; files: Files },
): Route[] => {
  const shares = store.table<Share>('console-shares')

  // One message as a list item. Text from the records passes through `escaped` on its way into the
  // markup.
  function messageOf(workspace: Workspace, customer: string, message: ConversationMessage): string {
    const { role, content, created_at, data } = message
    const isIncoming = role === 'user'
    const who = isIncoming ? customer : role === 'assistant' ? 'AI员工' : (data.actor_name ?? '客服')
    // The picture is embedded in the page. If its file can't be had, the message falls back to its
    // text or file name.
    const isPicture = data.message_type === 'image' && data.asset_id
    const picture = isPicture && files.whole(workspace, String(data.asset_id))
    const body = picture
      ? `<img alt="${escaped(picture.name)}" src="data:${picture.data.mime};base64,${picture.content_base64}">`
      : `<p>${escaped(content || data.filename || '')}</p>`
    return `<li class="${isIncoming ? '' : 'ours'}">${body}<small>${escaped(who)}　${dateTime(created_at)}</small></li>`
  }

  // Reads the records whenever the link is opened, so messages that came after the sharing are
  // shown too.
  function page({ workspace, customer: id }: Share): Reply {
    const records = workspaces.recordsOf(workspace)
    const customer = records.get('customer', id)
    const { phone, wechat, summary, location } = customer.data
    // Facts without a value are left out, title included.
    const facts = Object.entries({ 电话: phone, 微信: wechat, 地区: location?.city, 印象: summary })
      .filter(([, value]) => value)
      .map(([name, value]) => `<dt>${name}</dt><dd>${escaped(value)}</dd>`)
    const messages = records
      .list('conversation')
      .filter(({ data }) => data.customer_id === id)
      .flatMap(({ messages = [] }) => messages.map(message => messageOf(workspace, customer.name, message)))
    const name = escaped(customer.name)
    const content = `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${name}的对话记录</title><style>${style}</style>
<main><h1>${name}</h1><dl>${facts.join('')}</dl><ol>${messages.join('') || '<li><p>暂无对话记录</p></li>'}</ol></main></html>`
    // The policy lets in data: images and inline styles and nothing else, so a script or a linked
    // picture added to the page wouldn't load. The address contains the token, and without a
    // referrer it isn't passed on to other sites.
    const headers = {
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy': "default-src 'none'; img-src data:; style-src 'unsafe-inline'",
      'Referrer-Policy': 'no-referrer',
    }
    return new Reply(200, headers, () => [content])
  }

  return [
    on(
      'POST',
      '/customers/<id>/shares',
      ({ workspace, records }, { params, headers }) => {
        // Just the id goes into the share; the page looks up name and history when it is opened.
        const customer = records.get('customer', params.id).id
        const token = newToken()
        // The digest goes into the table and the token itself into the link, so the page route has
        // to hash before it compares.
        const { id } = shares.put({ id: newId(), token: sha256(token), workspace, customer })
        return { id, url: `${originOf({ headers })}/chat-history/${token}` }
      },
      { create: true },
    ),
    storedUnder(on, ledger, '/customers/<id>/shares', '/customers/<id>/shares/requests/<key>'),
    on('DELETE', '/customers/<id>/shares/<share>', ({ workspace }, { params }) => {
      // A share of another workspace or customer is answered like one that doesn't exist. The
      // first comparison also catches a missing share, whose workspace id is undefined.
      const share = shares.get(params.share)
      if (share?.workspace.id !== workspace.id || share.customer !== params.id) throw refusal(404, '分享不存在或已取消')
      shares.remove(share.id)
    }),
    route({
      method: 'GET',
      path: '/chat-history/<token>',
      open: true,
      handle({ params }) {
        // The table is keyed by id and the link has none, so the shares are searched for the
        // digest. A removed share is no longer found, which ends the link at once.
        const share = shares.all().find(({ token }) => token === sha256(params.token))
        if (!share) throw refusal(404, '分享不存在或已取消')
        return page(share)
      },
    }),
  ]
}

/**
 * Read when a page is built, well after the module has loaded, so it can stand below its use.
 * `ours` is the class that messageOf gives to messages not written by the customer; it moves them
 * to the right.
 */
const style = `body { margin: 0; background: #f4f3f1; color: #202020; font: 16px/1.6 system-ui, sans-serif }
main { max-width: 640px; margin: 0 auto; padding: 32px 16px }
h1 { font-size: 24px; margin: 0 0 8px }
dl { display: grid; grid-template-columns: 4em 1fr; gap: 4px 12px; margin: 0 0 32px } dt, small { color: #666 } dd { margin: 0 }
ol { display: grid; gap: 16px; margin: 0; padding: 0; list-style: none } li { display: grid; justify-items: start; gap: 4px }
li.ours { justify-items: end } p { margin: 0; padding: 8px 14px; border-radius: 12px; background: #fff; white-space: pre-wrap; overflow-wrap: anywhere }
li.ours p { background: #ffe8d6 } img { max-width: 70%; border-radius: 12px }`
