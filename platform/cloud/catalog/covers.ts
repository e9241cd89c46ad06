import type { PlainRecord } from '#common/checks.ts'
import type { LegacyCoverTemplate, StaticCoverTemplate } from '#common/creation/templates.ts'
import { sha256 } from '../core/secrets.ts'

type Slot = readonly [key: string, label: string, most: number]
type Look = readonly [id: string, name: string, category: string, ...slots: Slot[]]

const title: Slot = ['headline', '主标题', 12]
const subtitle: Slot = ['subtitle', '副标题', 20]
const twoLines: readonly Slot[] = [
  ['headline_1', '第一行标题', 10],
  ['headline_2', '第二行标题', 10],
]
const corners: readonly Slot[] = [
  ['headline_top_left', '左上标题', 4],
  ['headline_top_right', '右上标题', 4],
  ['headline_bottom_left', '左下标题', 4],
  ['headline_bottom_right', '右下标题', 4],
]

const looks: readonly Look[] = [
  ['purchased-cover-68-s03-v1', '顶部大字', '通用', title, subtitle],
  ['purchased-cover-68-s04-v1', '双标题卖点', '探店', ...twoLines, ['selling_point_a', '第一条卖点', 12]],
  ['purchased-cover-68-s05-v1', '双标题宋韵', '国风', ...twoLines],
  ['purchased-cover-68-s06-v1', '渐隐白青', '口播', title, subtitle],
  ['purchased-cover-68-s07-v1', '趣味词牌', '生活', ['word_card_a', '第一个大字', 1], ['word_card_b', '第二个大字', 1]],
  ['purchased-cover-68-s08-v1', '白青大字', '口播', title],
  ['purchased-cover-68-s09-v1', '白青黑底', '口播', title, subtitle],
  ['purchased-cover-68-s01-v2', '四角海报', '海报', ...corners],
  ['purchased-cover-67-s02-v1', '金字侧排', '国风', ...twoLines],
  ['purchased-cover-67-s08-v1', '金色双栏', '国风', ...twoLines, subtitle],
  ['purchased-cover-67-s14-v1', '金字居中', '国风', title],
  ['purchased-cover-67-s15-v1', '宋韵居中', '国风', title, subtitle],
]

/** The covers that can be made. */
export const covers: readonly StaticCoverTemplate[] = looks.map(([id, name, category, ...slots], index) => ({
  ...{ id, name, kind: 'static', source_mode: 'original-pixels' },
  definition_sha256: sha256(JSON.stringify([id, slots])),
  text_slots: slots.map(([key, label, max_length]) => ({ key, label, max_length, multiline: false })),
  requires_foreground: false,
  source_defaults: { crop_focus: { x: 0.5, y: 0.4 }, crop_zoom: 1 },
  featured: index < 4,
  categories: [category],
}))

/** The numbered styles, in the order in which they are shown. */
export const numberedCovers: readonly LegacyCoverTemplate[] = [
  { id: 17, name: '风格17 · 汽车服务' },
  { id: 22, name: '风格22 · 宠物服务' },
  { id: 10, name: '风格10 · 美业' },
  { id: 21, name: '风格21 · 本地旅行' },
  { id: 11, name: '风格11 · 民宿' },
  { id: 3, name: '风格3 · 家政' },
  { id: 8, name: '风格8 · 健身' },
  { id: 12, name: '风格12 · 茶馆' },
  { id: 14, name: '风格14 · 餐饮' },
  { id: 4, name: '风格4 · 书店' },
  { id: 9, name: '风格9 · 美发' },
  { id: 5, name: '风格5 · 家装' },
  { id: 18, name: '风格18 · 服装' },
]

/** What a cover job adds to its order when the texts were left to the cloud: the order as it was carried out. */
export function writtenCover(order: PlainRecord): PlainRecord {
  const { cover_automatic, text, cover_candidate_count: _, ...rest } = order
  const slots = covers.find(({ id }) => id === order.cover_recipe)?.text_slots
  if (cover_automatic !== true || !slots) return {}
  const letters = Array.from(String(text).replace(/[\s，。！？、,.!?]/g, ''))
  const texts = slots.map(({ key, max_length }) => [key, letters.splice(0, Math.min(max_length, 8)).join('') || '新'])
  return { cover_smart: true, cover_result_request: { ...rest, cover_content: Object.fromEntries(texts) } }
}
