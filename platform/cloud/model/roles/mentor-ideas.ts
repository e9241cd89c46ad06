/*
 * Produces topic ideas by filling fixed drafts with a few words about the user's business.
 * `tenIdeas` shortens the trade, product and customers, rotates the drafts to a place computed
 * from the seed, fills them in and drops recent titles. Nothing is random or stored: the same
 * system text, seed and options give the same list.
 */
import { type Business, businessOf } from '../talk.ts'

type Idea = { title: string; angle: string; goal: string; rationale: string; suggestedTypes: string[] }

/** Trade, product and customers, short enough for a title. */
type Words = { trade: string; product: string; customers: string }
/**
 * The first three places are fixed; whatever follows them becomes `suggestedTypes`, so a draft may
 * name one type or several.
 */
type Draft = [title: (words: Words) => string, angle: string, goal: string, ...types: string[]]

/**
 * With 22 drafts, up to 12 can be dropped as recent before fewer than ten ideas are left.
 */
const drafts: readonly Draft[] = [
  [
    ({ product }) => `第一次买${product}，先看这三处`,
    '站在新客人的角度，一处一处指给他看',
    '让新客人敢来问',
    'digital',
  ],
  [
    ({ product }) => `${product}贵在哪里，摊开讲`,
    '把用料、工时和损耗分开说，数字由店主补上',
    '减少还价',
    'copy',
    'digital',
  ],
  [({ trade }) => `开门前一小时，${trade}在忙什么`, '不解说，先让人看见过程', '让人相信手艺', 'store'],
  [({ product }) => `${product}买回家，怎么放才不浪费`, '给一个今天就能用的办法', '让老客收藏', 'xiaohongshu'],
  [() => '为什么每天只做这几样', '讲取舍，不讲辛苦', '说清定位', 'wechat', 'digital'],
  [({ customers }) => `${customers}最常问的一句话`, '用客人的原话开头，一次讲清', '减少重复咨询', 'digital'],
  [({ trade }) => `做${trade}，最容易踩的两个坑`, '先说后果，再说怎么避开', '树立专业', 'wechat'],
  [({ product }) => `跟着${product}走一遍：从进货到上架`, '一个镜头跟到底', '展示用心', 'store', 'creative'],
  [
    ({ product }) => `预算不多，${product}怎么选`,
    '按三档预算各给一个建议，价格待店主确认',
    '让人下决心',
    'xiaohongshu',
  ],
  [({ product }) => `同样是${product}，差别在哪一步`, '两种做法放在一起比', '说明价值', 'creative', 'digital'],
  [() => '店里最不起眼、却最花时间的一件事', '拍手上的活，声音后配', '给人留下记忆点', 'store'],
  [() => '周末人多，怎样少排队', '告诉客人什么时候来最合适', '把客人分到空闲时段', 'copy'],
  [({ product }) => `${product}的三种搭配，照着买就行`, '每种配一个场合', '提高每单件数', 'xiaohongshu', 'copy'],
  [() => '有一批货我没收，原因在这里', '用一件真事讲标准，经过待店主补充', '建立信任', 'digital'],
  [
    ({ product }) => `送人和自己用，${product}选法不一样`,
    '两位客人，两种答案',
    '带出礼品需求',
    'wechat',
    'xiaohongshu',
  ],
  [({ trade }) => `想做${trade}的人，先问自己三个问题`, '对同行说实话', '吸引同路人转发', 'wechat'],
  [() => '忙的时候，我先顾哪位客人', '讲一个两难的选择', '让老板的性格出现', 'digital'],
  [
    ({ customers }) => `${customers}买完以后，常说的一句后悔`,
    '先替客人把话说出来，再给办法',
    '促成下次购买',
    'digital',
    'copy',
  ],
  [() => '收摊以后，剩下的怎么处理', '把最后半小时拍给人看', '打消顾虑', 'store'],
  [
    ({ product }) => `一眼看出${product}做得用不用心`,
    '教三个不用懂行也能看的地方',
    '让客人会挑',
    'creative',
    'xiaohongshu',
  ],
  [() => '老客让我改掉的一个做法', '用一件真事来讲，名字不写出来', '邀请客人提意见', 'wechat'],
  [({ trade }) => `${trade}的一天，用六张图讲完`, '每张图一句话', '方便转发', 'xiaohongshu', 'wechat'],
]

const word = (text: string, otherwise: string) => {
  // Keeps only the first item of a list: "水果、鲜花" gives "水果". An empty text, or one that begins
  // with a separator, gives the fallback.
  const [first = ''] = text.split(/[，、,；和\s]/)
  // A longer piece is replaced rather than cut, since half a phrase would spoil the title.
  return first && first.length <= 10 ? first : otherwise
}
const wordsOf = ({ trade, products, customers }: Business): Words => ({
  trade: word(trade, '小店'),
  product: word(products, '店里的招牌'),
  customers: word(customers, '客人'),
})

/** The first draft for a request, so that two requests don't get the same ideas. */
const placeOf = (seed: string) => [...seed].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 9973, 7)

/** Ten different topics for the user's business, without recent ones. */
export function tenIdeas(
  system: string,
  seed: string,
  { direction = '', recent = [] as readonly string[] } = {},
): Idea[] {
  const business = businessOf(system)
  const words = wordsOf(business)
  // For the seed "a", `placeOf` gives 7 * 31 + 97 = 314, and 314 % 22 = 6, so the list starts with
  // the seventh draft and wraps round at the end.
  const start = placeOf(seed) % drafts.length
  const ideas = [...drafts.slice(start), ...drafts.slice(0, start)].map(
    ([title, angle, goal, ...suggestedTypes]): Idea => ({
      title: title(words),
      angle: direction ? `${angle}；扣住“${direction.slice(0, 30)}”` : angle,
      goal,
      rationale: `想${goal}，从${words.customers}关心的这件事讲起最省力`,
      suggestedTypes,
    }),
  )
  // Filters before cutting to ten, so later drafts fill the gaps. Titles are compared whole, with
  // the business's words in them, so a changed product makes a topic new again.
  return ideas.filter(({ title }) => !recent.includes(title)).slice(0, 10)
}
