import { isRecord, type PlainRecord } from '#common/checks.ts'
import { photoPresets } from '#common/creation/photo-presets.ts'
import type { Core } from './core.ts'
import { refusal } from './route.ts'

/** The number of today's price list. Quotes tell it, and an order that was quoted by another one is refused. */
export const CATALOG_VERSION = 1

const single = ['reference_id', 'audio_id', 'bgm_id', 'material_id', 'portrait_asset_id']

/** The ids of all media that an order names. */
function mediaOf({ materials, pip, cover_image_assets: pictures, ...order }: PlainRecord): unknown[] {
  const bindings = isRecord(pip) ? pip.bindings : undefined
  const listed = [materials, bindings].flatMap(list => (Array.isArray(list) ? list : []))
  return [
    ...single.map(name => order[name]),
    ...listed.map(entry => isRecord(entry) && entry.asset_id),
    ...Object.values(isRecord(pictures) ? pictures : {}),
  ].filter(id => id !== undefined)
}

/** Fails unless the user has the project and all the media that an order names. */
export function checkOrder({ projects, assets }: Core, owner: string, order: PlainRecord) {
  if (order.project_id !== undefined) projects.get(owner, order.project_id)
  for (const id of mediaOf(order)) assets.get(owner, String(id))
  const { expected_catalog_version: version = CATALOG_VERSION, system_material_id: preset } = order
  if (preset !== undefined && !photoPresets.some(({ id }) => id === preset)) throw refusal(422, '替换素材不存在')
  if (version !== CATALOG_VERSION) throw refusal(409, '价格已更新，请重新确认后生成')
}
