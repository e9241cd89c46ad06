/*
 * Serves the console's stored records through one set of routes for any kind, and the materials
 * and cards used in conversations through a second. What is special to a kind comes from optional
 * hooks in `kinds`, which run around the common reading, version check and writing. Lists are
 * filtered before they are cut into pages, so their totals count the matches. The card catalogues
 * have different paths but share one lookup by account, type and name.
 */
import type { PlainRecord } from '#common/checks.ts'
import type { SmartCardResources } from '#common/console/cards.ts'
import type { GroupKind, Material, MaterialKind } from '#common/console/materials.ts'
import type { Core } from '../../core/core.ts'
import { checkVersion, type Route } from '../../core/route.ts'
import { type OnRequest, pageOf, storedUnder } from '../console-route.ts'
import type { Files } from '../files.ts'
import { inOrder, kinds, recordView } from '../kinds.ts'
import type { Records, Row } from '../records.ts'

/**
 * Ignores the case of letters. Without a search text, every row matches.
 */
const matching = (q: string | null) => (row: Row) => !q || row.name.toLowerCase().includes(q.toLowerCase())

/** Generic routes for all kinds of records; `kinds` holds what differs. */
export const recordRoutes = (on: OnRequest, files: Files): Route[] => [
  on('GET', '/records/<kind>', (session, { params, query }) => {
    const { records } = session
    const space = query.get('space_id')
    const rows = inOrder(session, params.kind)
      .filter(matching(query.get('q')))
      .filter(({ data }) => !space || data.space_id === space)
    const { items, total } = pageOf(rows, query)
    return { items: items.map(row => recordView(records, row)), total }
  }),
  on('GET', '/records/<kind>/<id>', ({ records }, { params }) =>
    recordView(records, records.get(params.kind, params.id)),
  ),
  on(
    'POST',
    '/records/<kind>',
    ({ records, userId }, { params, body }) => {
      // The hooks are optional, and a kind without an entry is stored just as it was sent.
      const { check, stored, afterCreate, status } = kinds[params.kind] ?? {}
      const data = body.data as PlainRecord
      // Runs before the row is added, so that refused data leaves nothing behind.
      check?.(records, data)
      const row = records.add(params.kind, String(body.name), stored?.(data) ?? data, { owner: userId, status })
      // Gets the data as sent, which may differ from what `stored` made of it for the row.
      afterCreate?.(records, row, data)
      return recordView(records, row)
    },
    { create: true },
  ),
  on('PUT', '/records/<kind>/<id>', ({ records }, { params, body }) => {
    const row = records.get(params.kind, params.id)
    // A body may leave out the name or the data, and the present one is then kept. The hooks below
    // run on the data in either case.
    const { name = row.name, data = row.data } = body as Partial<Pick<Row, 'name' | 'data'>>
    const { check, stored } = kinds[row.kind] ?? {}
    // Passes the row's own id, which a check at creation doesn't get, so that the check can tell
    // the row from others.
    check?.(records, data, row.id)
    return recordView(records, records.save(row, body.expected_version, { name, data: stored?.(data, row) ?? data }))
  }),
  on('DELETE', '/records/<kind>/<id>', ({ workspace, records }, { params, query }) => {
    const row = records.get(params.kind, params.id)
    checkVersion(Number(query.get('version')), row.version)
    // Runs after the version check, as it can remove files, and before the row is gone, as it
    // still gets the row. The function passed to it removes a file of this workspace.
    kinds[row.kind]?.beforeDelete?.(records, row, asset => files.remove(workspace, asset))
    records.remove(row)
  }),
]

/** The card types of each platform. */
const cardTypes: SmartCardResources['types'] = {
  xiaohongshu: ['xhs_lead_card', 'contact_card', 'transaction_card'],
  douyin: ['lead_card', 'appointment_card'],
  douyin_local: ['laike_lead_card'],
}
const nativeCards = ['question_card', 'lead_card', 'appointment_card', 'collect_card']

const channelView = ({ id, name, data }: Row<'channel'>) => ({ id, name, platform: data.platform })

/**
 * A smart card has its kind as its type, while other cards keep theirs in the data.
 */
const typeOf = ({ kind, data }: Row<'card'> | Row<'smart_card'>) => (kind === 'smart_card' ? kind : String(data.type))

/** An account's cards of a type. */
function cardsOf(records: Records, query: URLSearchParams, type = query.get('type') ?? '') {
  // Absent parameters become empty texts. An empty type or search text matches every card, but the
  // channel has to be equal.
  const [channel, q = ''] = ['channel_id', 'q'].map(name => query.get(name) ?? '')
  // Cards that have ended are left out. Smart cards aren't tested for that.
  const items = [...records.list('card').filter(({ data }) => !data.ended), ...records.list('smart_card')]
    .filter(card => card.data.channel_id === channel)
    // A platform's own type name ends in the common one, as `xhs_lead_card` in `lead_card`.
    .filter(card => typeOf(card).endsWith(type) && card.name.includes(q))
    .map(({ id, name, data }) => ({ id, name, description: data.description }))
  // An unknown channel counts as not configured.
  return { items, configured: records.find('channel', channel)?.status === 'authorized' }
}

/**
 * These paths give the same answer, each from `cardsOf` with the type in the query.
 * `/task-note-catalog` stands apart because it sets the type itself.
 */
const catalogues = [
  '/smart-cards/card-catalog',
  '/channel-cards',
  '/staff-card-catalog',
  '/task-message-card-catalog',
  '/automations/card-catalog',
] as const

/** Quick replies, pictures and cards that are prepared for conversations. */
export const materialRoutes = (on: OnRequest, { ledger }: Pick<Core, 'ledger'>, files: Files): Route[] => [
  on('GET', '/materials/<kind>', (session, { params, query }) => {
    // A material without a scope counts as `enterprise`, so it is found under that scope and not
    // under others.
    const scope = query.get('scope')
    const group = query.get('group_id')
    const rows = inOrder(session, params.kind as MaterialKind | GroupKind).filter(
      ({ data }) => (!scope || (data.scope ?? 'enterprise') === scope) && (!group || data.group_id === group),
    )
    const { items, total } = pageOf(rows, query)
    return { items: items.map(row => recordView(session.records, row) as Material), total }
  }),
  on('PUT', '/materials/<kind>/order', ({ records }, { params, body }) => {
    // Finds the rows and checks their versions before any is moved, so that one outdated version
    // leaves the whole order as it was.
    const rows = Object.entries(body.versions as PlainRecord).map(([id, version]) => {
      const row = records.get(params.kind, id)
      checkVersion(version, row.version)
      return row
    })
    // The order of the keys in `versions` is the new order: with `{ b: 1, a: 4 }`, `b` gets
    // position 0 and `a` gets 1.
    rows.forEach((row, position) => {
      records.touch(row, { position })
    })
    return { items: rows.map(row => recordView(records, row)) }
  }),

  on('POST', '/material-assets', async ({ workspace }, { body }) => files.view(await files.picture(workspace, body)), {
    create: true,
  }),
  // No URL is fetched: the picture is always a sample.
  on(
    'POST',
    '/material-assets/from-url',
    ({ workspace }, { body: { url, scope } }) => {
      // Takes the last part of the path, without the query. A path that ends in a slash gives an
      // empty name, and the substitute is used.
      const name = new URL(String(url)).pathname.split('/').pop() || '网络图片.jpg'
      // Decoded only after the split, so an encoded slash in the name doesn't cut it. The last 160
      // characters are kept, so a long name loses its beginning and not its extension.
      return files.view(files.sample(workspace, 'shop.jpg', decodeURIComponent(name).slice(-160), { scope }))
    },
    { create: true },
  ),
  storedUnder(on, ledger, '/material-assets', '/material-assets/uploads/<key>'),
  on('GET', '/material-assets/<id>', ({ workspace }, { params }) => files.whole(workspace, params.id)),

  on('GET', '/smart-cards/resources', ({ records }) => ({
    channels: records
      .list('channel')
      .map(channelView)
      .filter(({ platform }) => String(platform) in cardTypes),
    types: cardTypes,
    fields: records
      .list('field')
      .filter(({ data }) => data.type !== '文本')
      .map(({ id, name, data }) => ({ id, name, options: data.options as string[] })),
  })),
  on('GET', '/smart-cards', (session, { query }) => {
    // Without a channel the cards of all accounts are listed, unlike in `cardsOf`.
    const [q = '', channel] = [query.get('q') ?? '', query.get('channel_id')]
    const rows = inOrder(session, 'smart_card').filter(
      ({ name, data }) => name.includes(q) && (!channel || data.channel_id === channel),
    )
    const { items, total } = pageOf(rows, query)
    return { items: items.map(row => recordView(session.records, row)), total }
  }),
  on('GET', '/channel-cards/resources', ({ records }) => ({
    items: records
      .list('channel')
      .filter(({ data }) => data.platform === 'douyin')
      .map(({ id, name }) => ({ id, name, types: nativeCards })),
  })),
  ...catalogues.map(path => on('GET', path, ({ records }, { query }) => cardsOf(records, query))),
  on('GET', '/task-note-catalog', ({ records }, { query }) => cardsOf(records, query, 'note_card')),
]
