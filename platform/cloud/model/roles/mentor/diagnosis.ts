/*
 * Turns the facts in the user's message into a JSON diagnosis with fixed wording. Fact ids select
 * the views that may be stated, and each chosen view is paired with a piece from the knowledge
 * search, if the caller passes any in. The two closing actions are the same for every account.
 */
import { listOf } from '../../../core/director.ts'
import { recordIn, type Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { adviceOf, type Piece } from './knowledge.ts'

type View = { title: string; about: RegExp; evidence: string; hypothesis: string; strategy: string; direction: string }

/** What can be said of an account, and the facts that it needs. */
const views: readonly View[] = [
  {
    title: '互动停在点赞，讨论还不够',
    about: /^(comments-per-like|likes-sum|comments-sum)$/,
    evidence: '点赞和评论放在一起看，愿意开口的人明显少于愿意点赞的人。',
    hypothesis: '可能是内容把话说完了，没有留下可以接的问题，待验证。',
    strategy: '接下来五条在结尾只问一个具体问题，其余不变，比较评论。',
    direction: '客户有不同答案的日常选择题',
  },
  {
    title: '成绩集中在少数几条',
    about: /^(likes-concentration|likes-median)$/,
    evidence: '少数作品贡献了样本里的大部分点赞，多数作品表现平平。',
    hypothesis: '可能是那几条碰到了更普遍的问题，也可能只是发布得早，待验证。',
    strategy: '把表现最好的一条换两个角度各拍一次，看能不能重复。',
    direction: '把最受欢迎的一条拆成三个更小的问题',
  },
  {
    title: '有人收藏，说明实用内容值得加深',
    about: /^(saves-sum|saves-median|shares-sum)$/,
    evidence: '收藏和转发反映内容有没有用，可以和点赞分开看。',
    hypothesis: '可能步骤清楚的内容更容易被收藏，待逐条核对。',
    strategy: '每周固定一条清单式内容，标题写明能解决什么。',
    direction: '照着就能做的步骤和清单',
  },
  {
    title: '数据有边界，先不下流量结论',
    about: /^(views-unavailable|sample|followers)$/,
    evidence: '这次只看到返回的样本，未返回的部分不能推断。',
    hypothesis: '暂时不能判断流量来源和涨粉原因，需要再采集。',
    strategy: '两周后再采集一次，用同样的口径比较。',
    direction: '介绍账号能帮谁、解决什么的基础内容',
  },
]

/** Reads a captured account: every view names the facts that it rests on. */
export function diagnosisAsJson({ words }: Talk, pieces: readonly Piece[]): Answer {
  const { facts } = recordIn(words.slice(words.indexOf('\n{') + 1))
  const ids = listOf(facts).map(({ id }) => String(id))
  // `about` is taken out of the view here, because a RegExp would otherwise be written into the
  // JSON as an empty object.
  const insights = views.flatMap(({ about, ...view }, at) => {
    // The patterns match whole ids and none names more than three, so the cap of four only matters
    // when ids repeat. The order is that of the message.
    const evidenceIds = ids.filter(id => about.test(id)).slice(0, 4)
    const piece = pieces[at % Math.max(1, pieces.length)]
    const principle = piece ? adviceOf(piece) : '知识库没有直接相关的内容。'
    // An empty array makes `flatMap` drop the view: if `sample` is the only fact, just the last
    // view remains.
    return evidenceIds.length ? [{ ...view, evidenceIds, principle, knowledgeTitle: piece?.title ?? '' }] : []
  })
  const actions = ['把主页简介改成一句话：帮谁、解决什么、怎么找到你', '评论在一天内回完，常见问题记下来']
  return { text: JSON.stringify({ insights, actions }) }
}
