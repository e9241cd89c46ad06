/*
 * Manages what a shop prepares for its conversations: materials and their order, picture assets,
 * and the cards that each account can offer. Lists are filtered before they are paged, so totals
 * count the matching rows and not the page. The card catalogues share one lookup that combines
 * native and smart cards and differ only in their paths, apart from the note catalogue, which
 * fixes the type. Reordering is the one change here that touches several records, and it checks
 * all their versions first.
 */
import type { PlainRecord } from '#common/checks.ts'
import type { SmartCardResources } from '#common/console/cards.ts'
import type { GroupKind, Material, MaterialKind } from '#common/console/materials.ts'
import type { Core } from '../../core/core.ts'
import { checkVersion, type Route } from '../../core/route.ts'
import { type On, pageOf, storedUnder } from '../console-route.ts'
import type { Files } from '../store/files.ts'
import { inOrder, recordView } from '../store/kinds.ts'
import type { Records, Row } from '../store/records.ts'

/** Which cards each platform knows. */
const cardTypes: SmartCardResources['types'] = {
  xiaohongshu: ['xhs_lead_card', 'contact_card', 'transaction_card'],
  douyin: ['lead_card', 'appointment_card'],
  douyin_local: ['laike_lead_card'],
}
/**
 * Offered for every douyin account by the channel card resources; separate from cardTypes, which
 * serves the smart cards.
 */
const nativeCards = ['question_card', 'lead_card', 'appointment_card', 'collect_card']

const channelView = ({ id, name, data }: Row<'channel'>) => ({ id, name, platform: data.platform })

/**
 * Smart cards have no platform type to go by here, so their kind stands in for it.
 */
const typeOf = ({ kind, data }: Row<'card'> | Row<'smart_card'>) => (kind === 'smart_card' ? kind : String(data.type))

/** The cards that exist on an account; an account whose platform has none of this type can't offer any. */
function cardsOf(records: Records, query: URLSearchParams, type = query.get('type') ?? '') {
  const [channel, q = ''] = ['channel_id', 'q'].map(name => query.get(name) ?? '')
  // Native cards that have ended are left out. The type is matched by its ending: "lead_card"
  // finds "lead_card", "xhs_lead_card" and "laike_lead_card", but not "contact_card". The search
  // for a name is case-sensitive.
  const items = [...records.list('card').filter(({ data }) => !data.ended), ...records.list('smart_card')]
    .filter(card => card.data.channel_id === channel)
    // A platform's own name of a type ends in what all platforms call it.
    .filter(card => typeOf(card).endsWith(type) && card.name.includes(q))
    .map(({ id, name, data }) => ({ id, name, description: data.description }))
  // An unknown channel counts as not configured, just like one whose authorization isn't in force.
  return { items, configured: records.find('channel', channel)?.status === 'authorized' }
}

const catalogues = [
  '/smart-cards/card-catalog',
  '/channel-cards',
  '/staff-card-catalog',
  '/task-message-card-catalog',
  '/automations/card-catalog',
] as const

/** What the shop prepares for its conversations. */
export const materialRoutes = (on: On, { ledger }: Pick<Core, 'ledger'>, files: Files): Route[] => [
  on('GET', '/materials/<kind>', (desk, { params, query }) => {
    const scope = query.get('scope')
    const group = query.get('group_id')
    // A material without a scope belongs to "enterprise", so it shows up under that filter and is
    // missing under any other.
    const rows = inOrder(desk, params.kind as MaterialKind | GroupKind).filter(
      ({ data }) => (!scope || (data.scope ?? 'enterprise') === scope) && (!group || data.group_id === group),
    )
    const { items, total } = pageOf(rows, query)
    return { items: items.map(row => recordView(desk.records, row) as Material), total }
  }),
  on('PUT', '/materials/<kind>/order', ({ records }, { params, body }) => {
    // The order of the keys is the new order, which JavaScript keeps as long as ids don't look
    // like integers. All versions are checked before the first record is touched, so one outdated
    // entry leaves the whole order as it was.
    const rows = Object.entries(body.versions as PlainRecord).map(([id, version]) => {
      const row = records.get(params.kind, id)
      checkVersion(version, row.version)
      return row
    })
    // Positions count from 0: three ids get 0, 1 and 2.
    rows.forEach((row, position) => {
      records.touch(row, { position })
    })
    return { items: rows.map(row => recordView(records, row)) }
  }),

  on('POST', '/material-assets', async ({ workspace }, { body }) => files.view(await files.picture(workspace, body)), {
    create: true,
  }),
  // Nobody outside is called: whatever the address, the picture is a sample.
  on(
    'POST',
    '/material-assets/from-url',
    ({ workspace }, { body: { url, scope } }) => {
      // Takes the last part of the path: "/img/a.jpg" gives "a.jpg". A path that ends in a slash
      // leaves nothing, and the default name steps in.
      const name = new URL(String(url)).pathname.split('/').pop() || '网络图片.jpg'
      // The name is decoded before it is cut, so the limit can't split a percent escape. Keeping
      // the last 160 characters preserves the file extension.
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
  on('GET', '/smart-cards', (desk, { query }) => {
    const [q = '', channel] = [query.get('q') ?? '', query.get('channel_id')]
    const rows = inOrder(desk, 'smart_card').filter(
      ({ name, data }) => name.includes(q) && (!channel || data.channel_id === channel),
    )
    // Paged after filtering, so total covers all matches.
    const { items, total } = pageOf(rows, query)
    return { items: items.map(row => recordView(desk.records, row)), total }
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
