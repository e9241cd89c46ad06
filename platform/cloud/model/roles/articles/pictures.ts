import { type ArticleBlock, isText, plainText } from '#common/articles/blocks.ts'
import { mayPrecede } from './compose.ts'
import { fill, numberOf, type Subject } from './order.ts'
import { written } from './written.ts'

const style = '写实摄影，自然光，颜色清爽，画面中没有文字和标志'
const scenes = written.flatMap(({ passages }) => passages)

/** The ratios of an article's pictures, in their order. */
const ratios = ['16:9', '4:3', '16:9', '4:3', '1:1', '16:9']

const isHeading = (block: ArticleBlock) => !isText(block) && (block.tag === 'h2' || block.tag === 'h3')

/** Objects for the pictures. Each picture of an article shows another one, the first that of the article's subject. */
const things: readonly [like: RegExp, thing: string][] = [
  [/茶|咖啡/, '一杯刚泡好的热茶'],
  [/橙|水果|草莓/, '几只洗净的橙子'],
  [/面包|蛋糕|可颂|吐司|饼干/, '一篮刚出炉的面包'],
  [/早餐|包子/, '一笼冒着热气的包子'],
  [/护肤|面膜/, '一支护肤用的手霜'],
  [/./, '一只系着丝带的礼盒'],
]

function thingAt(index: number, { thing }: Subject): string {
  const own = things.find(([like]) => like.test(thing))
  const others = things.filter(each => each !== own)
  return index === 0 ? `一份${thing}` : (others[(index - 1) % others.length]?.[1] ?? thing)
}

/** The prompt and alternative text of a picture behind the block. */
function pictureAt(blocks: readonly ArticleBlock[], at: number, index: number, values: Subject) {
  const heading = blocks.slice(0, at + 1).findLast(isHeading)
  const words = heading ? plainText([heading]) : ''
  const passage = scenes.find(known => fill(known.heading, values) === words)
  const [place = '', ...look] = (passage?.scene ?? '街角小店的木质柜台，近景，晨光').split('，')
  const thing = thingAt(index, values)
  return { prompt: `${[place, `旁边是${thing}`, ...look].join('，')}。${style}。`, alt: `${place}，旁边是${thing}` }
}

/** Whether the block ends with a colon, so that no picture may follow it. */
const announces = (block: ArticleBlock) => plainText([block]).endsWith('：')

/** Distributes pictures over the text: one per passage if there are enough passages. */
export function mediaPlan(blocks: readonly ArticleBlock[], count: number, values: Subject) {
  const places = blocks.flatMap((block, at) => (mayPrecede(block) && !announces(block) ? [at] : []))
  const passages = blocks.flatMap((block, at) => (isHeading(block) ? (places.find(place => place > at) ?? []) : []))
  const distinct = [...new Set(passages)]
  const chosen = distinct.length >= count ? distinct : places
  return Array.from({ length: Math.min(count, chosen.length) }, (_, index) => {
    const afterBlock = chosen[Math.floor((index * chosen.length) / count)] ?? 0
    return { afterBlock, ...pictureAt(blocks, afterBlock, index, values), ratio: ratios[index] }
  })
}

/** The prompt of the cover picture, with the user's feedback. */
export function coverPicture(values: Subject, feedback: string) {
  const scene = fill('清晨的小店柜台上，一份刚准备好的{thing}放在画面右侧，一双手正轻轻转动它', values)
  const wish = feedback.trim() ? `按这次的要求：${feedback.trim().slice(0, 200)}。` : ''
  return {
    prompt: `${scene}，表现“${values.subject}”。左侧是柔和的浅色背景，下方留出干净的空间。${wish}${style}。`,
    alt: `和${values.subject}有关的小店场景`,
  }
}

const designs = [
  {
    accent: '#b4532a',
    secondary: '#8a6a1f',
    background: '#fdf6ee',
    treatment: 'editorial',
    density: 'airy',
    corners: 'rounded',
    titleAlign: 'left',
    heading: 'bar',
  },
  {
    accent: '#2f7d5b',
    secondary: '#4a6d8c',
    background: '#f1f8f3',
    treatment: 'cards',
    density: 'balanced',
    corners: 'rounded',
    titleAlign: 'left',
    heading: 'label',
  },
  {
    accent: '#b03a5b',
    secondary: '#7a5a86',
    background: '#fdf2f4',
    treatment: 'editorial',
    density: 'balanced',
    corners: 'rounded',
    titleAlign: 'center',
    heading: 'plain',
  },
  {
    accent: '#2b6ca3',
    secondary: '#2f7d7a',
    background: '#f0f6fb',
    treatment: 'minimal',
    density: 'airy',
    corners: 'square',
    titleAlign: 'left',
    heading: 'bar',
  },
  {
    accent: '#a8322a',
    secondary: '#a06a12',
    background: '#fdf3ee',
    treatment: 'cards',
    density: 'compact',
    corners: 'square',
    titleAlign: 'center',
    heading: 'label',
  },
]

const moods = [
  /面包|蛋糕|咖啡|早餐|点心|包子/,
  /茶|绿植|蔬|养生|春/,
  /花|礼|母亲|护肤|甜/,
  /水|夏|海|清洁|知识|方法/,
  /节|年|庆|活动|开业/,
]

/** A design that fits the mood of the subject. */
export function designFor({ subject }: Subject) {
  const mood = moods.findIndex(words => words.test(subject))
  return { ...designs[mood < 0 ? numberOf(subject) % designs.length : mood], text: '#33363b', titleColor: '#26282c' }
}
