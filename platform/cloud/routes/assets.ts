/*
 * Stores uploaded media and brand pictures for their owners and serves the files again, whole or
 * in ranges. An upload is checked by kind, fields and file, a JPEG may be turned upright, and then
 * the asset is stored; a brand picture is also entered in its own table. Answers to uploads can be
 * found again by key through the ledger. Downloads take two steps: a signed-in user asks for a
 * ticket, and the open media routes then check the time limit and signature in the query instead
 * of a session.
 */
import { createReadStream } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { isBrandImageCategory } from '#common/bridge/records.ts'
import { isFilledText } from '#common/checks.ts'
import type { BrandAsset as BrandImage, LibraryAsset, PairAnswer } from '#common/creation/media.ts'
import { pictureType } from '#common/pictures.ts'
import type { Asset, OpenFile } from '../core/assets.ts'
import type { Core } from '../core/core.ts'
import { type Call, Reply, type Routes, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import { type MediaFacts, mediaTypeOf } from '../facts/index.ts'
import { frameOf } from '../studio/cutter.ts'
import { uprightJpeg } from '../studio/painter.ts'

type BrandAsset = Omit<BrandImage, 'asset'> & { asset: Asset }
type BrandRow = { id: string; owner: string; item: BrandAsset }

const brandTable = ({ store }: Core) => store.table<BrandRow>('brand-assets')

function brandItem(core: Core, owner: string, id: string): BrandAsset {
  // A missing row and a row of another owner get the same 404, so the answer doesn't reveal that
  // the id exists.
  const row = brandTable(core).get(id)
  if (row?.owner !== owner) throw refusal(404, '图片资料不存在或已删除')
  return row.item
}

function checkedBrand(name: unknown, category: unknown) {
  if (!isFilledText(name, 80) || !isBrandImageCategory(category)) throw refusal(422, '图片资产参数无效')
  return { name, category }
}

/** Checks an upload to the picture library before anything is stored. Returns the function that adds the picture. */
function brandUpload(core: Core, owner: string, { name, category, brand_id }: Record<string, string>) {
  const values = checkedBrand(name, category)
  // A brand_id means replacement. The item is looked up now, so an unknown one fails before the
  // file is stored.
  const replaced = brand_id ? brandItem(core, owner, brand_id) : null
  /** Adds the picture to the library, or replaces that of an existing item. */
  return (asset: Asset): BrandAsset => {
    const id = replaced?.id ?? newId()
    // A new item starts at revision 1; replacing one at revision 4 keeps its id and gives revision
    // 5.
    const item = { id, asset_id: asset.id, ...values, revision: (replaced?.revision ?? 0) + 1, asset }
    return brandTable(core).put({ id, owner, item }).item
  }
}

/** The user's library of brand pictures. Removed pictures stay available to the works that use them. */
export const brandAssetRoutes: Routes = core => [
  route({
    method: 'GET',
    path: '/v1/brand-assets',
    handle({ user }) {
      const rows = brandTable(core).all()
      return {
        items: rows
          .filter(({ owner }) => owner === user.id)
          .map(({ item }) => item)
          .reverse(),
      }
    },
  }),
  route({
    method: 'PUT',
    path: '/v1/brand-assets/<id>',
    handle({ user, params, body }) {
      const item = brandItem(core, user.id, params.id)
      // The checked name and category come after the old item in the spread, so they win, while
      // the picture stays.
      const changed = { ...item, ...checkedBrand(body.name, body.category), revision: item.revision + 1 }
      return brandTable(core).put({ id: item.id, owner: user.id, item: changed }).item
    },
  }),
  route({
    method: 'DELETE',
    path: '/v1/brand-assets/<id>',
    // The lookup comes first and throws for items of others, so remove is reached only with an id
    // of the user's own.
    handle: ({ user, params }) => brandTable(core).remove(brandItem(core, user.id, params.id).id),
  }),
]

type Accepts = readonly MediaFacts['family'][]
const sounds: Accepts = ['sound', 'video']
const films: Accepts = ['video']
/**
 * The upload route compares with this very array to recognise pictures. A kind with an equal but
 * separate array would skip the turning upright.
 */
const pictures: Accepts = ['picture']

/** The kinds of uploads, with the accepted types of files. */
const uploadKinds = new Map<string, Accepts>([
  ['voice', sounds],
  ['voice_source', sounds],
  ['music', sounds],
  ['avatar', films],
  ['pip_video', films],
  ['reference_video', films],
  ['live_video', films],
  ['pip_image', pictures],
  ['photo', pictures],
  ['outfit_material', pictures],
  ['background_material', pictures],
  ['reference_image', pictures],
  ['brand_image', pictures],
])

const MIB = 1024 * 1024
/**
 * The ledger is searched by these names, so they have to match the method and path of the two
 * upload routes below.
 */
const SINGLE = 'POST /v1/assets'
const PAIR = 'POST /v1/avatar/pairs'

const part = ({ form }: Call, name: string) => {
  const file = form.files[name]
  // A missing file and an empty one are refused alike.
  if (!file || file.size === 0) throw refusal(422, '素材文件为空，请重新选择')
  return file.path
}

/** Replaces a JPEG that holds EXIF by one without, as ffmpeg ignores how EXIF turns it. A broken one stays as it is. */
async function putUpright(file: string) {
  // Only a JPEG that contains the EXIF marker is written again; other files keep their bytes.
  const bytes = await readFile(file)
  if (pictureType(bytes) === 'jpg' && bytes.includes('Exif\0\0'))
    await writeFile(file, await uprightJpeg(bytes).catch(() => bytes))
}

/** Uploads, the user's library, and downloads by signed links. */
export const assetRoutes: Routes = core => {
  const { assets, ledger } = core

  return [
    route({
      method: 'POST',
      path: '/v1/assets',
      create: true,
      form: { maxFileBytes: 256 * MIB },
      async handle(call) {
        const { user, form } = call
        const { kind = '', name = '' } = form.fields
        // An unknown kind has no entry and is refused together with a blank name.
        const accepts = uploadKinds.get(kind)
        if (!accepts || name.trim() === '') throw refusal(422, '素材参数无效')
        // Runs the checks of the picture library before the file is stored, so a wrong category
        // leaves no asset behind.
        const toLibrary = kind === 'brand_image' ? brandUpload(core, user.id, form.fields) : null
        // Brand pictures are stored unlisted, as they have a library of their own.
        const details = { owner: user.id, kind, name, listed: toLibrary === null }
        const file = part(call, 'file')
        // Has to come before the store call, so that the upright picture is the one stored.
        if (accepts === pictures) await putUpright(file)
        const asset = await assets.store(file, details, accepts)
        // The answer is the library item for a brand picture and the plain asset for the rest.
        return toLibrary?.(asset) ?? asset
      },
    }),
    route({
      method: 'GET',
      path: '/v1/assets/by-key/<key>',
      handle({ user, params }) {
        const found = ledger.find(user.id, params.key, SINGLE)
        if (found.state !== 'found') throw refusal(404, '没有这次上传的记录')
        // The recorded answer may be a brand item, whose id isn't that of its asset. Its asset_id
        // is used first, so that the check below asks for the right file.
        const asset = found.value as LibraryAsset & { asset_id?: string }
        // The record of an upload can outlast its asset. The answer is then 'expired' rather than
        // 404, so the caller can tell the two apart.
        return assets.has(user.id, asset.asset_id ?? asset.id) ? asset : { status: 'expired' as const }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/avatar/pairs',
      create: true,
      form: { maxFileBytes: 1024 * MIB },
      async handle(call) {
        const { name = '' } = call.form.fields
        if (name.trim() === '') throw refusal(422, '素材参数无效')
        // Called only for its check: a pair without a side recording is refused.
        part(call, 'side_video')
        const details = { owner: call.user.id, kind: 'avatar', name, listed: true, more: { camera_mode: 'dual' } }
        // The side recording isn't kept: no request reads it.
        return { status: 'succeeded', asset: await assets.store(part(call, 'front_video'), details, films) }
      },
    }),
    route({
      method: 'GET',
      path: '/v1/avatar/pairs/by-key/<key>',
      handle({ user, params }) {
        const found = ledger.find(user.id, params.key, PAIR)
        // An upload whose outcome isn't recorded yet counts as running, so the caller can ask
        // again. The lookup for single uploads answers 404 in this case.
        if (found.state === 'unclear') return { status: 'running' }
        if (found.state === 'none') throw refusal(404, '没有这次上传的记录')
        return found.value as PairAnswer
      },
    }),
    route({ method: 'GET', path: '/v1/assets', handle: ({ user }) => assets.list(user.id) }),
    route({
      method: 'GET',
      path: '/v1/assets/<id>/media',
      handle: ({ user, params }) => assets.ticket(user.id, params.id),
    }),
    route({
      method: 'DELETE',
      path: '/v1/assets/<id>',
      handle: ({ user, params }) => assets.remove(user.id, params.id),
    }),
    route({
      method: 'GET',
      path: '/media/<id>',
      open: true,
      handle({ params, query, headers }) {
        // The range is applied only after the link has been checked, since open throws or returns
        // the file.
        return ranged(assets.open(params.id, query.get('until'), query.get('signature')), headers.range)
      },
    }),
    route({
      method: 'GET',
      path: '/media/<id>/still',
      open: true,
      async handle({ params, query, headers }) {
        const { file, isFilm } = assets.open(params.id, query.get('until'), query.get('signature'))
        if (!isFilm) throw refusal(404, '该素材没有画面截图')
        // The still is kept as a file derived from the asset, and the callback says how to make
        // it.
        const still = await assets.derived(params.id, 'jpg', () => frameOf(file, 1, { shortSide: 540, format: 'jpg' }))
        return ranged(still, headers.range)
      },
    }),
  ]
}

/** A file or one range of it. A request for several ranges gets the whole file, as the standard allows. */
export function ranged({ file, size, format }: OpenFile, range: string | undefined): Reply {
  const headers = { 'Content-Type': mediaTypeOf(format), 'Accept-Ranges': 'bytes' }
  // Two ranges such as 'bytes=0-99,200-299' don't match, so both ends stay empty and the whole
  // file is sent, as without a header.
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (from === '' && to === '')
    return new Reply(200, { ...headers, 'Content-Length': size }, () => createReadStream(file))
  // Without a start, the number counts from the end: 'bytes=-500' of 2000 bytes starts at 1500. A
  // number larger than the file starts at 0.
  const start = from === '' ? Math.max(0, size - Number(to)) : Number(from)
  // The end is inclusive and cut to the last byte: 'bytes=1900-5000' of 2000 bytes ends at 1999.
  const end = from === '' || to === '' ? size - 1 : Math.min(Number(to), size - 1)
  // Reached when the start lies past the end, as with 'bytes=2000-' of 2000 bytes, and for any
  // range of an empty file.
  if (start > end)
    return new Reply(416, { ...headers, 'Content-Range': `bytes */${size}`, 'Content-Length': 0 }, () => [])
  // Both ends count, here and in createReadStream, hence the + 1: 1500 to 1999 are 500 bytes.
  return new Reply(
    206,
    { ...headers, 'Content-Length': end - start + 1, 'Content-Range': `bytes ${start}-${end}/${size}` },
    () => createReadStream(file, { start, end }),
  )
}
