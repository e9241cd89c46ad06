/*
 * Builds a one-week campaign plan for a shop, one step per pass. Each pass looks at the calls in
 * `talk` and returns either the next tool call or the closing text, so no progress is kept here.
 * The path runs from skill to question, to-do list, file, presentation and finished list.
 * `planFor` is run afresh wherever the plan is needed, from the saved business and the chosen
 * goal.
 */
import { businessOf, call, type Flow, lastCall, mayCall, reasonOf, skillFor, type Talk, writtenAs } from '../../talk.ts'

const steps = ['定目标', '写活动方案', '检查并交给你']
/**
 * `current` counts from 0: `listed(1)` gives done, in_progress, pending, and `listed(3)` lies past
 * the end, so all three are done.
 */
const listed = (current: number) => ({
  items: steps.map((text, at) => ({
    text,
    status: at < current ? 'done' : at === current ? 'in_progress' : 'pending',
  })),
})

const question = {
  question: '这次活动最想达到什么？',
  choices: [
    { label: '带来新客', description: '让附近没来过的人进店' },
    { label: '请回老客', description: '让一个月没来的熟客再来' },
    { label: '卖掉库存', description: '把压着的货变成现金' },
  ],
}

/**
 * The first match wins and the goal is free text, so order matters. A goal that fits no pattern
 * gets the first row.
 */
const offers: [RegExp, string, string][] = [
  [/新客/, '第一次到店，招牌商品第二件半价', '新客人数'],
  [/老客|回/, '老客凭聊天记录到店，满 68 元减 10 元，当周有效', '回店人数'],
  [/库存|货/, '指定商品两件八折，卖完为止', '卖出件数'],
]

function planFor(talk: Talk, goal: string): string {
  const { trade, customers, products } = businessOf(talk.system)
  const [, offer, measure] = offers.find(([pattern]) => pattern.test(goal)) ?? offers[0] ?? ['', '', '']
  return [
    `# 一周活动方案：${goal}`,
    [
      `- **做什么生意**：${trade || '还没有填写，按社区小店来写'}`,
      `- **请谁来**：${customers || '店周围三公里的住户和上班的人'}`,
      ...(products ? [`- **主推**：${products}`] : []),
    ].join('\n'),
    `## 优惠\n\n${offer}。每人限一次，写清起止日期和数量。`,
    [
      '## 每天做什么\n',
      '| 时间 | 要做的事 |',
      '| --- | --- |',
      '| 第 1 天 | 定下数量和底价，确认每卖一份还有钱赚 |',
      '| 第 2 天 | 门口贴海报，朋友圈发预告 |',
      '| 第 3 至 6 天 | 每天发一条顾客实拍，收工时记下当天数字 |',
      '| 第 7 天 | 给没来的老客发最后提醒 |',
    ].join('\n'),
    `## 怎么算成\n\n每天记两个数：${measure}、这些订单的毛利。连续两天毛利为负就停。`,
    `## 朋友圈文案\n\n> 这周给大家留了个小心意：${offer}。路过进来坐坐，卖完就收。`,
  ].join('\n\n')
}

/** Writes a campaign plan: loads the skill, asks for the goal, keeps a to-do list and presents the file. */
export const campaign: Flow = talk => {
  const skill = skillFor(talk, /campaign-plan|活动策划/)
  if (skill && mayCall(talk, 'skill')) return call('skill', { name: skill }, '好，我来做活动方案。')
  if (mayCall(talk, 'ask_user')) return call('ask_user', question)
  const asked = lastCall(talk, 'ask_user')
  const answer = /用户回答：(.+)/s.exec(asked?.result ?? '')?.[1]?.trim()
  // `||` rather than `??`, because an answer of blanks only trims to an empty string and must get
  // the default too.
  const goal = answer || '带来新客'

  const path = writtenAs(talk, '活动方案.md')
  const written = lastCall(talk, 'write')
  if (!written) {
    if (mayCall(talk, 'todo')) return call('todo', listed(1))
    if (talk.tools.includes('write')) return call('write', { path, content: planFor(talk, goal) })
    return { text: planFor(talk, goal) }
  }
  // A failed write isn't tried again; the plan goes into the answer instead, so the work isn't
  // lost.
  if (written.failed)
    return { text: `方案文件没能保存。${reasonOf(written)}内容先写在这里：\n\n${planFor(talk, goal)}` }
  if (mayCall(talk, 'present')) return call('present', { path, title: path })
  // Exactly one earlier to-do call means the list was opened but not closed. With none, the tool
  // wasn't used and the step drops out.
  if (talk.done.filter(({ name }) => name === 'todo').length === 1) return call('todo', listed(steps.length))
  return {
    text: [
      `方案写好了，目标是“**${goal}**”。${answer ? '' : '你没有选目标，我先按这个来写，要改就告诉我。'}`,
      '开始之前请先定两件事：\n\n1. 每天最多送出多少份优惠\n2. 打完折，每份还剩多少毛利',
      '把这两个数告诉我，我就能算出一周最多花多少钱。',
    ].join('\n\n'),
  }
}
