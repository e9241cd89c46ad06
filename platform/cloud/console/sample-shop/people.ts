/*
 * Makes up the bakery's customers: a name for any customer number, a weighted list of home towns,
 * and a visitor who writes while the inbox is open. `createVisitors` keeps its state in a closure:
 * when the inbox was last looked at, when a line last went out, and who is writing. `look` must be
 * called at least once a minute, or `come` sends nothing. New visitors are numbered by how many
 * customers the records hold.
 */
import { receiveMessage } from '../inbox/talks.ts'
import type { Row, Session } from '../records.ts'
import { exchanges } from './exchanges.ts'

/** Nicknames and names as customers use them on the platforms. */

const nicknames =
  '小鹿不迷路 爱吃可颂的兔子 今天也要早睡 阿泽的相机 慢慢来 南风知我意 一只胖橘 盐系少女 周末去爬山 山月不知 柠檬不酸 半糖去冰 困困羊 汤圆圆滚滚 晴天娃娃 西湖边的猫 豆沙包不加糖 可乐加冰 不吃香菜 麦田守望者 云朵棉花糖 早八人 拾光 小满胜万全 追风的人 海边的卡夫 七月的风 晚风轻踩云朵 芝士就是力量 加班狗不哭 向日葵 荔枝味的夏天 桂花酿 小熊饼干 打工人老王 等一场雪 木木三 喵星人驻杭州办 面包脑袋 Momo Vivian Coco酱 Kevin_Z Sunny Lily小姐姐 J先生 momo 阿May'.split(
    ' ',
  )
const children = [...'糖果豆朵安乐米圆团晨']
const surnames = [...'王李张刘陈杨黄赵周吴徐孙朱马胡郭何高林罗郑梁谢宋唐许韩冯邓曹']
const givenNames =
  '思远 雨桐 佳怡 子涵 梦琪 浩然 欣然 宇轩 静雯 晓峰 若曦 嘉豪 诗涵 俊杰 婉清 明月 天佑 可欣 志强 美玲 书瑶 景行 安然 知夏 一诺 沐阳'.split(
    ' ',
  )

/** The name of the customer with this number. Names repeat only beyond the size of the sample shop. */
export function nameAt(index: number): string {
  // Five styles of name take turns, so `round` counts how often each was used. Index 52 gives
  // round 10 and style 2: the child characters start over at 糖, generation 1 selects 爸爸, and the
  // result is 糖糖爸爸.
  const round = Math.floor(index / 5)
  const at = <Item>(items: readonly Item[], place: number) => items[place % items.length]
  const child = at(children, round)
  const generation = Math.floor(round / children.length)
  switch (index % 5) {
    case 0:
      // The nicknames are read without wrapping: the 48 last until index 235, and index 240 is the
      // first to get a composed name, 张明月.
      return nicknames[round] ?? `${at(surnames, round * 5 + 2)}${at(givenNames, round * 3 + 1)}`
    case 1:
      return `${at(surnames, round * 7)}${at(givenNames, round * 11 + 3)}`
    case 2:
      return `${['', '小', '大'][Math.floor(generation / 3) % 3]}${child}${child}${at(['妈妈', '爸爸', '外婆'], generation)}`
    case 3:
      return `${at(surnames, round * 9 + 4)}${at(['女士', '姐', '哥', '阿姨'], Math.floor(round / surnames.length) + round)}`
    default:
      return `${at(surnames, round * 13 + 9)}${at(givenNames, round * 5 + 7)}`
  }
}

/**
 * Hangzhou stands in three of the nine rows, so an even pick lands there one time in three.
 */
export const places = [
  ...[
    ['浙江', '杭州'],
    ['浙江', '杭州'],
    ['浙江', '杭州'],
    ['浙江', '绍兴'],
    ['浙江', '宁波'],
  ],
  ...[
    ['上海', '上海'],
    ['江苏', '苏州'],
    ['安徽', '黄山'],
    ['广东', '深圳'],
  ],
] as const

const EVERY_MS = 60_000

/** Simulates customers while the inbox is open: each writes the lines of a scripted exchange, one per minute. */
export function createVisitors() {
  let looked = Number.NEGATIVE_INFINITY
  let wrote = Number.NEGATIVE_INFINITY
  let visitor: { customer: Row<'customer'>; lines: string[] } | undefined

  return {
    /** Notes that the inbox is open. */
    look({ now }: Session) {
      // After a gap of over a minute, or on the first look, the last line is dated half a minute
      // back, so the next is due in 30 seconds.
      if (now - looked > EVERY_MS) wrote = now - EVERY_MS / 2
      looked = now
    },
    /** Sends the next line when it is due. */
    come(session: Session) {
      const { records, now } = session
      const channels = records.list('channel').filter(({ status }) => status === 'authorized')
      if (now - looked > EVERY_MS || now - wrote < EVERY_MS || !channels.length) return
      wrote = now
      if (!visitor?.lines.length) {
        const count = records.list('customer').length
        const channel = channels[count % channels.length]
        // Steps of seven keep customers who follow each other from getting neighbouring exchanges.
        const exchange = exchanges[(count * 7) % exchanges.length]
        const phone = `138${String(count).padStart(8, '0')}`
        const data = { channel: String(channel?.data.platform), channel_id: channel?.id, fields: {}, tag_ids: [] }
        // Just the customer's side is kept. `filter` and `map` build a new array, so the `shift`
        // below doesn't use up the shared exchange.
        const lines = exchange?.lines.filter(({ by }) => by === '客').map(({ text }) => text.replace('〔电话〕', phone))
        visitor = { customer: records.add('customer', nameAt(count), data), lines: lines ?? [] }
      }
      const { customer, lines } = visitor
      receiveMessage(session, { customer, channelId: String(customer.data.channel_id), content: lines.shift() })
    },
  }
}
