/*
 * Picks the shop helper's flow by the user's words and holds the chat, search and stock flows
 * itself; campaigns and sales tables are handed to their own modules. `helper.next` runs once per
 * step and chooses again each time, so the flows find their place from the calls already in
 * `talk`. A flow returns either one tool call or the closing text. When a tool is absent or fails,
 * the search and stock flows fall back to general advice.
 */
import {
  type Business,
  businessOf,
  call,
  type Flow,
  lastCall,
  mayCall,
  type Role,
  reasonOf,
  skillFor,
  withoutFiles,
} from '../../talk.ts'
import { campaign } from './campaign.ts'
import { hasTable, sales } from './sales.ts'

const closing =
  '> 这里是本机演示，回答由脚本写成。可以试试：添加一张销售表格、说“帮我做个活动方案”或“生成一条探店视频”、问“备货”，或让我“搜索最新行情”。'

/** Answers that are used in turn. */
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

/** The default answer: advice for the user's saved business, then hints at what the demo can do. */
const chat: Flow = ({ system, said, words }) => {
  const business = businessOf(system)
  const greeting = /^(你好|您好|在吗|hi|hello)/i.test(words) ? `你好${business.name ? `，${business.name}` : ''}！` : ''
  // With three bodies, messages 1, 2 and 3 get indexes 0, 1 and 2, and message 4 gets 0 again.
  const body = bodies[(said.length - 1) % bodies.length] ?? bodies[0]
  return { text: `${greeting}${body?.(business)}\n\n${closing}` }
}

/** Searches the web and cites the results; without them it answers in general terms. */
const lookUp: Flow = talk => {
  if (mayCall(talk, 'web_search'))
    return call('web_search', { query: withoutFiles(talk.words).slice(0, 120) }, '我去查一下最新的情况。')
  const found = lastCall(talk, 'web_search')
  // The answer stands before the heading and the source list after it. Without the heading `list`
  // is empty, which leads to the general answer below.
  const [words = '', list = ''] = (found?.result ?? '').split('\n来源：\n')
  const sources = [...list.matchAll(/^\[(\d+)\] (.+?) (https:\/\/\S+)$/gm)]
  if (!found || found.failed || !sources.length)
    return {
      text: [
        found?.failed ? `这次没有查到最新信息。${reasonOf(found)}` : '这里不能联网搜索，我先按一般情况回答。',
        '小店通常可以这样判断：先看自己最近两周的销量，再看隔壁同行的价格，最后小批量试三天。这些不依赖最新行情，今天就能做。',
      ].join('\n\n'),
    }
  const points = words.split('\n').filter(line => line.trim())
  // Turns a mark such as [2] into a link to source 2. A number without a source stays as it was
  // written.
  const cited = points.map(line =>
    line.replace(/\[(\d+)\]/g, (whole, number) => {
      const source = sources.find(([, at]) => at === number)
      // A closing full-width bracket of digits and hyphens is cut from the title, so that it
      // doesn't crowd the link.
      return source ? `（见[${source[2]?.replace(/（[\d-]+）$/, '')}](${source[3]})）` : whole
    }),
  )
  return {
    text: [
      '查到这些：',
      cited.map(line => `- ${line}`).join('\n'),
      '放到你的店里：先少量试三天，卖得动再加量，价格跟着进货价走。',
    ].join('\n\n'),
  }
}

/** The command for a skill's script, with the script's full path. */
function commandOf(skill: string): string | null {
  const [, folder] = /这个技能的文件夹：(.+)/.exec(skill) ?? []
  // `rest` keeps the arguments up to a backtick or the line's end, with their leading space: `node
  // scripts/a.mjs --days 3` gives " --days 3".
  const [, script, rest = ''] = /node "?(scripts\/[\w./-]+\.m?js)"?([^\n`]*)/.exec(skill) ?? []
  // Used when the text shows no command but lists a script; it is then run without arguments.
  const listed = /^- (scripts\/[\w./-]+\.m?js)$/m.exec(skill)?.[1]
  const file = script ?? listed
  // The quotes let the folder's path contain spaces. Null sends the caller to the general advice.
  return folder && file ? `node "${folder.trim()}/${file}"${rest.trimEnd()}` : null
}

const general = [
  '备货可以用一个简单的算法：',
  '> **该备多少 = 每天卖出的量 ×（到货天数 + 2 天富余）− 手上的存货**',
  '比如每天卖 12 份、进货要 3 天、手上还有 20 份，就是 12 × 5 − 20 = **40 份**。',
  '把最近两周的销售表发给我，我按每款商品算给你。',
].join('\n\n')

/** Runs the skill's script for stock planning, and explains its output. */
const stock: Flow = talk => {
  const skill = skillFor(talk, /备货|库存/)
  // Whichever shell is offered is used, and its name also serves to find the run again later.
  const shell = talk.tools.find(name => name === 'bash' || name === 'pwsh')
  if (!skill || !shell) return { text: general }
  const loaded = lastCall(talk, 'skill')
  if (!loaded) return call('skill', { name: skill }, '我用备货计算来算一遍。')
  // The command is taken from the loaded skill's text, so the skill has to be loaded before the
  // shell step.
  const command = loaded.failed ? null : commandOf(loaded.result)
  if (!command) return { text: general }
  const run = lastCall(talk, shell)
  if (!run) return call(shell, { command, purpose: '按销量和到货天数计算该备多少货' })
  if (run.failed) return { text: `计算没有完成。${reasonOf(run)}\n\n${general}` }
  const lines = run.result.split('\n').filter(line => line.trim())
  return {
    text: [
      '算好了，结果是：',
      lines.map(line => (/^[-|#>]/.test(line.trim()) ? line : `- ${line.trim()}`)).join('\n'),
      '这是用技能里的示例数字算的。告诉我你的**每天销量、到货天数和现有存货**，我换成你的数字再算一遍。',
    ].join('\n\n'),
  }
}

/** The business helper and its adviser. They really call the tools and use their results. */
export const helper: Role = {
  // Accepts every talk, so a role that is to be chosen by its own test has to be asked before this
  // one.
  fits: () => true,
  next(talk) {
    // The order decides between overlapping wishes: an attached table wins over words, and "搜索活动"
    // goes to the search, not to the campaign.
    if (hasTable(talk)) return sales(talk)
    if (/搜索|最新/.test(talk.words)) return lookUp(talk)
    if (/活动/.test(talk.words)) return campaign(talk)
    if (/备货/.test(talk.words)) return stock(talk)
    return chat(talk)
  },
}
