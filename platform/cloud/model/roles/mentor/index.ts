/*
 * Decides what the mentor does next from the user's last words and the tool calls finished since
 * then. The first pass sends the search queries, and a later pass hands the found pieces to the
 * matching part or to `advise`. Nothing is kept between passes, so the same words must pick the
 * same part each time.
 */
import type { Role } from '../../role.ts'
import type { Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { businessOf } from '../helper/business.ts'
import { diagnosisAsJson } from './diagnosis.ts'
import { adviceOf, type Findings, findings, type Piece, search } from './knowledge.ts'
import { topicsAsJson, topicsForNextWeek } from './topics.ts'

type Part = { fits: RegExp; asks: readonly string[]; answer(talk: Talk, pieces: readonly Piece[]): Answer }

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

/** Says what the knowledge base says, and where it stands; without it, that it speaks from experience. */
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
  // `more.length` is 0 when there are no further pieces, and the filter then drops that paragraph.
  return { text: [...said, more.length && `还可以一起看：\n\n${more.join('\n')}`, own].filter(Boolean).join('\n\n') }
}

/** Kessa老师: she looks into her knowledge base first, whatever she is asked. */
export const mentor: Role = {
  fits: ({ tools }) => tools.includes('search_ip_knowledge'),
  next(talk) {
    const part = parts.find(({ fits }) => fits.test(talk.words))
    const found = findings(talk)
    // A free question is searched by its first line alone, cut at 150 UTF-16 units.
    if (!found) return search(part?.asks ?? [talk.words.split('\n', 1).join('').slice(0, 150)])
    // Only `advise` learns whether the search was reached; the parts get the pieces alone, so a
    // failed search without pieces looks to them like an empty result.
    return part ? part.answer(talk, found.pieces) : advise(talk, found)
  },
}
