import { isBrandImageCategory } from '#common/bridge/records.ts'
import { isFilledText } from '#common/checks.ts'
import type { BrandAsset as BrandImage } from '#common/creation/media.ts'
import type { Asset } from '../core/assets.ts'
import type { Core } from '../core/core.ts'
import { type Family, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'

type BrandAsset = Omit<BrandImage, 'asset'> & { asset: Asset }
type Row = { id: string; owner: string; item: BrandAsset }

const tableOf = ({ store }: Core) => store.table<Row>('brand-assets')

function itemOf(core: Core, owner: string, id: string): BrandAsset {
  const row = tableOf(core).get(id)
  if (row?.owner !== owner) throw refusal(404, '图片资料不存在或已删除')
  return row.item
}

function checked(name: unknown, category: unknown) {
  if (!isFilledText(name, 80) || !isBrandImageCategory(category)) throw refusal(422, '图片资产参数无效')
  return { name, category }
}

/** What an upload form for the picture library asks for; fails before anything is stored. */
export function brandUpload(core: Core, owner: string, { name, category, brand_id }: Record<string, string>) {
  const values = checked(name, category)
  const replaced = brand_id ? itemOf(core, owner, brand_id) : null
  /** Puts the picture into the library: as a new item, or in the place of another one's. */
  return (asset: Asset): BrandAsset => {
    const id = replaced?.id ?? newId()
    const item = { id, asset_id: asset.id, ...values, revision: (replaced?.revision ?? 0) + 1, asset }
    return tableOf(core).put({ id, owner, item }).item
  }
}

/** The user's library of brand pictures. What it loses stays readable for the works that use it. */
export const brandAssetRoutes: Family = core => [
  route({
    method: 'GET',
    path: '/v1/brand-assets',
    handle({ user }) {
      const rows = tableOf(core).all()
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
      const item = itemOf(core, user.id, params.id)
      const changed = { ...item, ...checked(body.name, body.category), revision: item.revision + 1 }
      return tableOf(core).put({ id: item.id, owner: user.id, item: changed }).item
    },
  }),
  route({
    method: 'DELETE',
    path: '/v1/brand-assets/<id>',
    handle: ({ user, params }) => tableOf(core).remove(itemOf(core, user.id, params.id).id),
  }),
]
