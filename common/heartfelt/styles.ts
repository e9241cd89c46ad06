/**
 * A table of subtitle looks as plain data, and the calculation of where subtitles sit in the
 * frame. Eighteen styles share one list: ten spell out their values, and eight spread the base
 * `gold` and override parts of it. The exported object hands out that same list, and
 * heartfeltAnchorY searches it by id, so a style's entry also decides its place for "top". This
 * type checks only the leading "#". Values of eight digits, such as '#FFF6E8EB', carry a fourth
 * pair, which in CSS notation is the opacity: EB is 235 of 255, about 92 %.
 */
type Colour = `#${string}`
type HeartfeltFont = 'serif' | 'sans' | 'brush'

/** A different look for some of the lines. */
export type LineRule = {
  /**
   * Rules pick lines by their place and not by their text. Each of these values is used by at
   * least one style below.
   */
  selector: 'first' | 'first-two' | 'penultimate' | 'every-third' | 'upper-third' | 'lower-second'
  color?: Colour
  stroke?: number
  stroke_color?: Colour
  outer_stroke?: number
  outer_color?: Colour
  shadow_x?: number
  shadow_y?: number
  shadow_color?: Colour
  shadow_stroke?: number
  background?: Colour
}

/** A subtitle style. Sizes are in pixels of a frame of 1080 × 1920. */
export type HeartfeltStyle = {
  id: string
  name: string
  /**
   * Comes in through `gold` only. The ten styles that don't spread it leave this undefined, so
   * code that reads it must handle both.
   */
  renderer?: 'reference-v2'
  font: HeartfeltFont
  weight: number
  /**
   * Together with `line_height` this gives the height of a line: 'cinema' has 72 × 1.5 = 108
   * pixels.
   */
  size: number
  /** As a multiple of the size. */
  line_height: number
  align: 'left' | 'center'
  color: Colour
  /**
   * Absent from the styles built on `gold`, so it can't be relied on.
   */
  accent?: Colour
  /** The background colour behind the lines. */
  panel?: Colour | null
  stroke: number
  stroke_color?: Colour
  fill_stroke?: number
  /** The lines are split into an upper and a lower group. */
  layout?: 'split'
  /**
   * In pixels, unlike `top_anchor`, which is a fraction. Both styles with the layout "split" set
   * it, to 560 and 860.
   */
  group_gap?: number
  /** The vertical centre for the position "top", as a fraction of the frame's height. */
  top_anchor?: number
  line_rules?: readonly LineRule[]
  /**
   * Its members are all required, whereas a line rule may set just some of its own.
   */
  closing_emphasis?: { color: Colour; stroke: number; stroke_color: Colour }
  /**
   * The `lower_` members are optional even for a split layout: 'gold-brush-split' sets all four,
   * 'story-bands' none.
   */
  lower_font?: HeartfeltFont
  lower_size?: number
  lower_color?: Colour
  lower_fill_stroke?: number
}

/**
 * `id`, `name`, `size` and `line_height` are missing here, and each style that spreads this must
 * add them. With `satisfies` the members present stay known as present; annotated as a Partial
 * they would count as possibly undefined, and the entries below would no longer fit
 * HeartfeltStyle.
 */
const gold = {
  renderer: 'reference-v2',
  font: 'sans',
  weight: 900,
  align: 'center',
  color: '#FFE12B',
  stroke: 6,
  stroke_color: '#080808',
} as const satisfies Partial<HeartfeltStyle>

/**
 * `...gold` must come first in an entry, because later members win: 'brush-gold' ends with the
 * weight 400, not 900. Ids must be unique, as a lookup by id takes the first match.
 */
const styles: readonly HeartfeltStyle[] = [
  {
    id: 'cinema',
    name: '留白电影',
    font: 'serif',
    weight: 600,
    size: 72,
    line_height: 1.5,
    align: 'left',
    color: '#FFFFFF',
    accent: '#FFFFFF',
    panel: null,
    stroke: 1,
  },
  {
    id: 'poster',
    name: '重点海报',
    font: 'sans',
    weight: 900,
    size: 86,
    line_height: 1.3,
    align: 'center',
    color: '#FFFFFF',
    accent: '#FFDA55',
    panel: null,
    stroke: 3,
  },
  {
    id: 'note',
    name: '温柔便签',
    font: 'serif',
    weight: 600,
    size: 66,
    line_height: 1.55,
    align: 'left',
    color: '#392F28',
    accent: '#976332',
    panel: '#FFF6E8EB',
    stroke: 0,
  },
  {
    id: 'soft-panel',
    name: '柔黑底衬',
    font: 'sans',
    weight: 600,
    size: 68,
    line_height: 1.5,
    align: 'center',
    color: '#FFFFFF',
    accent: '#FFFFFF',
    panel: '#151515B8',
    stroke: 0,
  },
  {
    id: 'editorial',
    name: '杂志左栏',
    font: 'serif',
    weight: 700,
    size: 70,
    line_height: 1.6,
    align: 'left',
    color: '#F9F2E4',
    accent: '#F3C785',
    panel: null,
    stroke: 1,
  },
  {
    id: 'chapters',
    name: '分组短章',
    font: 'sans',
    weight: 700,
    size: 70,
    line_height: 1.8,
    align: 'left',
    color: '#FFFFFF',
    accent: '#F3C785',
    panel: null,
    stroke: 2,
  },
  {
    id: 'large',
    name: '大字留白',
    font: 'sans',
    weight: 800,
    size: 96,
    line_height: 1.35,
    align: 'left',
    color: '#FFFFFF',
    accent: '#FFFFFF',
    panel: null,
    stroke: 2,
  },
  {
    id: 'progression',
    name: '双屏递进',
    font: 'sans',
    weight: 800,
    size: 78,
    line_height: 1.45,
    align: 'center',
    color: '#FFFFFF',
    accent: '#F5D298',
    panel: null,
    stroke: 2,
  },
  {
    id: 'closing',
    name: '收尾金句',
    font: 'serif',
    weight: 700,
    size: 78,
    line_height: 1.5,
    align: 'center',
    color: '#FFFFFF',
    accent: '#F5D298',
    panel: null,
    stroke: 1,
  },
  {
    id: 'low-key',
    name: '低位通用',
    font: 'sans',
    weight: 700,
    size: 64,
    line_height: 1.5,
    align: 'center',
    color: '#FFFFFF',
    accent: '#FFFFFF',
    panel: '#11111185',
    stroke: 1,
  },
  { ...gold, id: 'gold-outline', name: '醒目黄字', size: 78, line_height: 1.24 },
  {
    ...gold,
    id: 'red-outline',
    name: '红边重点',
    size: 76,
    line_height: 1.25,
    line_rules: [
      {
        selector: 'penultimate',
        color: '#FFFFFF',
        stroke: 8,
        stroke_color: '#E60012',
        outer_stroke: 11,
        outer_color: '#151515',
      },
    ],
  },
  {
    ...gold,
    id: 'red-blue-outline',
    name: '红蓝撞色',
    size: 74,
    line_height: 1.25,
    stroke: 5,
    line_rules: [
      {
        selector: 'every-third',
        color: '#FFFFFF',
        stroke: 7,
        stroke_color: '#EC1735',
        shadow_x: 0,
        shadow_y: 5,
        shadow_color: '#2254C8',
        shadow_stroke: 10,
      },
    ],
  },
  {
    ...gold,
    id: 'brush-gold',
    name: '江湖黄字',
    font: 'brush',
    weight: 400,
    size: 76,
    line_height: 1.18,
    color: '#FFE133',
    fill_stroke: 2,
  },
  {
    ...gold,
    id: 'story-bands',
    name: '红条双区',
    size: 74,
    line_height: 1.24,
    color: '#FFFFFF',
    stroke: 3,
    stroke_color: '#111111',
    layout: 'split',
    top_anchor: 0.46,
    group_gap: 560,
    line_rules: [
      { selector: 'first', background: '#EE0909', color: '#FFFFFF' },
      { selector: 'upper-third', color: '#FFE329' },
      { selector: 'lower-second', background: '#050505', color: '#FFE329', stroke: 1 },
    ],
  },
  {
    ...gold,
    id: 'serif-yellow-white',
    name: '黄白宋韵',
    font: 'serif',
    size: 70,
    line_height: 1.24,
    color: '#FFFFFF',
    panel: '#17171775',
    stroke: 1,
    stroke_color: '#333333',
    line_rules: [{ selector: 'first-two', color: '#FFE12B' }],
  },
  {
    ...gold,
    id: 'clean-gold',
    name: '清爽黄字',
    weight: 500,
    size: 68,
    line_height: 1.4,
    stroke: 1,
    stroke_color: '#111111',
    closing_emphasis: { color: '#E3151A', stroke: 3, stroke_color: '#FFFFFF' },
  },
  {
    ...gold,
    id: 'gold-brush-split',
    name: '上黄下书',
    size: 78,
    line_height: 1.24,
    layout: 'split',
    top_anchor: 0.46,
    group_gap: 860,
    lower_font: 'brush',
    lower_size: 82,
    lower_color: '#FFFFFF',
    lower_fill_stroke: 2,
  },
]

/** All subtitle styles. The screens offer them, and the local cloud renders them. */
export const HEARTFELT_STYLES = {
  version: 2,
  categories: ['励志共情', '生意感悟', '做人做事', '客户感恩', '幽默自嘲'],
  styles,
} as const

/**
 * Widened to plain strings, so that `includes` accepts any text; on the literal tuple it would
 * take only the listed names.
 */
export const HEARTFELT_CATEGORIES: readonly string[] = HEARTFELT_STYLES.categories

/**
 * heartfeltAnchorY tests for the other three and treats whatever remains as "top", so a new
 * position needs a branch of its own there.
 */
export type HeartfeltPosition = 'top' | 'middle' | 'bottom' | 'custom'

/**
 * The vertical centre of the subtitles as a fraction of the frame's height. Undefined for "custom", whose position is
 * stored in the draft.
 */
export function heartfeltAnchorY(styleId: string, position: HeartfeltPosition): number | undefined {
  if (position === 'custom') return undefined
  // The style has no say in this position or in "bottom", so an unknown id makes no difference to
  // them.
  if (position === 'middle') return 0.5
  if (position === 'bottom') return 0.73
  // 'story-bands' gives 0.46, about 883 of 1920 pixels. 'cinema' has no anchor and an unknown id
  // finds no style, so both get 0.29, about 557 pixels. With `??`, an anchor of 0 would be kept.
  return styles.find(({ id }) => id === styleId)?.top_anchor ?? 0.29
}
