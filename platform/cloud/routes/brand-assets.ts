import { isFilledText } from '#common/checks.ts'
import type { Asset } from '../core/assets.ts'
import type { Core } from '../core/core.ts'
import { type Family, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'

type BrandAsset = { id: string; asset_id: string; name: string; category: string; revision: number; asset: Asset }
type Row = { id: string; owner: string; item: BrandAsset }

const categories = ['logo', 'ip', 'product', 'store', 'qr', 'other']

function checked(name: unknown, category: unknown) {
  if (!isFilledText(name, 80) || !categories.includes(String(category))) throw refusal(422, '图片资产参数无效')
  return { name, category: String(category) }
}
