/*
 * Builds covers from two main letterings, a gold gradient and an ivory serif, joined by a seal
 * label and a small verse style. The presets are made once and shared by the recipes, which spread
 * them to change single keys, so an edit to a preset shows in several covers. Positions are on a
 * field of 900 by 1200; some shapes run past it deliberately in their numbers, such as lines from
 * -10 to 910, so that their ends fall outside the picture. Grounds and shades come before the text
 * in each look that has them.
 */
import {
  disc,
  ground,
  heavy,
  line,
  photo,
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
} from '../../studio/cover-layers.ts'
import type { Lettering } from '../../studio/painter.ts'

/**
 * A flat tone for rules, stars, rims and some letters. The gold headlines don't use it: their
 * gradient is written out in the preset below.
 */
const GOLD = '#f6cf72'
/**
 * Two frame and rule colours repeat this value with an alpha of their own, b3 (about 70 percent)
 * in 67-s03 and 99 (60 percent) in 67-s12. They don't follow a change made here.
 */
const IVORY = '#fffaee'
/**
 * Colours the seal label and also the subtitle band of 67-s05.
 */
const SEAL = '#b5241c'
/**
 * Black at alpha b3, 179 of 255 or about 70 percent, the common glow of the gold, ivory and verse
 * letterings.
 */
const DARK = '#000000b3'

/**
 * Used as it is for single large letters, and spread for variants. In 67-s11 it is slanted and
 * tilted by -10 to run along the two ruled lines, which rise 164 over a width of 920, about 10
 * degrees.
 */
const gold = heavy(['#fffbe0', '#ffd968', '#ee9f1f'], {
  outlines: [['#4d2504', 0.035]],
  drop: ['#2b1300', 0.04],
  glow: DARK,
})
/**
 * In 67-s12 three letters use this and the fourth is a gold serif with the same glow. Their boxes
 * step 200 to the right and 100 or 110 down, which makes the diagonal.
 */
const ivory = serif(IVORY, { glow: DARK })
/**
 * Returns a copy, so the shared preset stays horizontal for the looks that use it that way. More
 * keys can be spread on top, as 67-s08 does with spacing and anchor.
 */
const upright = (lettering: Lettering): Lettering => ({ ...lettering, upright: true })
/**
 * Mostly turned upright for narrow side notes, 80 or 90 wide; 67-s06 uses it unturned as a
 * subtitle.
 */
const seal = tag(IVORY, SEAL, 0.12, { face: 'serif' })
/**
 * Keys given after the spread win: 67-s15 replaces the spacing of 0.22 with 0.5, while 67-s03
 * keeps it and adds a band at alpha d9, about 85 percent.
 */
const verse = small(IVORY, { face: 'serif', spacing: 0.22, glow: DARK })

/** Covers with gold letters and with serif letters, each in five arrangements. */
export const classicRecipes = {
  'purchased-cover-67-s02-v1': {
    name: '金字侧排',
    category: '国风',
    look: [
      shade('left', 520, '#1c0d02', 0.9),
      shade('foot', 360, '#1c0d02'),
      text('headline', '十年老店', [36, 60, 250, 900], upright(gold)),
      text('side_note', '一碗面的坚持', [770, 70, 90, 600], upright(seal)),
      line('M60 1040H840', GOLD, 3),
      text('subtitle', '街坊从小吃到大的味道', [60, 1060, 780, 90], small(GOLD, { size: 62, spacing: 0.2 })),
    ],
  },
  'purchased-cover-67-s03-v1': {
    name: '宋韵侧排',
    category: '国风',
    look: [
      shade('left', 560, '#0b241e', 0.95),
      line(rect(26, 26, 848, 1148), '#fffaeeb3', 3),
      text('headline', '一盏春茶', [52, 70, 220, 860], upright(ivory)),
      text('side_note', '明前头采', [770, 70, 80, 480], upright(seal)),
      text('subtitle', '山野清香 慢慢喝', [70, 1030, 760, 100], { ...verse, band: { colour: '#0b241ed9' } }),
    ],
  },
  'purchased-cover-67-s05-v1': {
    name: '金字四角',
    category: '海报',
    look: [
      shade('top', 400, '#140a02', 0.7),
      shade('foot', 560, '#140a02', 0.85),
      line('M310 160H590M310 1040H590M160 320V880M740 320V880', GOLD, 4),
      shape(star(450, 160, 34) + star(450, 1040, 34), GOLD),
      text('headline_top_left', '开', [30, 30, 260, 270], gold),
      text('headline_top_right', '业', [610, 30, 260, 270], gold),
      text('headline_bottom_left', '大', [30, 900, 260, 270], gold),
      text('headline_bottom_right', '吉', [610, 900, 260, 270], gold),
      text(
        'subtitle',
        '进店就有见面礼',
        [190, 780, 520, 100],
        small(IVORY, { band: { colour: SEAL, round: 0.75, rim: GOLD } }),
      ),
    ],
  },
  'purchased-cover-67-s06-v1': {
    name: '宋韵四角',
    category: '国风',
    look: [
      ground(['#16352c', '#0c211b']),
      photo(disc(450, 590, 370)),
      line(disc(450, 590, 388), GOLD, 3),
      text('headline_top_left', '花', [24, 20, 230, 250], ivory),
      text('headline_top_right', '开', [646, 20, 230, 250], ivory),
      text('headline_bottom_left', '有', [24, 926, 230, 250], ivory),
      text('headline_bottom_right', '时', [646, 926, 230, 250], ivory),
      text('subtitle', '四季花礼', [270, 1030, 360, 90], seal),
    ],
  },
  'purchased-cover-67-s08-v1': {
    name: '金色双栏',
    category: '国风',
    look: [
      shade('foot', 420, '#2a0503', 0.9),
      shape(rect(28, 0, 196, 880, 0, 18) + rect(676, 0, 196, 880, 0, 18), ['#c1271b', '#7d100b']),
      line(rect(42, -20, 168, 886, 10) + rect(690, -20, 168, 886, 10), GOLD, 3),
      text('headline_1', '真材实料', [44, 50, 164, 780], { ...upright(gold), spacing: 0.2, anchor: 'middle' }),
      text('headline_2', '现烤现卖', [692, 50, 164, 780], { ...upright(gold), spacing: 0.2, anchor: 'middle' }),
      text('subtitle', '老师傅的三十年手艺', [60, 1010, 780, 130], { ...gold, size: 90 }),
    ],
  },
  'purchased-cover-67-s09-v1': {
    name: '宋韵上下',
    category: '国风',
    look: [
      shape(rect(0, 0, 900, 250) + rect(0, 920, 900, 280), '#f5ecd9'),
      line('M0 232H900M0 938H900', '#8c2a1c', 3),
      text('headline_1', '偷得浮生', [60, 22, 780, 196], serif('#26201a', { spacing: 0.12 })),
      text('headline_2', '半日清闲', [60, 975, 780, 196], serif('#9c2a1c', { spacing: 0.12 })),
      text('side_note', '山居小住', [770, 290, 90, 480], upright(seal)),
    ],
  },
  'purchased-cover-67-s11-v1': {
    name: '金字斜列',
    category: '探店',
    look: [
      shade('foot', 700, '#120800', 0.8),
      shape('M0 790L900 630V1040L0 1200Z', '#140b04d9'),
      line('M-10 792L910 628M-10 1202L910 1038', GOLD, 7),
      text('headline_1', '老师傅', [50, 745, 560, 190], { ...gold, slanted: true }, -10),
      text('headline_2', '修车不绕弯', [120, 900, 750, 180], { ...gold, slanted: true }, -10),
      text(
        'slanted_label',
        '明码标价',
        [40, 70, 460, 110],
        tag('#2b1300', GOLD, 0.1, { size: 68, align: 'left' }),
        -10,
      ),
    ],
  },
  'purchased-cover-67-s12-v1': {
    name: '宋韵斜列',
    category: '国风',
    look: [
      shade('foot', 760, '#161c30', 0.95),
      text('headline_a', '东', [30, 590, 230, 250], ivory),
      text('headline_b', '方', [230, 700, 230, 250], ivory),
      text('headline_c', '之', [430, 810, 230, 250], ivory),
      text('headline_d', '美', [630, 910, 250, 270], serif(GOLD, { glow: DARK })),
      line('M70 890L480 1116', '#fffaee99', 3),
      text('side_note', '新中式穿搭', [760, 60, 90, 560], upright(seal)),
    ],
  },
  'purchased-cover-67-s14-v1': {
    name: '金字居中',
    category: '口播',
    look: [
      shade('foot', 740, '#0d0802', 0.95),
      shade('top', 260, '#0d0802', 0.5),
      line(rect(28, 28, 844, 1144, 8), GOLD, 4),
      text('headline', '生意经', [70, 690, 760, 290], gold),
      line('M120 1005H410M490 1005H780', GOLD, 3),
      shape(star(450, 1005, 22), GOLD),
      text('subtitle', '开店十年才懂的事', [80, 1036, 740, 100], small(WHITE, { size: 66, spacing: 0.16 })),
    ],
  },
  'purchased-cover-67-s15-v1': {
    name: '宋韵居中',
    category: '国风',
    look: [
      shade('foot', 720, '#1a120b', 0.9),
      line('M70 810V740H140M830 940V1010H760', IVORY, 5),
      text('headline', '人间烟火', [90, 760, 720, 230], ivory),
      text('subtitle', '最抚凡人心', [120, 1040, 660, 90], { ...verse, size: 60, spacing: 0.5 }),
    ],
  },
} as const satisfies Record<string, Recipe>
