/*
 * Describes covers as lists of layers, laid out on a field 900 wide and 1200 high; the frame at
 * 14, 14 with size 872 by 1172, for example, leaves 14 on each side. Where a look has a ground or
 * a shade, it stands first, ahead of the text that it carries. The lettering presets are shared
 * objects, and a recipe changes one by spreading it and overriding keys after the spread. The
 * satisfies clause checks each recipe while keeping the exact ids and layer names in the type.
 */
import {
  disc,
  edged,
  ground,
  heavy,
  INK,
  line,
  photo,
  RED,
  type Recipe,
  rect,
  serif,
  shade,
  shape,
  small,
  star,
  tag,
  text,
  WHITE,
  YELLOW,
} from '../../studio/cover-layers.ts'

/**
 * The fading headline of 68-s06 ends in this colour written out with alpha 26, about 15 percent. A
 * new value here has to be repeated in that literal.
 */
const CYAN = '#3df2e0'
/**
 * Black with alpha a6, 166 of 255 or about 65 percent, used as the glow behind the serif lines of
 * 68-s05.
 */
const DARK = '#000000a6'

/**
 * The four corner words of 68-s01 spread this and add their alignment; two of them also replace
 * the fill with yellow.
 */
const poster = heavy('#fff3d6', { lines: 2 })
/**
 * Upright letters for the tall boxes of 68-s02, 200 by 400. The lower pair changes the fill and
 * anchors at the bottom, so a change here reaches all four words.
 */
const portrait = edged(WHITE, '#ff4d7e', { upright: true, drop: ['#7a1236', 0.05] })
/**
 * A function, because each word card of 68-s07 has its own pair of colours, with size, rounding
 * and rim in common. The 226 wide boxes overlap slightly on purpose of the layout: the first ends
 * at 256 and the second starts at 236.
 */
const card = (fill: string, colour: string) => heavy(fill, { size: 150, band: { colour, round: 0.22, rim: INK } })
/**
 * Shared by 68-s04 and 68-s07. Spreading is shallow, so the latter has to give its band in full,
 * with colour, round and rim. In 68-s04 the two labels end at 435 and start at 465, aligned right
 * and left so that they face each other across the middle at 450.
 */
const point = tag(INK, WHITE, 0.75, { size: 50 })

/** Covers with large plain letters, for talking videos. The first one is the default of new accounts. */
export const boldRecipes = {
  'purchased-cover-68-s03-v1': {
    name: '顶部大字',
    category: '口播',
    look: [
      shade('top', 380, '#000000', 0.55),
      text('headline', '今天刚出炉', [44, 40, 812, 230], edged(YELLOW, INK, { drop: [INK, 0.05] })),
      text('subtitle', '凌晨四点的面包房', [60, 980, 780, 130], tag(WHITE, RED, 0.2, { size: 76 }), -3),
    ],
  },
  'purchased-cover-68-s01-v2': {
    name: '四角海报',
    category: '海报',
    look: [
      ground('#e23a1e'),
      photo(rect(50, 250, 800, 700, 24)),
      line(rect(50, 250, 800, 700, 24), '#fff3d6', 8),
      text('headline_top_left', '周末', [44, 24, 370, 210], { ...poster, align: 'left' }),
      text('headline_top_right', '市集', [486, 24, 370, 210], { ...poster, fill: YELLOW, align: 'right' }),
      text('headline_bottom_left', '好物', [44, 968, 370, 210], { ...poster, fill: YELLOW, align: 'left' }),
      text('headline_bottom_right', '开逛', [486, 968, 370, 210], { ...poster, align: 'right' }),
      shape(star(450, 130, 36) + star(450, 1074, 36), '#fff3d6'),
    ],
  },
  'purchased-cover-68-s02-v2': {
    name: '四角人像',
    category: '生活',
    look: [
      line(rect(14, 14, 872, 1172), WHITE, 30),
      text('headline_top_left', '素颜', [50, 56, 200, 400], portrait),
      text('headline_top_right', '也能', [650, 56, 200, 400], portrait),
      text('headline_bottom_left', '白到', [50, 740, 200, 400], { ...portrait, fill: '#fff27a', anchor: 'bottom' }),
      text('headline_bottom_right', '发光', [650, 740, 200, 400], { ...portrait, fill: '#fff27a', anchor: 'bottom' }),
      shape(star(130, 580, 52) + star(190, 650, 26) + star(770, 610, 48), WHITE),
    ],
  },
  'purchased-cover-68-s04-v1': {
    name: '双标题卖点',
    category: '探店',
    look: [
      shade('foot', 700),
      text('headline_1', '人均三十', [50, 690, 800, 180], edged(WHITE, INK, { slanted: true }), -3),
      text(
        'headline_2',
        '吃到扶墙走',
        [40, 860, 820, 190],
        edged(YELLOW, INK, { slanted: true, drop: [RED, 0.06] }),
        -3,
      ),
      text('selling_point_a', '现点现炒', [50, 1078, 385, 84], { ...point, align: 'right' }),
      text('selling_point_b', '米饭管够', [465, 1078, 385, 84], { ...tag(WHITE, RED, 0.75), size: 50, align: 'left' }),
    ],
  },
  'purchased-cover-68-s05-v1': {
    name: '双标题宋韵',
    category: '生活',
    look: [
      shade('foot', 820, '#2a1608', 0.9),
      shape(rect(56, 770, 10, 340), '#f3c877'),
      text('headline_1', '把日子', [92, 750, 750, 190], serif(WHITE, { align: 'left', glow: DARK })),
      text('headline_2', '过成一首诗', [92, 940, 760, 190], serif('#f9d894', { align: 'left', glow: DARK })),
    ],
  },
  'purchased-cover-68-s06-v1': {
    name: '渐隐白青',
    category: '口播',
    look: [
      shade('foot', 760, '#03222b', 1),
      text('headline', '别再熬夜', [44, 750, 812, 250], heavy([WHITE, WHITE, CYAN, '#3df2e026'])),
      text('subtitle', '身体发出的五个信号', [70, 1020, 760, 100], small(CYAN, { size: 64, spacing: 0.14 })),
    ],
  },
  'purchased-cover-68-s07-v1': {
    name: '趣味词牌',
    category: '生活',
    look: [
      text('word_card_a', '快', [30, 770, 226, 226], card(INK, YELLOW), -9),
      text('word_card_b', '乐', [236, 800, 226, 226], card(WHITE, '#ff5a7a'), 6),
      text('word_card_c', '开', [440, 762, 226, 226], card(INK, '#5fe3c0'), -5),
      text('word_card_d', '学', [646, 796, 226, 226], card(WHITE, '#3f7bff'), 8),
      text('support_info', '新学期这样准备', [80, 1064, 740, 100], {
        ...point,
        size: 60,
        band: { colour: WHITE, round: 0.75, rim: INK },
      }),
      shape(star(110, 180, 70, 5, 0.5) + star(790, 300, 54, 5, 0.5), YELLOW),
      line(star(110, 180, 70, 5, 0.5) + star(790, 300, 54, 5, 0.5), INK, 7),
    ],
  },
  'purchased-cover-68-s08-v1': {
    name: '白青大字',
    category: '口播',
    look: [
      shade('top', 380, '#021a20', 0.7),
      shade('foot', 560, '#021a20', 0.8),
      text('headline_1', '在家跟练', [40, 30, 820, 240], edged(WHITE, '#04252c', { slanted: true })),
      text('headline_2', '练出好体态', [36, 900, 828, 240], edged(CYAN, '#04252c', { slanted: true })),
    ],
  },
  'purchased-cover-68-s09-v1': {
    name: '白青黑底',
    category: '口播',
    look: [
      ground('#0b0d0f'),
      photo(rect(0, 0, 900, 780)),
      shape(rect(0, 774, 900, 10), CYAN),
      text('headline_1', '新手开店', [50, 812, 660, 170], heavy(WHITE, { align: 'left' })),
      text('headline_2', '先算三笔账', [50, 982, 800, 180], heavy(CYAN, { align: 'left' })),
      shape(disc(790, 900, 56), CYAN),
      line('M762 900H816M794 876L818 900L794 924', '#0b0d0f', 10),
    ],
  },
} as const satisfies Record<string, Recipe>
