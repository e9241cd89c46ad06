/*
 * Answers the mentor's knowledge questions through a lookup that the caller supplies. A call's
 * questions are checked and normalised, compared with those already asked in the turn, and only
 * new ones are looked up, a few at a time. The answers are then merged into one short list that
 * names the questions behind each hit. A failed lookup counts as an unavailable answer and doesn't
 * fail the call.
 */
import { isFilledText, isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { limiter } from '#common/queues.ts'

const MOST_PER_CALL = 4
const MOST_PER_TURN = 6
const MOST_AT_ONCE = 3
const QUERY_LENGTH = 160
const MOST_MATCHES = 3
const MOST_ITEMS = 6
const TITLE_LENGTH = 160
const CONTENT_LENGTH = 1800

type Match = { title: string; content: string }
type Found = { status: 'available' | 'unavailable'; mode?: unknown; items: Match[] }

export type KnowledgeSearchResult = {
  /** "partial" when some of the questions failed. */
  status: 'available' | 'partial' | 'unavailable'
  mode: string
  queries: { query: string; status: Found['status']; matches: number }[]
  items: (Match & { matched_queries: string[] })[]
  /** The remaining number of questions in this turn. */
  remaining_queries: number
}

/**
 * Holds promises rather than results, so a question that is still being looked up is shared as
 * well.
 */
type Turn = { key: string; found: Map<string, Promise<Found>> }
type Lookup = (query: string, sessionId: string, signal: AbortSignal) => Promise<unknown>

/** Normalises a question for comparison. */
function foldOf(query: string): string {
  // NFKC comes first, as it turns full-width letters and marks into plain ones: `如何做ＩＰ？` becomes
  // `如何做ip`. The last trim removes a space that stood before the punctuation, as in `abc ?`.
  const folded = query
    .normalize('NFKC')
    .toLowerCase()
    .replace(/\s+/g, ' ')
    .replace(/[?？。!！]+$/, '')
    .trim()
  if (!folded) throw new Failure('知识查询内容无效')
  return folded
}

/** The distinct questions of a call by their normalised form, each in its first wording. */
function questionsOf({ query, queries }: PlainRecord): Map<string, string> {
  if (query !== undefined && queries !== undefined)
    throw new Failure('请用 query 或 queries 提供检索问题，不要同时提供。')
  // A single `query` is treated as a list of one; giving neither leaves an empty list, which is
  // refused.
  const given = queries ?? (query === undefined ? [] : [query])
  if (!Array.isArray(given) || given.length < 1 || given.length > MOST_PER_CALL)
    throw new Failure('一次请提供 1 至 4 个独立检索问题。')
  const questions = new Map<string, string>()
  for (const text of given) {
    const question = typeof text === 'string' ? text.trim() : ''
    if (!isFilledText(question, QUERY_LENGTH) || question.includes('\0'))
      throw new Failure('每个检索问题须为 1 至 160 字的简短问题。')
    const fold = foldOf(question)
    // Repeated questions within a call are dropped here, after the limit of four was applied to
    // the list as given.
    if (!questions.has(fold)) questions.set(fold, question)
  }
  return questions
}

function foundIn(answer: unknown): Found {
  const { status, mode, items } = isRecord(answer) ? answer : {}
  // Throwing is enough here: `search` turns it into an unavailable answer.
  if ((status !== 'available' && status !== 'unavailable') || !Array.isArray(items))
    throw new Failure('The answer is no list of knowledge')
  // Filtered before the cut to three, so empty pieces don't take the place of usable ones.
  const usable = items.filter(isRecord).filter(({ content }) => typeof content === 'string' && content.trim())
  return {
    status,
    mode,
    items: usable.slice(0, MOST_MATCHES).map(({ title, content }) => ({
      title: String(title ?? '知识片段').slice(0, TITLE_LENGTH),
      content: String(content).slice(0, CONTENT_LENGTH),
    })),
  }
}

/** Interleaves the hits, so that one question's can't crowd out another's. */
function merged(answers: readonly { query: string; found: Found }[]): KnowledgeSearchResult['items'] {
  // Keyed by the content with its white space evened out, so the same passage found twice is one
  // item, with the title and text of its first appearance.
  const items = new Map<string, KnowledgeSearchResult['items'][number]>()
  // Rank is the outer loop: with four questions of three hits each, the six places go to the four
  // best hits and two second ones, if all differ.
  for (let rank = 0; rank < MOST_MATCHES; rank++) {
    for (const { query, found } of answers) {
      const match = found.items[rank]
      if (!match) continue
      const identity = match.content.replace(/\s+/g, ' ').trim()
      const known = items.get(identity)
      if (!known) {
        // Once the list is full new passages are dropped, but the loops go on, so a listed item
        // still gains the other questions that found it.
        if (items.size < MOST_ITEMS) items.set(identity, { ...match, matched_queries: [query] })
      } else if (!known.matched_queries.includes(query)) known.matched_queries.push(query)
    }
  }
  return [...items.values()]
}

/**
 * Goes by each answer's status and not by its hits: an available answer without hits still counts
 * as available.
 */
function statusOf(answers: readonly { found: Found }[]): KnowledgeSearchResult['status'] {
  const available = answers.filter(({ found }) => found.status === 'available').length
  if (available === answers.length) return 'available'
  return available ? 'partial' : 'unavailable'
}

function modeOf(answers: readonly { found: Found }[]): string {
  const modes = new Set(answers.flatMap(({ found: { mode } }) => (typeof mode === 'string' ? [mode] : [])))
  // No mode at all gives `unknown`, one gives itself, and several different ones give `mixed`.
  const [only = 'unknown'] = modes
  return modes.size > 1 ? 'mixed' : only
}

/**
 * Searches the mentor's knowledge base, with a limited number of short questions per turn and a cache of their answers.
 */
export function createKnowledgeSearch(lookup: Lookup) {
  const turns = new Map<string, Turn>()
  // Created once, so the limit of three lookups at a time is shared by all sessions.
  const inTurn = limiter(MOST_AT_ONCE)
  // Compared by identity only: `clear` puts a new object here, and a search that was still waiting
  // for its slot then ends without a lookup.
  let epoch = {}

  function turnOf(sessionId: string, key: string): Turn {
    const known = turns.get(sessionId)
    if (known?.key === key) return known
    // Replaces the session's earlier turn, so both its cache and its count of questions start
    // again.
    const turn = { key, found: new Map() }
    turns.set(sessionId, turn)
    return turn
  }

  function search(query: string, sessionId: string, signal: AbortSignal): Promise<Found> {
    // Taken before queueing; the check inside the job compares it when the slot is free.
    const startedIn = epoch
    const work = inTurn(async () => {
      if (startedIn !== epoch) throw new Failure('导师连接已断开')
      if (signal.aborted) throw new Failure('检索已取消')
      return foundIn(await lookup(query, sessionId, signal))
    })
    // The promise handed out doesn't reject, so one failed question can't make `Promise.all` in
    // `execute` fail.
    return work.catch(() => ({ status: 'unavailable', items: [] }))
  }

  return {
    async execute(
      args: PlainRecord,
      { sessionId, turnKey, signal }: { sessionId: string; turnKey: string; signal: AbortSignal },
    ): Promise<KnowledgeSearchResult> {
      if (signal.aborted) throw new Failure('检索已取消')
      const questions = questionsOf(args)
      const { found } = turnOf(sessionId, turnKey)
      const fresh = [...questions].filter(([fold]) => !found.has(fold))
      // Counts only new questions. The refusal comes before any lookup starts, so a refused call
      // uses up nothing.
      if (found.size + fresh.length > MOST_PER_TURN)
        throw new Failure('本轮最多检索 6 个不同问题，请结合现有结果回答。')
      // Nothing waits between the count above and this line, so parallel calls of one turn can't
      // exceed the limit together. The promise is stored at once, and they share it.
      for (const [fold, query] of fresh) found.set(fold, search(query, sessionId, signal))

      // Keeps the order of the call and its own wording, even where the answer was cached under
      // another wording.
      const answers = await Promise.all(
        [...questions].map(async ([fold, query]) => ({
          query,
          found: (await found.get(fold)) ?? { status: 'unavailable' as const, items: [] },
        })),
      )
      // The remaining number is worked out after the waiting, so it includes questions that other
      // calls of the turn added meanwhile.
      return {
        status: statusOf(answers),
        mode: modeOf(answers),
        queries: answers.map(({ query, found: { status, items } }) => ({ query, status, matches: items.length })),
        items: merged(answers),
        remaining_queries: MOST_PER_TURN - found.size,
      }
    },
    /** Clears all turns; pending searches answer nothing. */
    clear() {
      epoch = {}
      turns.clear()
    },
  }
}
