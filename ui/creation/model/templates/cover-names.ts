/*
 * Chooses the words that people see for covers and for their text slots. The two lookups rank
 * their sources differently: a slot's key in the map beats the label it came with, while a
 * readable cover name beats the map. Technical names and labels that the maps don't cover end up
 * as a generic word. Using Map instead of plain objects means that a key such as 'constructor'
 * finds nothing inherited.
 */
import type { CoverTextSlot } from '#common/creation/templates.ts'

/** The labels of a cover's texts, by key. */
const COVER_SLOT_LABELS = new Map([
  ['headline', '主标题'],
  ['headline_lead', '副标题'],
  ['headline_focus', '主标题'],
  ['headline_1', '第一行标题'],
  ['headline_2', '第二行标题'],
  ['subtitle_1', '第一段介绍'],
  ['subtitle_2', '第二段介绍'],
  ['support_1', '补充标题'],
  ['support_2', '补充介绍'],
  ['selling_point_a', '第一条卖点'],
  ['selling_point_b', '第二条卖点'],
  ['list_item_a', '第一条介绍'],
  ['list_item_b', '第二条介绍'],
  ['list_item_c', '第三条介绍'],
  ['slanted_label', '强调文字'],
  ['word_card_a', '第一个大字'],
  ['word_card_b', '第二个大字'],
  ['word_card_c', '第三个大字'],
  ['word_card_d', '第四个大字'],
  ['support_info', '补充介绍'],
  ['connector', '连接文字'],
  ['subtitle', '副标题'],
  ['headline_a', '第一个大字'],
  ['headline_b', '第二个大字'],
  ['headline_c', '第三个大字'],
  ['headline_d', '第四个大字'],
  ['headline_top_left', '左上标题'],
  ['headline_top_right', '右上标题'],
  ['headline_bottom_left', '左下标题'],
  ['headline_bottom_right', '右下标题'],
  ['connector_1', '连接文字一'],
  ['connector_2', '连接文字二'],
  ['side_note', '侧边介绍'],
  ['subtitle_3', '第三段介绍'],
  ['support_3', '补充说明'],
])

/** Names for covers whose name in the catalogue is missing or technical. */
const COVER_TEMPLATE_NAMES = new Map([
  ['purchased-cover-67-s02-v1', '金字侧排'],
  ['purchased-cover-67-s03-v1', '宋韵侧排'],
  ['purchased-cover-67-s05-v1', '金字四角'],
  ['purchased-cover-67-s06-v1', '宋韵四角'],
  ['purchased-cover-67-s08-v1', '金色双栏'],
  ['purchased-cover-67-s09-v1', '宋韵上下'],
  ['purchased-cover-67-s11-v1', '金字斜列'],
  ['purchased-cover-67-s12-v1', '宋韵斜列'],
  ['purchased-cover-67-s14-v1', '金字居中'],
  ['purchased-cover-67-s15-v1', '宋韵居中'],
  ['purchased-cover-68-s01-v1', '四角海报'],
  ['purchased-cover-68-s02-v1', '四角人像'],
  ['purchased-cover-68-s01-v2', '四角海报'],
  ['purchased-cover-68-s02-v2', '四角人像'],
  ['purchased-cover-68-s03-v1', '顶部大字'],
  ['purchased-cover-68-s04-v1', '双标题卖点'],
  ['purchased-cover-68-s05-v1', '双标题宋韵'],
  ['purchased-cover-68-s06-v1', '渐隐白青'],
  ['purchased-cover-68-s07-v1', '趣味词牌'],
  ['purchased-cover-68-s08-v1', '白青大字'],
  ['purchased-cover-68-s09-v1', '白青黑底'],
])

/** The label of a cover's text, with a fallback for technical labels. */
export const coverSlotLabel = ({ key, label }: Pick<CoverTextSlot, 'key' | 'label'>) =>
  COVER_SLOT_LABELS.get(key) ?? (/^[A-Za-z0-9 _-]+$/.test(label) ? '封面文字' : label)

/**
 * Serves both as the default for a missing name and as the last resort. A cover that already
 * carries this name is therefore still looked up by its id.
 */
const UNNAMED = '封面模板'
const isTechnical = (name: string) => name.startsWith('purchased-cover-')

export function coverTemplateDisplayName(id: string, name: string = UNNAMED): string {
  if (name.trim() !== '' && name !== UNNAMED && !isTechnical(name)) return name
  // With its own id as the name, 'purchased-cover-68-s03-v1' becomes '顶部大字'. An id that isn't in
  // the map, with the name 'purchased-cover-1', becomes '封面模板'.
  return COVER_TEMPLATE_NAMES.get(id) ?? (isTechnical(name) ? UNNAMED : name)
}
