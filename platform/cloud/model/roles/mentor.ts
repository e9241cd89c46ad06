/*
 * Plays the mentor by rules: each call to `next` reads the state of the turn from the `Talk` and
 * returns one step. Without a finished knowledge search in `done`, the step is that search, with
 * queries set by the kind of request. With one, its pieces go to a handler for planner topics, an
 * account diagnosis or next week's candidates, or else to general advice. Next week's candidates
 * need a further round, since they are saved with a second tool call before the closing text.
 */
import { isRecord } from '#common/checks.ts'
import { recordsIn } from '../../core/route.ts'
import { newId } from '../../core/secrets.ts'
import { businessOf, call, lastCall, type Role, reasonOf, recordIn, type Talk } from '../talk.ts'
import type { Answer } from '../writer.ts'
import { tenIdeas } from './mentor-ideas.ts'

type Piece = { title: string; content: string }

/**
 * `reached` separates a search that failed or reported `unavailable` from one that ran and found
 * nothing; `pieces` may be empty in both cases.
 */
type Findings = { pieces: Piece[]; reached: boolean }

const search = (queries: readonly string[]): Answer => call('search_ip_knowledge', { queries })

/** The results of the mentor's search in this turn; null before it. */
function findings(talk: Talk): Findings | null {
  const done = lastCall(talk, 'search_ip_knowledge')
  if (!done) return null
  const { status, items } = recordIn(done.result)
  const pieces = recordsIn(items).map(({ title, content }) => ({ title: String(title), content: String(content) }))
  return { pieces, reached: !done.failed && status !== 'unavailable' }
}

/** The first sentence of a piece, which holds its advice. */
const adviceOf = ({ content }: Piece) => `${content.split('。')[0]}。`

/**
 * `about` is tested against the ids of facts and decides whether the view is used; the other
 * fields go into the answer as they stand.
 */
type View = { title: string; about: RegExp; evidence: string; hypothesis: string; strategy: string; direction: string }

/** Statements about an account, with the facts (`about`) that each needs. */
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

/** Diagnoses an account's snapshot. Every statement cites its facts. */
function diagnosisAsJson({ words }: Talk, pieces: readonly Piece[]): Answer {
  // The slice starts at the brace after the line break, and everything from there to the end must
  // parse as one JSON record. Otherwise `recordIn` gives an empty record, without facts.
  const { facts } = recordIn(words.slice(words.indexOf('\n{') + 1))
  const ids = recordsIn(facts).map(({ id }) => String(id))
  const insights = views.flatMap(({ about, ...view }, at) => {
    const evidenceIds = ids.filter(id => about.test(id)).slice(0, 4)
    // Pieces are dealt out by the view's place in the list and reused when they run out: three
    // pieces serve the four views as 0, 1, 2, 0. `Math.max` avoids a remainder by zero, which
    // would be NaN; with no pieces the lookup gives undefined and the fallback sentence is used.
    const piece = pieces[at % Math.max(1, pieces.length)]
    const principle = piece ? adviceOf(piece) : '知识库没有直接相关的内容。'
    return evidenceIds.length ? [{ ...view, evidenceIds, principle, knowledgeTitle: piece?.title ?? '' }] : []
  })
  const actions = ['把主页简介改成一句话：帮谁、解决什么、怎么找到你', '评论在一天内回完，常见问题记下来']
  return { text: JSON.stringify({ insights, actions }) }
}

const evidenceOf = (system: string, [piece]: readonly Piece[]) => [
  ...(businessOf(system).trade ? ['我的资料：行业信息'] : []),
  ...(piece ? [`知识库：${piece.title}`] : []),
]

/** Answers the planner's request for ten topics, as JSON. */
function topicsAsJson({ words, system }: Talk, pieces: readonly Piece[]): Answer {
  // The id runs up to the next full-width comma, so `requestId=topics-1，` gives `topics-1`. Both
  // values are echoed in the answer; without a match `contract` is undefined and drops out of the
  // JSON.
  const [, contract, requestId = ''] = /顶层contract=([\w.-]+)，requestId=([^，]+)，/.exec(words) ?? []
  const brief = recordIn(words.split('\n').find(line => line.startsWith('{')) ?? '')
  const recent = Array.isArray(brief.recentTitles) ? brief.recentTitles.map(String) : []
  const ideas = tenIdeas(system, requestId, { direction: String(brief.direction ?? '').trim(), recent })
  const topics = ideas.map((idea, at) => ({ id: String(at + 1), ...idea, evidence: evidenceOf(system, pieces) }))
  return { text: JSON.stringify({ contract, requestId, topics }) }
}

const dayMs = 86_400_000

/** The days of next week, from the date that the prompt names. */
function nextWeek(system: string): string[] {
  const [, year, month, day] = /今天是(\d+)年(\d+)月(\d+)日/.exec(system) ?? []
  const today = year ? Date.UTC(Number(year), Number(month) - 1, Number(day)) : Date.now()
  // Sunday is 0 and gives 1, Wednesday gives 5, Saturday 2. Monday leaves a remainder of 0, which
  // `|| 7` turns into the Monday after, so today is never among the days.
  const untilMonday = (8 - new Date(today).getUTCDay()) % 7 || 7
  return Array.from({ length: 7 }, (_, at) => new Date(today + (untilMonday + at) * dayMs).toISOString().slice(0, 10))
}

/** Saves ten candidates for next week, from which the user chooses. */
function topicsForNextWeek(talk: Talk, pieces: readonly Piece[]): Answer {
  // The save is looked up first, because this function runs again once the tool has answered;
  // without the check it would order another batch instead of reporting.
  const saved = lastCall(talk, 'ip_companion')
  if (saved?.failed) return { text: `十条选题想好了，但没有存成候选：${reasonOf(saved)}` }
  if (saved) {
    const { input } = saved.input
    const [first] = recordsIn(isRecord(input) ? input.topics : [])
    return {
      text: `下周的十条候选准备好了，从“${first?.title}”开始。它们还没有进日历：按上面的“选择并排期”，挑中的才会排进去。`,
    }
  }
  const id = `mentor-${newId().slice(0, 12)}`
  const days = nextWeek(talk.system)
  const topics = tenIdeas(talk.system, id).map(({ suggestedTypes, ...idea }, at) => ({
    id: `${id}:${at + 1}`,
    ...idea,
    date: days[at % days.length],
    targets: suggestedTypes,
    evidence: evidenceOf(talk.system, pieces),
  }))
  return call('ip_companion', { action: 'save_batch', input: { id, topics } }, '我先按你的资料准备十条候选。')
}

type Part = { fits: RegExp; asks: readonly string[]; answer(talk: Talk, pieces: readonly Piece[]): Answer }

/**
 * The first match wins, so the order counts. The two patterns for whole prompts are tied to the
 * start of the message and come first; the last one matches inside any line, and could otherwise
 * catch a planner's prompt that happens to mention ten topics for next week.
 */
const parts: readonly Part[] = [
  {
    fits: /^本次只准备恰好10条选题/,
    asks: ['客户常问的问题怎样变成选题', '一周选题怎样配比'],
    answer: topicsAsJson,
  },
  {
    fits: /^请基于以下账号真实快照/,
    asks: ['没人看先查什么', '选题值不值得继续', '有播放没咨询怎么检查'],
    answer: diagnosisAsJson,
  },
  { fits: /下周.*(十|10)条选题/, asks: ['客户常问的问题怎样变成选题', '一周选题怎样配比'], answer: topicsForNextWeek },
]

/** Answers from the knowledge base with a citation, or in general terms if nothing was found. */
function advise({ system }: Talk, { pieces: [first, ...others], reached }: Findings): Answer {
  const { trade, customers } = businessOf(system)
  const own = trade
    ? `放到你的**${trade}**：这周就从${customers ? `“${customers}”` : '客人'}最近问过的一句话开始，拍一条，七天后我们一起看结果。`
    : '我还不知道你做什么生意。先在“我的资料”里写下行业和客人，我就能说得更具体。'
  const missing = reached ? '知识库里没有直接相关的内容' : '这次没能查到知识库'
  const more = others.slice(0, 3).map(piece => `- **${piece.title}**：${adviceOf(piece)}`)
  const said = first
    ? [`**${adviceOf(first)}**`, `> ${first.content}\n>\n> ——知识库《${first.title}》`]
    : [`${missing}，先按一般经验说：把问题缩小到一位客人、一件事，再动手拍。`]
  return { text: [...said, more.length && `还可以一起看：\n\n${more.join('\n')}`, own].filter(Boolean).join('\n\n') }
}

/** The mentor, Kessa老师. She always searches her knowledge base first. */
export const mentor: Role = {
  fits: ({ tools }) => tools.includes('search_ip_knowledge'),
  next(talk) {
    const part = parts.find(({ fits }) => fits.test(talk.words))
    const found = findings(talk)
    if (!found) return search(part?.asks ?? [talk.words.split('\n', 1).join('').slice(0, 150)])
    return part ? part.answer(talk, found.pieces) : advise(talk, found)
  },
}
