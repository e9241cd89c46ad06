/*
 * Describes cover pictures purely as data: each recipe pairs a name and a category with a look, a
 * list of layers on an area 900 wide and 1200 high. Layers stand back to front, so a shape has to
 * come before the text or photo that lies on it. The catalogue in covers.ts turns text layers into
 * input slots and takes the length limit from the example: the two characters of 限时 allow 4, the
 * six of 我的咖啡日记 allow 12. Editing an example or a slot key therefore also changes the template's
 * definition hash, while colours and positions don't enter it.
 */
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
  rays,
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
 * Shared by the magazine cover, for its headline, rule, label, subtitle and barcode panel, and by
 * the headline of the shop cover, so a new value recolours both. The barcode's INK bars and the
 * GREEN hill behind the shop headline both rely on this colour staying light.
 */
const CREAM = '#fff6e3'
/**
 * Used for the hill and the subtitle of the shop cover, and for the window line and both texts of
 * the arched one. On the second it stands on a pale green ground, on the first it lies beneath a
 * CREAM headline, so it has to stay dark enough for both.
 */
const GREEN = '#17493c'

/**
 * An SVG path kept in one constant because the comic cover uses it twice, first filled with white
 * and then stroked with INK; two separate copies could drift apart. The body spans x 40 to 860 and
 * y 40 to 290 with corners of 70, and the tail leaves the lower edge between x 290 and 190 with
 * its tip at 270, 370. The headline box, x 80 to 830 and y 66 to 266, fits inside the body, so
 * moving one means moving the other.
 */
const bubble = 'M110 40H790Q860 40 860 110V220Q860 290 790 290H290L270 370L190 290H110Q40 290 40 220V110Q40 40 110 40Z'
/**
 * One style object for the three rows of the checklist cover, which keeps their size and alignment
 * equal. The rows start at y 818, 936 and 1054, the same step of 118 that places the yellow
 * squares and the ticks beside them. A change of that step has to be made in the squares, the
 * ticks and the three text boxes together; the last row now ends at 1138, inside the height of
 * 1200.
 */
const item = tag(INK, WHITE, 0.2, { size: 56, align: 'left' })
/**
 * Takes the tube's colour and uses it for both the thin outline and the glow, while the letters
 * stay white, so the two can't get out of step. The night cover calls it once per headline, with
 * pink and with blue, and spreads the second result to add a slant. The result therefore has to
 * remain a plain object whose properties can be copied.
 */
const neon = (colour: string) => heavy(WHITE, { weight: 700, outlines: [[colour, 0.03]], glow: colour, spacing: 0.06 })

/** Covers that imitate something: a magazine, a snapshot, a news picture, a shop's sign. */
export const themedRecipes = {
  'purchased-cover-cp20261014-c001-v1': {
    name: '爆款促销',
    category: '海报',
    look: [
      ground('#ffc61f'),
      shape(rays(450, 580, 18), '#ffe066'),
      shape(disc(450, 590, 372), RED),
      photo(disc(450, 590, 354)),
      text(
        'headline',
        '全场五折',
        [50, 36, 800, 240],
        heavy(RED, {
          outlines: [
            [WHITE, 0.07],
            ['#7c0f08', 0.1],
          ],
          slanted: true,
        }),
        -4,
      ),
      shape(star(745, 850, 145, 14, 0.8), RED),
      text('slanted_label', '限时', [650, 780, 190, 140], heavy(YELLOW, { lines: 2 }), 12),
      text('subtitle', '换季清仓 只此三天', [50, 1020, 800, 130], tag(WHITE, INK, 0.75, { size: 76 })),
    ],
  },
  'purchased-cover-cp20261014-c002-v1': {
    name: '杂志封面',
    category: '海报',
    look: [
      shade('top', 380, '#3a0d14', 0.7),
      shade('foot', 620, '#3a0d14', 0.85),
      text('headline', '秋日衣橱', [40, 24, 820, 240], serif(CREAM)),
      line('M50 36H850', CREAM, 3),
      text('support_1', '本季必备', [50, 830, 500, 80], tag('#3a0d14', CREAM, 0, { size: 44, align: 'left' })),
      text('subtitle', '一件外套的七种穿法', [50, 920, 540, 240], serif(CREAM, { size: 100, lines: 2, align: 'left' })),
      shape(rect(680, 1050, 170, 104), CREAM),
      shape(
        many(14, at => rect(694 + at * 10.4, 1062, 3 + ((at * 7) % 5), 80)),
        INK,
      ),
    ],
  },
  'purchased-cover-cp20261014-c004-v1': {
    name: '手账相片',
    category: '生活',
    look: [
      ground('#f6e7cf'),
      line(
        many(20, at => `M${at * 60} 0V1200M0 ${at * 60}H900`),
        '#e3cca6',
        2,
      ),
      shape(rect(104, 92, 710, 850, 8), '#5b3d1a33', -4),
      shape(rect(92, 76, 710, 850, 8), WHITE, -4),
      photo(rect(120, 108, 650, 680), -4),
      shape(rect(330, 44, 230, 70), '#f28f7ed9', 3),
      text('subtitle', '周六 晴 适合发呆', [160, 805, 620, 90], small('#7a5a3a', { face: 'serif', size: 50 }), -4),
      shape(rect(70, 1080, 760, 64, 30), '#ffd257', -1),
      text('headline', '我的咖啡日记', [60, 970, 780, 180], heavy('#4a2c14')),
      shape(star(820, 250, 56, 5, 0.5) + star(66, 860, 40, 5, 0.5), '#f2704f'),
    ],
  },
  'purchased-cover-cp20261014-c006-v1': {
    name: '品牌门店',
    category: '探店',
    look: [
      shape('M0 830Q450 730 900 830V1200H0Z', GREEN),
      line('M-10 832Q450 728 910 832', '#e9c77b', 8),
      shape(rect(40, 0, 210, 230, 0, 36), WHITE),
      { is: 'image', slot: 'logo', label: '品牌标志', box: [60, 34, 170, 170] },
      text('headline', '新店开业', [70, 840, 760, 210], heavy(CREAM, { spacing: 0.05 })),
      text('subtitle', '首周到店 第二件半价', [70, 1066, 760, 90], tag(GREEN, '#e9c77b', 0.75)),
    ],
  },
  'purchased-cover-cp20261014-c009-v1': {
    name: '干货清单',
    category: '口播',
    look: [
      shape(rect(0, 0, 900, 250), '#1747d6'),
      shade('foot', 600, '#081a52', 0.7),
      text('headline', '装修避坑清单', [40, 30, 820, 190], heavy(WHITE)),
      shape(rect(0, 244, 900, 14), YELLOW),
      shape(
        many(3, at => rect(50, 818 + at * 118, 84, 84, 14)),
        YELLOW,
      ),
      line(
        many(3, at => `M70 ${860 + at * 118}l16 18l30 -36`),
        INK,
        11,
      ),
      text('list_item_a', '水电先定位', [150, 818, 700, 84], item),
      text('list_item_b', '防水要做两遍', [150, 936, 700, 84], item),
      text('list_item_c', '合同写清每一项', [150, 1054, 700, 84], item),
    ],
  },
  'purchased-cover-cp20261014-c010-v1': {
    name: '漫画问答',
    category: '口播',
    look: [
      shape(
        many(96, at => disc((at % 16) * 60, 900 + Math.floor(at / 16) * 60, 8 + Math.floor(at / 16) * 6)),
        '#ffd21f',
      ),
      line(rect(8, 8, 884, 1184), INK, 18),
      shape(bubble, WHITE),
      line(bubble, INK, 11),
      text('headline', '牙疼怎么办？', [80, 66, 750, 200], heavy(INK)),
      text(
        'subtitle',
        '一分钟讲清',
        [60, 930, 780, 200],
        heavy(RED, {
          outlines: [
            [WHITE, 0.06],
            [INK, 0.11],
          ],
          slanted: true,
        }),
        -5,
      ),
    ],
  },
  'purchased-cover-cp20261014-c011-v1': {
    name: '同城快讯',
    category: '探店',
    look: [
      shape(rect(0, 860, 900, 200), ['#1b54c9', '#0b2a78']),
      shape(rect(0, 1060, 900, 90), WHITE),
      shape('M0 770H400L440 860H0Z', RED),
      shape(disc(50, 815, 14), WHITE),
      text('slanted_label', '最新消息', [84, 776, 300, 80], heavy(WHITE, { size: 66, align: 'left' })),
      text('headline', '老街夜市回来了', [36, 876, 828, 168], heavy(WHITE)),
      text('subtitle', '本周五晚六点 百家摊位开张', [36, 1066, 828, 78], small('#0b2a78')),
      line('M40 130V40H130M770 40H860V130', WHITE, 8),
    ],
  },
  'purchased-cover-cp20261014-c012-v1': {
    name: '霓虹夜场',
    category: '探店',
    look: [
      ground('#5a14c826'),
      shade('top', 420, '#10032b', 0.95),
      shade('foot', 620, '#10032b', 1),
      line(rect(36, 36, 828, 1128, 60), '#ff3dbb4d', 30),
      line(rect(36, 36, 828, 1128, 60), '#ffb3e6', 7),
      text('headline_1', '深夜食堂', [90, 70, 720, 200], neon('#ff2bb1')),
      text('headline_2', '越夜越好吃', [80, 920, 740, 190], { ...neon('#12c8ff'), slanted: true }, -4),
    ],
  },
  'purchased-cover-cp20261014-c015-v1': {
    name: '清新拱窗',
    category: '生活',
    look: [
      ground(['#e4f0d9', '#c8e0c0']),
      photo(arch(110, 70, 680, 790)),
      line(arch(88, 48, 724, 834), GREEN, 4),
      shape(star(90, 130, 46) + star(150, 70, 22) + star(826, 800, 52), '#f0a23c'),
      text('headline', '把春天带回家', [60, 910, 780, 160], serif(GREEN)),
      text('subtitle', '每周一束 鲜花到家', [80, 1078, 740, 76], small(GREEN, { size: 46, spacing: 0.25 })),
    ],
  },
  'purchased-cover-cp20261014-c017-v1': {
    name: '电影字幕',
    category: '生活',
    look: [
      shade('foot', 700, '#1d1000', 0.7),
      shape(rect(0, 0, 900, 120) + rect(0, 1030, 900, 170), '#0a0908'),
      shape(
        many(10, at => rect(22 + at * 90, 42, 46, 36, 8)),
        '#e9dfc9',
      ),
      text('headline', '小店的一天', [60, 790, 780, 210], serif('#ffd966', { spacing: 0.08, glow: '#000000b3' })),
      text('subtitle', '认真生活的人，都在发光', [60, 1070, 780, 86], small(WHITE, { weight: 400 })),
    ],
  },
  'purchased-cover-cp20261014-c018-v1': {
    name: '喜庆节日',
    category: '海报',
    look: [
      ground(['#d5261b', '#99100c']),
      line(
        many(30, at => disc((at % 10) * 100 + (Math.floor(at / 10) % 2) * 50, 1130 + Math.floor(at / 10) * 40, 50)),
        '#f6cf7240',
        3,
      ),
      photo(disc(450, 450, 360)),
      line(disc(450, 450, 362), '#f6cf72', 14),
      line('M90 0V230M810 0V230', '#f6cf72', 5),
      shape(rect(30, 70, 120, 100, 48) + rect(750, 70, 120, 100, 48), ['#ffe9a8', '#f0ac33']),
      line('M82 72Q52 120 82 168M98 72Q128 120 98 168M802 72Q772 120 802 168M818 72Q848 120 818 168', '#c1271b', 3),
      text('headline', '新春有礼', [60, 820, 780, 230], serif(['#fffbe0', '#ffd968'], { drop: ['#5c0805', 0.04] })),
      text('subtitle', '年货礼盒 现已开订', [80, 1060, 740, 90], tag('#99100c', '#f6cf72', 0.75)),
    ],
  },
} as const satisfies Record<string, Recipe>

/** The cover whose person can be customised. Its preview isn't shipped with the program: the cloud serves it. */
export const PERSON_RECIPE_ID = 'durazu-cover-kc20261014-001-local-v1'
/**
 * Kept apart from the themed record because covers.ts files it under its own exported id. It has
 * no ground or photo layer, only a shade at the foot and three texts. The two headline boxes touch
 * at y 950 (770 + 180), so making the first taller means moving the second. Its name also appears
 * in the featured list of covers.ts, which compares names: renaming it in one place alone takes it
 * off that list.
 */
export const personRecipe: Recipe = {
  name: '主理人专访',
  category: '口播',
  look: [
    shade('foot', 720, '#1c0f05', 0.85),
    text('slanted_label', '主理人说', [50, 56, 500, 96], tag(WHITE, '#f2611d', 0.15, { size: 60, align: 'left' })),
    text('headline_1', '辞职开店', [50, 770, 800, 180], edged(WHITE, '#2a1405', { align: 'left' })),
    text('headline_2', '我不后悔', [50, 950, 800, 210], edged(['#ffe9a0', '#ff9d2e'], '#2a1405', { align: 'left' })),
  ],
}
