import type { PosterTextStyle } from '#common/posters/orders.ts'

/** A subject for posters: its pictures (common/assets/posters), and the lettering on their calm part. */
export type PosterSubject = {
  name: string
  /** Words in a brief that select the subject. */
  words: RegExp
  /** Words in a brief that select the second of the subject's two pictures. */
  second?: RegExp
  headline: Pick<PosterTextStyle, 'font' | 'weight' | 'color'>
  body: Pick<PosterTextStyle, 'font' | 'weight' | 'color' | 'background' | 'radius'>
  /** The background and letters of an offer. */
  plate: { background: string; color: string }
  /** Default texts, one for each picture of a set. */
  lines: readonly (readonly [headline: string, body: string])[]
}

export const posterSubjects: readonly PosterSubject[] = [
  {
    name: 'fruit',
    words: /橙|橘|柑|柚|水果|鲜果|果汁|鲜榨|苹果|柠檬|草莓|西瓜|葡萄|生鲜|果园/,
    headline: { font: 'rounded', weight: 400, color: '#8a2c0a' },
    body: { font: 'sans', weight: 700, color: '#6d2a10' },
    plate: { background: '#8a2c0a', color: '#fffaf0' },
    lines: [
      ['鲜果上市', '当季现摘，甜在心里'],
      ['一口爆汁', '新鲜到店，每天现挑'],
      ['今日现榨', '只用整颗鲜果'],
    ],
  },
  {
    name: 'bakery',
    words: /面包|蛋糕|烘焙|吐司|甜品|可颂|糕点|饼干|生日|欧包/,
    second: /面包|吐司|可颂|欧包/,
    headline: { font: 'brush', weight: 400, color: '#12483a' },
    body: { font: 'sans', weight: 700, color: '#1d5344' },
    plate: { background: '#12483a', color: '#fffaf0' },
    lines: [
      ['刚刚出炉', '每天清晨现烤，趁热来'],
      ['甜一下', '今天也要对自己好一点'],
      ['手作的香', '好面粉，慢发酵'],
    ],
  },
  {
    name: 'care',
    words: /护肤|美容|精华|面膜|面霜|化妆|彩妆|口红|美甲|护理|洗发|香水|按摩|养生|皮肤/,
    headline: { font: 'serif', weight: 900, color: '#7c1f33' },
    body: { font: 'serif', weight: 700, color: '#742438' },
    plate: { background: '#7c1f33', color: '#fffaf0' },
    lines: [
      ['焕亮如初', '把时间留给自己'],
      ['温柔呵护', '每一次都用心对待'],
      ['由内而外', '看得见的好状态'],
    ],
  },
  {
    name: 'drinks',
    words: /奶茶|咖啡|拿铁|饮品|饮料|茶|冷饮|果茶|杯/,
    headline: { font: 'display', weight: 400, color: '#5a2c14' },
    body: { font: 'sans', weight: 700, color: '#63341a' },
    plate: { background: '#5a2c14', color: '#fffaf0' },
    lines: [
      ['来一杯吧', '现点现做，甜度随你'],
      ['软糯弹牙', '手作珍珠，每天新煮'],
      ['今日份快乐', '约上朋友，一起来'],
    ],
  },
  {
    name: 'meal',
    words: /面馆|拉面|牛肉面|面条|米粉|火锅|米饭|套餐|餐厅|餐饮|包子|早餐|午餐|小吃|炒菜|家常菜|烧烤|饺子|馄饨|外卖/,
    second: /包子|早餐/,
    headline: { font: 'brush', weight: 400, color: '#ffe6ae' },
    body: { font: 'sans', weight: 700, color: '#fff3dc' },
    plate: { background: '#ffe6ae', color: '#a52a1a' },
    lines: [
      ['热乎上桌', '一碗好汤，慢火熬足'],
      ['今天吃点好的', '现点现做，用料实在'],
      ['家的味道', '街坊都说好'],
    ],
  },
  {
    name: 'gifts',
    words: /礼品|礼物|礼盒|节日|文具|玩具|杂货|百货/,
    headline: { font: 'sans', weight: 900, color: '#fff3dc' },
    body: { font: 'sans', weight: 700, color: '#9c2418', background: '#ffe3a6', radius: 18 },
    plate: { background: '#ffe3a6', color: '#9c2418' },
    lines: [
      ['好物到店', '精心挑选，欢迎来看'],
      ['惊喜不停', '到店就有好心情'],
      ['今日推荐', '喜欢就带回家'],
    ],
  },
]

/** The subject of this name; by default the last, which suits any shop. */
export const subjectCalled = (name?: string): PosterSubject =>
  posterSubjects.find(subject => subject.name === name) ?? (posterSubjects.at(-1) as PosterSubject)

/**
 * The pictures' formats. `calm` is the area for texts in the canvas's pixels: above the subject, or beside it in a wide
 * picture. `largest` is the largest size of a headline.
 */
export const posterFormats = {
  '1:1': { file: '1x1', width: 1080, height: 1080, calm: [72, 64, 936, 216], largest: 122 },
  '3:4': { file: '3x4', width: 1080, height: 1440, calm: [72, 84, 936, 396], largest: 150 },
  '9:16': { file: '9x16', width: 1080, height: 1920, calm: [72, 130, 936, 740], largest: 170 },
  '4:3': { file: '4x3', width: 1200, height: 900, calm: [72, 120, 480, 560], largest: 108 },
  '16:9': { file: '16x9', width: 1280, height: 720, calm: [72, 90, 560, 480], largest: 108 },
  '2.35:1': { file: '235x100', width: 1200, height: 511, calm: [60, 60, 520, 380], largest: 108 },
} as const satisfies Record<string, object>

export type PosterRatio = keyof typeof posterFormats
export const posterRatios = Object.keys(posterFormats) as readonly PosterRatio[]

/** Whether there are two pictures of each subject in a format. */
export const hasSecondPicture = (ratio: PosterRatio) => ['1:1', '3:4', '9:16'].includes(ratio)

/** The first poster's default texts by the chosen theme. */
export const themeLines: ReadonlyMap<string, readonly [headline: string, body: string]> = new Map([
  ['新品推荐', ['新品上市', '刚刚到店，先到先得']],
  ['到店邀约', ['来店里坐坐', '带上朋友，随时欢迎']],
  ['营业通知', ['照常营业', '一直在这里等你']],
  ['节日问候', ['节日快乐', '谢谢每一位常来的你']],
])

/** Default texts of detail screens, by their titles. */
export const screenLines: readonly (readonly [title: RegExp, headline: string, body: string])[] = [
  [/首屏/, '', '用心做好每一件'],
  [/卖点/, '好在哪里', '看得见的用料，说得清的来历'],
  [/场景/, '什么时候都合适', '在家、在店、和朋友一起'],
  [/细节/, '细节见真章', '近一点看，也经得起看'],
  [/规格|参数/, '规格一览', '尺寸、用料，一目了然'],
  [/售后|保障/, '放心买', '有问题，随时找我们'],
]
