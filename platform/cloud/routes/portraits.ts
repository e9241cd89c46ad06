/*
 * Registers the routes and job kinds for the people that a video can show. A user first opens a
 * group, whose job plays the scan of a QR code. Once `viewGroup` finds that job succeeded, photos
 * can be added to the group as looks, and a look has a comparing job of its own. Neither row
 * stores a status: the rows hold a job id, and the views work the status out from the job on every
 * read. The platform's own people come from a fixed catalogue, so their routes just filter and
 * reshape it, and hand out pictures by name or as a shared asset.
 */
import { readFileSync } from 'node:fs'
import { isFilledText, isId } from '#common/checks.ts'
import type {
  PlatformPortrait,
  PlatformPortraitPage,
  PortraitCatalog,
  PortraitGroup,
  PortraitItem,
  PortraitLookRequest,
} from '#common/creation/persons.ts'
import { lookId, people, readyMade } from '../catalog/people.ts'
import { codePicture } from '../core/code-picture.ts'
import type { Core } from '../core/core.ts'
import { file, originOf, type Routes, refusal, route } from '../core/route.ts'
import { sha256 } from '../core/secrets.ts'

/**
 * `id` comes from the client, so a repeated post finds the group that it made before. `job` is the
 * id of the scanning job.
 */
type Group = {
  id: string
  owner: string
  name: string
  job: string
  /** Milliseconds. */
  until: number
}
/**
 * The fields as posted, plus the two that `viewLook` takes out again before answering.
 */
type Look = PortraitLookRequest & { owner: string; job: string }

const GROUP = 'portrait_authorization'
const LOOK = 'portrait_look'
const CODE_MS = 30 * 60_000
const PAGE = 8

/** The public pictures. */
const pictures = new Set([
  ...people.flatMap(({ looks }) => looks.map(([name]) => name)),
  ...readyMade.map(({ url }) => url),
])

const looksOf = ({ store }: Core) => store.table<Look>('portrait-looks')

/** Whether the person on the photo has authorised its use. */
export const isAuthorised = (core: Core, owner: string, assetId: unknown) =>
  looksOf(core)
    .all()
    .some(look => look.owner === owner && look.asset_id === assetId && statusOf(core, look) === 'active')

/**
 * Any job status but the two named ones reads as processing.
 */
function statusOf({ jobs }: Core, { owner, job }: Look): PortraitItem['status'] {
  const { status } = jobs.view(jobs.get(owner, job))
  return status === 'succeeded' ? 'active' : status === 'failed' ? 'failed' : 'processing'
}

/** Fuzzy search: at least half of the wanted pairs of characters occur in the text. */
function resembles(text: string, wanted: string): boolean {
  // Dropping the first character shifts the places by one, so `place` points at the character
  // before. `abcd` gives `ab`, `bc` and `cd`: a text with two of them passes, as 2 * 2 >= 3, and a
  // text with one does not. Spreading splits by code points, which keeps surrogate pairs whole.
  const pairs = [...wanted].slice(1).map((character, place) => [...wanted][place] + character)
  // A single character makes no pair, and 0 * 2 >= 0 would then accept any text, so it is looked
  // up directly.
  if (pairs.length === 0) return text.includes(wanted)
  return pairs.filter(pair => text.includes(pair)).length * 2 >= pairs.length
}

function fitsFilters({ name, country, gender, age, description }: (typeof people)[number], query: URLSearchParams) {
  const wanted = (filter: string) => query.get(filter) ?? ''
  // `18-30` gives 18 and 30, and `40` alone has no upper end. A range that is not numeric gives
  // NaN, which no comparison satisfies, so nobody is found.
  const [least = 0, most = Number.POSITIVE_INFINITY] = wanted('age') ? wanted('age').split('-').map(Number) : []
  // For a person without an age the bound itself stands in, so that person passes any numeric
  // range.
  return (
    resembles(`${name}${description}`, wanted('search')) &&
    country.includes(wanted('country')) &&
    gender.includes(wanted('gender')) &&
    (age ?? least) >= least &&
    (age ?? most) <= most
  )
}

/** The people for videos: those who authorise themselves by QR code, ready-made ones, and the platform's own. */
export const portraitRoutes: Routes = core => {
  const { store, jobs, assets, clock } = core
  const groups = store.table<Group>('portrait-groups')
  const looks = looksOf(core)
  // Both kinds finish with an empty result, because the views read nothing but the job's status.
  jobs.kind(GROUP, { stages: [{ stage: 'scanning', label: '等待本人扫码', ms: 6000 }], finish: () => ({}) })
  jobs.kind(LOOK, {
    stages: [
      { stage: 'comparing', label: '正在校验同一人物', ms: 2500 },
      { stage: 'storing', label: '正在入库', ms: 1500 },
    ],
    finish: () => ({}),
  })
  // Closes a group's time window at once: `until` equal to the clock already counts as over in
  // `viewGroup`. The returned value tells whether the id was that of a group.
  core.expiry.push(id => {
    const group = groups.get(id)
    if (group) groups.put({ ...group, until: clock() })
    return group !== undefined
  })

  function viewGroup({ id, owner, name, job, until }: Group): PortraitGroup {
    const isOver = until <= clock()
    // An expired code can no longer be scanned.
    if (isOver) jobs.cancel(jobs.get(owner, job))
    const { status } = jobs.view(jobs.get(owner, job))
    const state = status === 'succeeded' ? 'active' : status === 'failed' ? 'failed' : 'awaiting_authorization'
    // The job's outcome goes before the clock: as long as the job reads succeeded, the group is
    // active, however long ago `until` passed.
    if (state !== 'awaiting_authorization') return { id, name, status: state }
    if (isOver) return { id, name, status: 'expired' }
    const qr_data_url = `data:image/png;base64,${codePicture(id).toString('base64')}`
    // Whole seconds, while `until` is in milliseconds. With both times in the answer, the time
    // left is their difference and does not depend on the client's clock.
    const times = { authorization_expires_at: Math.floor(until / 1000), server_time: Math.floor(clock() / 1000) }
    return { id, name, status: state, ...times, qr_data_url }
  }
  const viewLook = ({ owner, job, ...look }: Look): PortraitItem => ({
    ...look,
    status: statusOf(core, { ...look, owner, job }),
  })

  /** The record if it exists. Fails if it belongs to another user. */
  function known<Row extends { owner: string }>(row: Row | undefined, owner: string): Row | undefined {
    if (row && row.owner !== owner) throw refusal(409, '编号已被使用')
    return row
  }
  // Unlike `known`, it gives a foreign row and a missing one the same refusal.
  function own<Row extends { owner: string }>(row: Row | undefined, owner: string): Row {
    if (row?.owner !== owner) throw refusal(404, '形象不存在')
    return row
  }

  // The name becomes part of a path, so the callers pass one from the catalogue or one found in
  // `pictures`.
  const pictureBytes = (name: string) => readFileSync(assets.shipped(`photo-edit/${name}.webp`))
  const pictureOf = (origin: string, name: string) => `${origin}/v1/commerce/people/${name}`
  const personOf = (origin: string, { looks: shown, ...person }: (typeof people)[number]): PlatformPortrait => ({
    ...person,
    images: shown.map(([picture, look], place) => ({
      id: lookId(person, place),
      name: person.name,
      look,
      url: pictureOf(origin, picture),
    })),
  })

  return [
    route({
      method: 'GET',
      path: '/v1/commerce/portraits',
      handle(call): PortraitCatalog {
        const isOwn = ({ owner }: { owner: string }) => owner === call.user.id
        // A preset's `url` in the catalogue is just the name of a picture. It becomes a full
        // address here.
        return {
          groups: groups.all().filter(isOwn).map(viewGroup),
          items: looks.all().filter(isOwn).map(viewLook),
          presets: readyMade.map(preset => ({ ...preset, url: pictureOf(originOf(call), preset.url) })),
          authorization_available: true,
        }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/commerce/portrait-groups',
      handle({ user, body: { id, name } }) {
        if (!isId(id) || !isFilledText(name, 100)) throw refusal(422, '形象名称无效')
        const earlier = known(groups.get(id), user.id)
        // A repeated post returns the group as it stands: no second job, no longer window, and the
        // new name is ignored.
        if (earlier) return viewGroup(earlier)
        const request = { id, name }
        const job = jobs.create({ owner: user.id, kind: GROUP, key: null, request, paid: false }).id
        return viewGroup(groups.put({ id, owner: user.id, name, job, until: clock() + CODE_MS }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/commerce/portrait-groups/<id>',
      handle: ({ user, params }) => viewGroup(own(groups.get(params.id), user.id)),
    }),
    route({
      method: 'POST',
      path: '/v1/commerce/portraits',
      handle({ user, body }) {
        const { id, group_id, asset_id, name } = body
        if (!isId(id) || !isId(group_id) || !isId(asset_id) || !isFilledText(name, 160))
          throw refusal(422, '形象照片参数无效')
        const earlier = known(looks.get(id), user.id)
        if (earlier) return viewLook(earlier)
        // The state is worked out at this moment, so a group whose code has expired without a scan
        // is refused here.
        const { status } = viewGroup(own(groups.get(group_id), user.id))
        if (status !== 'active') throw refusal(422, '请先由本人完成形象授权')
        // The result is dropped. The call comes before the job and the row are made, so if it
        // throws, neither is left behind.
        assets.get(user.id, asset_id)
        const request = { id, group_id, asset_id, name }
        const job = jobs.create({ owner: user.id, kind: LOOK, key: null, request, paid: false }).id
        return viewLook(looks.put({ ...request, owner: user.id, job }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/commerce/portraits/<id>',
      handle: ({ user, params }) => viewLook(own(looks.get(params.id), user.id)),
    }),

    route({
      method: 'GET',
      path: '/v1/commerce/platform-portraits',
      handle(call): PlatformPortraitPage {
        const found = people.filter(person => fitsFilters(person, call.query))
        // Pages count from 1. With 20 people found, page 2 takes places 8 to 15 and has more, and
        // page 3 ends at 24, so it holds the last four.
        const end = Number(call.query.get('page') ?? 1) * PAGE
        const items = found.slice(end - PAGE, end).map(person => personOf(originOf(call), person))
        return { items, total: found.length, has_more: end < found.length }
      },
    }),
    route({
      method: 'GET',
      path: '/v1/commerce/platform-portraits/<look>',
      handle(call) {
        // The url is not read below, so no origin is needed. `place` is the same in `images` and
        // `looks`, which links a look's id to its file.
        const all = people.flatMap(person =>
          personOf('', person).images.map((image, place) => ({ ...image, picture: person.looks[place]?.[0] })),
        )
        const look = all.find(({ id }) => id === call.params.look)
        if (!look) throw refusal(404, '平台形象不存在或已下架')
        // Clients accept only signed media links in an answer, so the picture is shared as an asset.
        const { id, name, picture = '' } = look
        // Derived from the look's id, so that every request for the same look names the same
        // asset.
        const asset = sha256(id).slice(0, 32)
        const facts = { size: pictureBytes(picture).length, duration: 0, format: 'webp' }
        assets.share(asset, `photo-edit/${picture}.webp`, { kind: 'platform_portrait', name, ...facts })
        return { id, name, path: assets.ticket(call.user.id, asset).path }
      },
    }),
    route({
      method: 'GET',
      path: '/v1/commerce/people/<slug>',
      open: true,
      handle({ params: { slug } }) {
        // The route is open and the slug ends up in a file path, so a name outside the set is
        // refused before the disk is read.
        if (!pictures.has(slug)) throw refusal(404, '形象图片不存在')
        return file('image/webp', pictureBytes(slug))
      },
    }),
  ]
}
