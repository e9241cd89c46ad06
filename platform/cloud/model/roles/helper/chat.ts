/*
 * Gives a general answer from the saved business in one pass, with no tool calls. An optional
 * greeting, one of the prepared bodies and the fixed closing hint are joined into the text. The
 * bodies fill in what is known about the business and switch to neutral wording where a field is
 * empty.
 */
import { type Business, businessOf } from './business.ts'
import type { Flow } from './flow.ts'

const closing =
  '> 这里是本机演示，回答由脚本写成。可以试试：添加一张销售表格、说“帮我做个活动方案”或“生成一条探店视频”、问“备货”，或让我“搜索最新行情”。'

/** They take turns, so that a talk doesn't repeat itself. */
const bodies: ((business: Business) => string)[] = [
  ({ trade, customers }) =>
    [
      `${trade ? `你做的是**${trade}**` : '我还不知道你做什么生意，先按社区小店来说'}${customers ? `，主要客人是**${customers}**` : ''}。今天就能做的有三件事：`,
      [
        '1. **看一眼数据**：把最近一周的销售表发给我，我找出卖得最好和最慢的商品',
        '2. **叫回老客**：挑 10 位一个月没来的熟客，发一句问候，附一个小优惠',
        '3. **拍一条短片**：用手机拍 15 秒制作过程，配一句“今天刚做好”',
      ].join('\n'),
      '先做哪一件，直接告诉我就行。',
    ].join('\n\n'),
  ({ products, customers }) =>
    [
      `下面这份一周安排，${customers ? `照着**${customers}**的作息来排` : '适合一个人看店'}，每天不超过半小时：`,
      [
        '| 时间 | 做什么 | 花多久 |',
        '| --- | --- | --- |',
        `| 周一 | 清点存货，定下本周主推${products ? `（${products.replaceAll('|', '/')}）` : ''} | 20 分钟 |`,
        '| 周三 | 发一条顾客实拍 | 10 分钟 |',
        '| 周五 | 给老客发周末预告 | 15 分钟 |',
        '| 周日 | 记下本周卖了多少、剩了多少 | 20 分钟 |',
      ].join('\n'),
      '坚持两周再看数字，哪一步没用就删掉。',
    ].join('\n\n'),
  ({ name, trade }) =>
    [
      '给你写了一段可以直接发朋友圈的话：',
      `> 今天店里刚忙完，${name ? `${name}想说` : '想说'}声谢谢。${trade ? `做${trade}这些日子，` : ''}最开心的还是看到熟面孔又推门进来。明天照常开门，给老朋友留了一份小心意，到店报暗号就行。`,
      '发之前改两处：把“小心意”换成真实的优惠，再配一张当天拍的照片。',
    ].join('\n\n'),
]

/** Something useful for the trade and customers that the user has saved, then what can be tried here. */
export const chat: Flow = ({ system, said, words }) => {
  const business = businessOf(system)
  // Only a message that starts with a greeting is greeted back, with the shop's name if there is
  // one.
  const greeting = /^(你好|您好|在吗|hi|hello)/i.test(words) ? `你好${business.name ? `，${business.name}` : ''}！` : ''
  // The first message gets body 0, the third body 2, and the fourth starts over at 0. An empty
  // `said` gives index -1, which the fallback catches.
  const body = bodies[(said.length - 1) % bodies.length] ?? bodies[0]
  return { text: `${greeting}${body?.(business)}\n\n${closing}` }
}
