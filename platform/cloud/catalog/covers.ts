import { codePointLength } from '#common/checks.ts'
import { LEGACY_COVER_STYLE_ORDER, type PurchasedCoverId } from '#common/creation/cover-pictures.ts'
import type { CoverTextSlot, LegacyCoverTemplate, StaticCoverTemplate } from '#common/creation/templates.ts'
import { sha256 } from '../core/secrets.ts'
import type { Look, Recipe } from '../studio/cover-layers.ts'
import { boldRecipes } from './cover-looks/bold.ts'
import { classicRecipes } from './cover-looks/classic.ts'
import { numberedStyles } from './cover-looks/numbered.ts'
import { PERSON_RECIPE_ID, personRecipe, themedRecipes } from './cover-looks/themed.ts'

const recipes: Readonly<Record<PurchasedCoverId | typeof PERSON_RECIPE_ID, Recipe>> = {
  ...boldRecipes,
  [PERSON_RECIPE_ID]: personRecipe,
  ...themedRecipes,
  ...classicRecipes,
}

const featured = [
  ...['顶部大字', '双标题卖点', '渐隐白青', '趣味词牌', '主理人专访', '爆款促销', '杂志封面', '手账相片', '品牌门店'],
  ...['干货清单', '金字侧排', '金色双栏', '宋韵上下', '霓虹夜场'],
]

/** The text slots of a look. A slot for one character takes one; the others take twice the length of their example. */
export const textSlotsOf = (look: Look): (CoverTextSlot & { example: string })[] =>
  look.flatMap(layer => {
    if (layer.is !== 'text') return []
    const { slot: key, example } = layer
    const length = codePointLength(example)
    const max_length = length < 3 ? length * length : Math.max(12, length * 2)
    return [{ key, label: key, max_length, multiline: false, example }]
  })

/** The cover templates. */
export const covers: readonly StaticCoverTemplate[] = Object.entries(recipes).map(([id, { name, category, look }]) => {
  const text_slots = textSlotsOf(look)
  const image_slots = look.flatMap(layer =>
    layer.is === 'image' ? [{ key: layer.slot, label: layer.label, optional: false }] : [],
  )
  return {
    id,
    name,
    kind: 'static',
    source_mode: 'original-pixels',
    requires_foreground: false,
    definition_sha256: sha256(JSON.stringify([id, text_slots, image_slots])),
    text_slots,
    ...(image_slots.length > 0 && { image_slots }),
    // In portrait videos the face is above the middle.
    source_defaults: { crop_focus: { x: 0.5, y: 0.35 }, crop_zoom: 1 },
    featured: featured.includes(name),
    categories: [category],
  }
})

/** The numbered styles, in the order in which they are shown. */
export const numberedCovers: readonly LegacyCoverTemplate[] = LEGACY_COVER_STYLE_ORDER.map(id => {
  const { name, category } = numberedStyles[id]
  return { id, name: `风格${id} · ${name}`, featured: false, categories: [category] }
})

const looks = new Map<unknown, Look>([
  ...Object.entries(recipes).map(([id, { look }]) => [id, look] as const),
  ...LEGACY_COVER_STYLE_ORDER.map(id => [id, numberedStyles[id].look] as const),
])

/** The look for a recipe's id or a style's number; for unknown ones that of the first cover. */
export const lookOf = (id: unknown): Look => looks.get(id) ?? boldRecipes['purchased-cover-68-s03-v1'].look
