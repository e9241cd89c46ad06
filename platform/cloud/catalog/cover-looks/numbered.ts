/*
 * Holds one cover recipe for each legacy style number; the Record type makes the compiler report a
 * number that has none. Each recipe lists its layers on a field of 900 by 1200 and has one
 * headline and one subtitle, built by the two helpers so that line limits are set in one place.
 * The keys are whole numbers, so JavaScript enumerates them in rising order, 3, 4, 5, 8 and so on,
 * whatever the order in which they are written here. Outlines are SVG path strings, which is why
 * shapes can be joined with a plus sign.
 */
import type { LegacyCoverStyle } from '#common/creation/cover-pictures.ts'
import {
  arch,
  disc,
  edged,
  ground,
  heavy,
  INK,
  line,
  many,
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
import type { Box, Lettering } from '../../studio/painter.ts'

/** Numbered styles get a title of any length, which is split into headline and subtitle. */
const headline = (example: string, box: Box, lettering: Lettering, tilt = 0) =>
  text('headline', example, box, { lines: 2, ...lettering }, tilt)
/**
 * Allows three lines where the headline allows two. The limit stands before the spread, so a
 * lettering that brings its own lines value overrides it. Tilt is 0 unless given: style 8 passes
 * -6.3 to both helpers to follow its green stripe, which rises 100 over a width of 900, about 6.3
 * degrees. A new tilt there has to go with a new slope in the path.
 */
const subtitle = (example: string, box: Box, lettering: Lettering, tilt = 0) =>
  text('subtitle', example, box, { lines: 3, ...lettering }, tilt)

/**
 * Offsets from the paw's centre, mirrored left and right. Since y grows downwards, negative values
 * lie above the centre, and the inner pair at -58 sits higher than the outer pair at -30.
 */
const toes = [
  [-46, -30],
  [-17, -58],
  [17, -58],
  [46, -30],
] as const
/**
 * Joins a pad and four toes into one path, so a single fill and tilt apply to the whole paw. For
 * paw(86, 800) the pad is centred at 86, 806 with radius 36, and the toes of radius 16 lie at 40,
 * 770, then 69, 742, then 103, 742 and 132, 770. The empty separator in join matters: turning the
 * array into text without it would put commas between the outlines.
 */
const paw = (x: number, y: number) => disc(x, y + 6, 36) + toes.map(([dx, dy]) => disc(x + dx, y + dy, 16)).join('')
/**
 * Style 3 uses this path twice, first filled with white at alpha 59, about 35 percent, then as a
 * white line, so fill and rim can't drift apart. The discs keep to the sides, up to x 196 on the
 * left and from 722 on the right, which leaves the middle of the photo free. They span y 364 to
 * 702, between the headline box ending at 270 and the subtitle starting at 1000.
 */
const bubbles = disc(100, 420, 56) + disc(170, 540, 26) + disc(800, 520, 66) + disc(750, 390, 28) + disc(830, 680, 22)

/** The older, numbered styles, each named after the trade that it was made for. */
export const numberedStyles: Readonly<Record<LegacyCoverStyle, Recipe>> = {
  17: {
    name: '汽车服务',
    category: '探店',
    look: [
      shade('top', 400, '#0a0d12', 0.9),
      shape(rect(0, 1000, 900, 200), '#14171c'),
      shape(rect(0, 960, 900, 44), '#ffc400'),
      shape(
        many(11, at => `M${at * 90 - 20} 1004l44 -44h45l-44 44Z`),
        '#14171c',
      ),
      headline('保养别花冤枉钱', [36, 40, 828, 240], edged('#ffc400', '#14171c', { slanted: true })),
      subtitle('这三项自己就能查', [50, 1034, 800, 136], heavy(WHITE, { size: 92, slanted: true })),
    ],
  },
  22: {
    name: '宠物服务',
    category: '生活',
    look: [
      ground('#ffd766'),
      shape(disc(210, 200, 110) + disc(690, 200, 110) + disc(450, 490, 384), WHITE),
      shape(disc(210, 200, 66) + disc(690, 200, 66), '#ffab91'),
      shape(disc(450, 490, 384), WHITE),
      photo(disc(450, 490, 364)),
      shape(paw(86, 800), '#e8892b', -20),
      shape(paw(820, 780), '#e8892b', 20),
      headline('毛孩子洗香香', [50, 850, 800, 200], edged(WHITE, '#7a3d12', { outlines: [['#7a3d12', 0.12]] }), -2),
      subtitle('第一次到店也不怕', [80, 1064, 740, 96], tag(WHITE, '#ef6a3a', 0.75)),
    ],
  },
  10: {
    name: '美业',
    category: '生活',
    look: [
      shade('foot', 660, '#ffe3e6', 1),
      line(rect(30, 30, 840, 1140, 40), WHITE, 5),
      shape(star(130, 260, 56) + star(190, 170, 26) + star(780, 660, 48), WHITE),
      headline('养出透亮肌', [70, 820, 760, 220], serif(['#e0527c', '#a3204c'], { outlines: [[WHITE, 0.04]] })),
      subtitle('换季护肤三步就够', [90, 1046, 720, 90], tag(WHITE, '#c9406b', 0.75, { size: 50 })),
    ],
  },
  21: {
    name: '本地旅行',
    category: '探店',
    look: [
      line(rect(12, 12, 876, 1176), WHITE, 26),
      shape('M0 1010Q225 950 450 1010T900 1000V1200H0Z', WHITE),
      headline(
        '周末去哪玩',
        [56, 56, 788, 230],
        heavy(WHITE, { outlines: [['#1173e0', 0.1]], drop: [YELLOW, 0.06] }),
        -4,
      ),
      shape(`${disc(110, 1080, 40)}M76 1100H144L110 1156Z`, '#ff5a3c'),
      shape(disc(110, 1080, 16), WHITE),
      subtitle('本地人私藏的老街', [176, 1044, 670, 120], heavy('#1173e0', { size: 82, align: 'left' })),
    ],
  },
  11: {
    name: '民宿',
    category: '生活',
    look: [
      ground('#f3e9d8'),
      photo('M60 260L450 50L840 260V870H60Z'),
      line('M30 262L450 34L870 262', '#8a5a32', 14),
      headline('住进慢时光', [60, 896, 780, 180], serif('#5a3a1e', { spacing: 0.06 })),
      subtitle('推开窗就是山和云', [80, 1082, 740, 80], small('#8a5a32', { face: 'serif', size: 48, spacing: 0.3 })),
    ],
  },
  3: {
    name: '家政',
    category: '生活',
    look: [
      shade('top', 380, '#0f9fd8', 0.95),
      shape(bubbles, '#ffffff59'),
      line(bubbles, WHITE, 4),
      headline('全屋焕新', [50, 30, 800, 240], edged(WHITE, '#0869b0', { drop: ['#054a80', 0.04] })),
      subtitle('深度保洁三小时搞定', [50, 1000, 800, 130], tag('#07528c', YELLOW, 0.75, { size: 72 })),
    ],
  },
  8: {
    name: '健身',
    category: '口播',
    look: [
      shade('foot', 700, '#050805', 0.9),
      shape('M0 830L900 730V970L0 1070Z', '#c8ff1e'),
      shape('M0 90L300 56V84L0 118ZM0 144L190 122V138L0 160Z', '#c8ff1e'),
      headline('30天瘦一圈', [40, 796, 820, 208], heavy('#0b0f08', { slanted: true }), -6.3),
      subtitle(
        '新手也能跟得上',
        [240, 1040, 620, 110],
        heavy(WHITE, { size: 80, slanted: true, align: 'right' }),
        -6.3,
      ),
    ],
  },
  12: {
    name: '茶馆',
    category: '国风',
    look: [
      shape(rect(660, 0, 200, 900), '#f6efdc'),
      line(rect(674, -10, 172, 896), '#2f5443', 3),
      shape(rect(644, 896, 232, 22, 11), '#5a3a1e'),
      headline('且来喝杯茶', [684, 36, 152, 824], serif('#20392d', { upright: true, anchor: 'middle' })),
      subtitle(
        '一席一盏 半日闲',
        [50, 1030, 800, 110],
        tag('#f6efdc', '#20392d', 0, { face: 'serif', size: 60, align: 'left' }),
      ),
    ],
  },
  14: {
    name: '餐饮',
    category: '探店',
    look: [
      shade('foot', 640, '#5c0a02', 0.9),
      headline(
        '香到舔盘',
        [50, 760, 800, 260],
        heavy(['#fff6a8', '#ffc61f'], {
          outlines: [
            [RED, 0.07],
            [WHITE, 0.11],
          ],
          glow: INK,
        }),
        -4,
      ),
      subtitle('招牌菜每天限量五十份', [50, 1050, 800, 104], tag(RED, WHITE, 0.15, { size: 64 })),
    ],
  },
  4: {
    name: '书店',
    category: '生活',
    look: [
      shape(rect(0, 800, 900, 330), '#fbf5e6'),
      line('M0 820H900M0 1110H900', '#233d5c', 3),
      shape('M750 0H840V230L795 190L750 230Z', '#b5361f'),
      headline('今年必读好书', [50, 840, 800, 170], serif('#233d5c')),
      subtitle('店长私藏的十本', [80, 1012, 740, 80], small('#b5361f', { face: 'serif', spacing: 0.3 })),
    ],
  },
  9: {
    name: '美发',
    category: '海报',
    look: [
      ground(['#7a3cf0', '#ff5fa8']),
      shape(rect(96, 256, 740, 760, 40), '#ffe75e', 4),
      photo(rect(76, 236, 740, 760, 40), -3),
      headline('换个发型', [60, 30, 780, 240], edged(WHITE, '#2c0f66', { drop: ['#2c0f66', 0.05] }), -3),
      subtitle('显脸小的秘密', [60, 1000, 780, 150], tag('#ffe75e', '#2c0f66', 0.2, { size: 92 }), -3),
    ],
  },
  5: {
    name: '家装',
    category: '海报',
    look: [
      ground('#173a63'),
      line(
        many(24, at => `M${at * 50} 0V1200M0 ${at * 50}H900`),
        '#ffffff1f',
        2,
      ),
      photo(rect(50, 280, 800, 720)),
      line(`${rect(50, 280, 800, 720)}M50 1040H850M50 1026v28M850 1026v28`, WHITE, 5),
      headline('小家显大一倍', [50, 44, 800, 210], heavy(WHITE)),
      subtitle('旧房改造全过程', [50, 1070, 800, 100], tag(INK, '#ffb02e', 0, { size: 62 })),
    ],
  },
  18: {
    name: '服装',
    category: '海报',
    look: [
      ground('#1b1a19'),
      photo(arch(250, 50, 610, 980)),
      line(arch(232, 32, 610, 980), '#e8c9a0', 3),
      headline('早秋上新', [30, 50, 190, 960], serif('#f6e6cf', { upright: true, spacing: 0.12 })),
      subtitle('通勤这样穿 显高又显瘦', [44, 1066, 816, 96], small('#e8c9a0', { size: 62, spacing: 0.14 })),
    ],
  },
}
