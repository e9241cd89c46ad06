/*
 * Turns an order into plain data for a video: observations about its pictures, and a script of
 * three to five shots. Both parts take their pictures from subjectsOf, so the numbers in a shot's
 * visual follow the same order as the described scenes. Wording comes from fixed stories selected
 * by round, without randomness or stored state. The first shot introduces the name, the last gives
 * the address or a closing line, and those between share out the clauses of the user's
 * description.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { recordsIn } from '../core/route.ts'

/** Plans product and store videos: descriptions of their pictures, and a script that fills the ordered time. */

const words = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
/**
 * The fallback covers a negative or fractional round, whose remainder is no valid index.
 */
const inTurn = <Items extends readonly [unknown, ...unknown[]]>(items: Items, round: number): Items[number] =>
  items[round % items.length] ?? items[0]

/** The ids of the pictures of the product or store. */
const subjectsOf = ({ mode, materials }: PlainRecord) =>
  recordsIn(materials)
    .filter(({ role }) => role === (mode === 'store_visit' ? 'background' : 'product'))
    .map(({ asset_id }) => String(asset_id))

const isPerson = ({ role }: PlainRecord) => role === 'person'

type Picture = { width?: number; height?: number }

/** Describes the pictures of a planned video; `pictureOf` returns their sizes. */
export const describePictures = (order: PlainRecord, pictureOf: (id: string) => Picture | undefined) => ({
  images: subjectsOf(order).map((asset_id, index) => {
    // A picture of unknown size counts as 0×0 and is therefore described as square.
    const { width = 0, height = 0 } = pictureOf(asset_id) ?? {}
    const shape = width === height ? '方形' : width > height ? '横幅' : '竖幅'
    return {
      asset_id,
      scene: `${order.mode === 'store_visit' ? '门店' : '商品'}画面 ${index + 1}`,
      observations: [`${shape}画面，${width}×${height}`, '主体完整清晰'],
      readable_text: [],
      unknowns: [],
    }
  }),
})

/** Beginnings, endings and camera moves of scripts; each plan takes the next one. */
const stories = [
  {
    theme: (name: string) => `${name}，值得专门来一趟`,
    first: (name: string) => `今天带你看看${name}。`,
    last: { store: '喜欢就来店里坐坐。', product: '喜欢就带一份回家。' },
    moves: ['由远到近缓慢推进', '从左向右平稳横移', '停在细节上，再缓缓拉开'],
    music: '轻快的木吉他，保留现场环境声',
  },
  {
    theme: (name: string) => `第一眼就记住${name}`,
    first: (name: string) => `路过好多次，终于等到${name}。`,
    last: { store: '下回路过，别再错过。', product: '用过你就知道好在哪。' },
    moves: ['从细节特写开始，慢慢拉开', '低角度向前推进', '环绕半圈后停稳'],
    music: '温暖的钢琴，节奏舒缓',
  },
  {
    theme: (name: string) => `${name}的一天`,
    first: (name: string) => `说实话，${name}比我想的还要好。`,
    last: { store: '地方不难找，快来看看。', product: '先收藏，买的时候不纠结。' },
    moves: ['跟着脚步自然向前', '由上向下缓慢摇移', '定住画面，留出呼吸感'],
    music: '干净的电子节拍，音量放低',
  },
] as const

/** The part of a text that fits the time, in whole clauses or else in whole words. */
function sayable(clauses: readonly string[], room: number): string {
  let said = ''
  for (const clause of clauses) {
    // The >= leaves one character for the comma. With room 16 and clauses of six, two make 13 and
    // a third is refused. The first clause is taken at any length and cut below if needed.
    if (said && said.length + clause.length >= room) break
    said += said ? `，${clause}` : clause
  }
  if (said.length <= room) return said && `${said}。`
  let cut = ''
  for (const { segment } of new Intl.Segmenter('zh', { granularity: 'word' }).segment(said)) {
    if (cut.length + segment.length > room) break
    cut += segment
  }
  return `${cut || said.slice(0, room)}。`
}

/** A script with all pictures and the user's own words. Each `round` gives another version. */
export function writeScript(order: PlainRecord, round: number) {
  const { mode, params } = order
  const brief = isRecord(order.commerce) ? order.commerce : {}
  const isStore = mode === 'store_visit'
  const isSilent = mode === 'product_showcase'
  // A missing, non-numeric or non-positive duration becomes 15 seconds.
  const length = isRecord(params) && Number(params.duration) > 0 ? Number(params.duration) : 15
  const pictures = subjectsOf(order)
  const story = inTurn(stories, round)
  const name = (words(brief.businessName).split(/[（(]/)[0] ?? '').slice(0, 16) || (isStore ? '这家店' : '这款好物')
  const address = words(brief.address)
  const told = words(brief.description)
    .split(/[，。！？；、,!?;\n]+/)
    .map(clause => clause.trim())
    .filter(Boolean)
  const isSeen = Boolean(brief.presetId) || brief.avatarMode === 'custom' || recordsIn(order.materials).some(isPerson)

  const count = Math.min(5, Math.max(3, pictures.length))
  // Neighbouring shots share this formula, so one ends exactly where the next starts: ten seconds
  // in three shots give 0, 3.33, 6.67 and 10.
  const at = (index: number) => Math.round((length * index * 100) / count) / 100
  // About five characters are spoken a second.
  const room = Math.max(8, Math.floor((length / count) * 5))
  const between = count - 2
  function lineOf(index: number): string {
    if (index === 0) return story.first(name)
    if (index === count - 1) {
      const place = `${name}就在${address}。`
      return address && place.length <= room + 8 ? place : story.last[isStore ? 'store' : 'product']
    }
    // With fewer clauses than middle shots, the max repeats a clause instead of leaving a shot
    // without one: two clauses over three shots give the first, the first, the second. Without any
    // clauses sayable returns an empty string, and the stock line is used.
    const from = Math.floor((told.length * (index - 1)) / between)
    const own = told.slice(from, Math.max(from + 1, Math.floor((told.length * index) / between)))
    return sayable(own, room) || (isStore ? '环境干净，坐下来很舒服。' : '做工和细节，凑近了看更明白。')
  }

  return {
    theme: story.theme(name),
    perspective: isSeen ? '出镜探访的主播' : isStore ? '熟悉这家店的街坊' : '用过这件商品的人',
    music: story.music,
    questions: [
      ...(told.length > 0 ? [] : ['没有填写特色与卖点，台词只说画面里看得到的。']),
      ...(isStore && !address ? ['没有填写门店地址，片尾不会提到怎么走。'] : []),
    ],
    shots: Array.from({ length: count }, (_, index) => {
      // Pictures are dealt out in turn: of nine over five shots, the first shot gets numbers 1 and
      // 6, the last only 5.
      const shown = pictures.filter((_, place) => place % count === index)
      // A shot left without a picture borrows one: with two pictures, the third shot shows the
      // first again. Without pictures the list stays empty.
      const asset_ids = shown.length > 0 ? shown : pictures.slice(index % pictures.length).slice(0, 1)
      const numbers = asset_ids.map(id => `图片 ${pictures.indexOf(id) + 1}`).join('、')
      const isEnd = index === 0 || index === count - 1
      return {
        start: at(index),
        end: at(index + 1),
        asset_ids,
        visual: `${numbers}：${inTurn(story.moves, index)}，${isEnd ? `看清${name}的全貌` : '突出正在说到的地方'}。`,
        voice: isSilent ? 'silent' : isSeen && isEnd ? 'on_camera' : 'voiceover',
        dialogue: isSilent ? '' : lineOf(index),
      }
    }),
  }
}
