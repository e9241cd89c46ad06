/*
 * Assembles a sample article from small builders that nest into each other: strings become text
 * nodes, elements wrap them, and sections add a variant. Attributes the builders don't take, such
 * as style and href, are spread on afterwards. The result comes as a promise because its picture
 * is drawn on a canvas first, so it needs a browser document.
 */
import type { ArticleBlock, ArticleElement } from '#common/articles/blocks.ts'

type Child = ArticleBlock | string

/**
 * Wraps bare strings as text nodes and passes blocks through untouched, so both can be mixed in
 * one call and keep their order.
 */
const element = (tag: ArticleElement['tag'], ...children: Child[]): ArticleElement => ({
  tag,
  children: children.map(child => (typeof child === 'string' ? { text: child } : child)),
})

const p = (...children: Child[]) => element('p', ...children)
/**
 * The variant is set after the spread, on a section that element has just made.
 */
const box = (variant: ArticleElement['variant'], ...children: Child[]): ArticleBlock => ({
  ...element('section', ...children),
  variant,
})
/**
 * Puts a paragraph inside each list item, whereas the table cells below hold their text directly.
 */
const items = (tag: 'ul' | 'ol', ...texts: string[]) => element(tag, ...texts.map(text => element('li', p(text))))
const row = (cell: 'th' | 'td', ...texts: string[]) => element('tr', ...texts.map(text => element(cell, text)))

const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="300"><rect width="640" height="300" fill="#e7ddd0"/><circle cx="320" cy="150" r="84" fill="#c9a27a"/><circle cx="320" cy="150" r="60" fill="#7b4b2a"/></svg>`

/** A picture as an article holds it; drawn here, since articles take no vector graphics. */
async function picture(): Promise<string> {
  const image = new Image()
  // The drawing must be escaped: its colours contain #, which would otherwise end the data and
  // start a fragment.
  image.src = `data:image/svg+xml,${encodeURIComponent(drawing)}`
  // Waits until the pixels are ready, since drawing earlier could leave the canvas empty. A failed
  // decode rejects the whole article.
  await image.decode()
  // The size matches the drawing, so it is copied one to one.
  const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 300 })
  canvas.getContext('2d')?.drawImage(image, 0, 0)
  return canvas.toDataURL('image/png')
}

const longHeading = '一个写得很长的小标题，长到手机上一行放不下，只好折到第二行去，编号和装饰也不能被它挤扁'

/** Every tag and every variant once, with the longest texts that people write. */
export const everything = async () => ({
  title: '周末的街角咖啡：从选豆、研磨到端上桌，一家小店怎样把一杯手冲做得让人记住，还愿意再来',
  blocks: [
    box('lead', p('开在老街口的小店，每天只烘一锅豆。', element('strong', '喝得慢的人'), '，往往问得最多。')),
    element('h1', '大标题'),
    p(
      '正文里有',
      element('strong', '粗体'),
      '、',
      element('b', '着重'),
      '、',
      element('em', '斜体'),
      '、',
      element('i', '变体'),
      '、',
      element('u', '下划线'),
      '、',
      element('s', '删去的话'),
      '、',
      { ...element('span', '上了颜色的字'), style: { color: '#be185d' } },
      '、',
      element('code', 'V60 滤杯'),
      '和',
      { ...element('a', '一个链接'), href: 'https://example.com/' },
      '。',
      { tag: 'br' },
      '换一行继续。',
    ),
    element('h2', '短标题'),
    items('ul', '水温九十二度', '粉量十五克，研磨度像粗砂糖，太细会苦，太粗又寡淡，先从中间试起'),
    element('h3', longHeading),
    items('ol', '先闻一闻干粉', '闷蒸三十秒', '分三次注水，每次都等水位落下去再继续，不要急', '端上桌'),
    element('blockquote', p('好咖啡不解释，喝一口就知道。')),
    { tag: 'img', src: await picture(), alt: '一杯咖啡' },
    box('caption', p('从上往下看的一杯手冲')),
    { ...element('h2', '居中的标题'), style: { 'text-align': 'center' } },
    box('callout', p('记住一个数：', element('strong', '一比十五'), '。粉和水按它来，味道就稳。')),
    box('product', element('h3', '店里的拼配豆'), p('坚果和黑糖的味道，做奶咖也压得住。'), {
      ...p('¥68'),
      variant: 'price',
    }),
    box('comparison', p('浅烘：花香、果酸'), p('深烘：焦糖、可可')),
    box('testimonial', p('“第三次来了，还是那杯手冲。”')),
    box('formula', p('好豆 + 好水 + 耐心')),
    box(
      'metrics',
      element('section', p('15 克'), p('粉量')),
      element('section', p('92 度'), p('水温')),
      element('section', p('3 次'), p('注水')),
    ),
    box(
      'navigation',
      ...['选豆', '研磨', '冲煮', '上桌'].map((name, at) => element('section', p(`PART 0${at + 1}`), p(name))),
    ),
    { tag: 'hr' },
    element(
      'table',
      element('thead', row('th', '器具', '适合谁')),
      element('tbody', row('td', '手冲壶', '想慢下来的人'), row('td', '法压壶', '赶时间的人')),
    ),
    element('pre', element('code', '粉 15g\n水 225g\n时间 2:15  # 从第一滴水落下开始计时，滴滤结束前把滤杯移开')),
    box('outro', p('下次来，告诉我们你喜欢哪一种。')),
    box('cta', p('周末上午，来店里试一杯')),
  ] satisfies ArticleBlock[],
})
