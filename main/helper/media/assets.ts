/*
 * Reads the account's assets from the cloud and passes on only selected members of them. The
 * listing joins three separate answers, while a single brand image is followed from its row to a
 * media link and then to its content, with the asset's identity checked on the way.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { pictureMediaTypes } from '#common/pictures.ts'
import { type MediaCall, membersOf, ToolFailure } from './frame/index.ts'
import { assetView, invalidReceipt, rules } from './rules.ts'

const MOST_ASSETS = 200
const MOST_IMAGE_BYTES = 10 * 1024 * 1024
/**
 * Compared with the length of the text in `data`: 10 MiB written as base64 would take about 13.3
 * MiB, which still fits.
 */
const MOST_IMAGE_TEXT = 14 * 1024 * 1024

export type BrandImageReader = (address: string) => Promise<{ mediaType: string; data: string }>

/**
 * Takes a bare list or one under `items`; anything else counts as empty, so a malformed answer
 * lists nothing instead of failing.
 */
const itemsOf = (answer: unknown): readonly unknown[] => {
  const items = isRecord(answer) ? answer.items : answer
  return Array.isArray(items) ? items : []
}
const brandMembers = ['id', 'asset_id', 'name', 'category', 'revision']

/** Lists all assets of the account that can be used as material. */
export async function listAssets(call: MediaCall): Promise<PlainRecord> {
  const own = await call.request('GET', '/v1/assets')
  const materials = await call.request('GET', '/v1/photo-edit/catalog')
  const brand = await call.request('GET', '/v1/brand-assets')
  return {
    items: itemsOf(own).slice(0, MOST_ASSETS).map(assetView),
    brand_assets: itemsOf(brand).map(row => ({
      ...membersOf(row, brandMembers),
      asset: assetView(isRecord(row) ? row.asset : undefined),
    })),
    system_image_materials: itemsOf(materials).map(item => membersOf(item, ['id', 'name', 'kind'])),
  }
}

/** A brand image in its current version, for the model to see. */
export async function getBrandImage(call: MediaCall, args: PlainRecord, read: BrandImageReader): Promise<PlainRecord> {
  if (args.kind !== undefined) throw new ToolFailure('图片资产读取参数无效')
  const brandId = rules.id(args.brand_id)
  const rows = itemsOf(await call.request('GET', '/v1/brand-assets'))
  const row = rows.filter(isRecord).find(({ id }) => id === brandId)
  if (!row) throw new ToolFailure('图片资产不存在或已删除', 'ASSET_NOT_FOUND')

  const assetId = rules.id(row.asset_id)
  // Applied to the row's asset and to the link's, so a link that belongs to another asset is
  // refused.
  const isIt = (asset: unknown): asset is PlainRecord =>
    isRecord(asset) && asset.id === assetId && asset.kind === 'brand_image'
  // The negated comparison also refuses a missing size, which becomes NaN; `size >
  // MOST_IMAGE_BYTES` would let it pass.
  if (!isIt(row.asset) || !(Number(row.asset.size) <= MOST_IMAGE_BYTES)) throw invalidReceipt('图片资产格式无效')
  const link = await call.request('GET', `/v1/assets/${assetId}/media`)
  if (!isRecord(link) || !isIt(link.asset) || typeof link.url !== 'string') throw invalidReceipt('图片资产地址无效')

  const { url } = link
  // The reader knows nothing of the call, so `during` checks the account and a cancel before and
  // after it.
  const image = await call.during(() => read(url))
  const isImage = Object.values(pictureMediaTypes).some(type => type === image.mediaType)
  // The size stated earlier is only the cloud's word, so what has really arrived is measured too.
  if (!isImage || image.data.length > MOST_IMAGE_TEXT) throw invalidReceipt('图片资产内容无效')
  return { ...membersOf(row, brandMembers), image }
}
