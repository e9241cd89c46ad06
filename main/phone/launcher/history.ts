/*
 * Joins the stored launch receipts with the host's conversation list into the one answer the
 * phone's history view needs. readHistory asks the host for the list, then for the marks, and then
 * lets factsOf fill in what the list left open; the rest is computed in memory from these results,
 * and no receipt is changed. The receipts must already be loaded, which the launcher does before
 * it calls in here.
 */
import {
  isOrdinary,
  type LaunchHistory,
  type LaunchItem,
  type LaunchStatus,
  type PhoneConversation,
  personaOf,
} from '#common/phone/calls.ts'
import type { Host, ListedSession, SessionFacts } from './host.ts'
import { isSessionId } from './input.ts'
import type { LaunchRecord, Receipts } from './receipts.ts'

const MOST_ROWS = 100
const READ_AT_ONCE = 4
const LONGEST_TITLE = 80

/**
 * The two phases stored before an outcome is known both read as unknown, and the launcher takes
 * that status as its cue to look the request up.
 */
export const statusOf = ({ phase }: LaunchRecord): LaunchStatus =>
  phase === 'starting' || phase === 'sending' ? 'unknown' : phase

/** A conversation's title for the phone; null for one that is a path on this computer. */
export function titleOf(title: unknown): string | null {
  if (typeof title !== 'string' || /^(\/|~\/|[A-Za-z]:[\\/])/.test(title)) return null
  // Spreading splits by code point, so an emoji counts as one and is not cut in half at the limit.
  // An empty result becomes null.
  return [...title.replace(/[\0-\x1f\x7f-\x9f]/g, ' ')].slice(0, LONGEST_TITLE).join('') || null
}

const newest = <Row>(rows: readonly Row[], timeOf: (row: Row) => number) =>
  [...rows].sort((a, b) => timeOf(b) - timeOf(a)).slice(0, MOST_ROWS)

/** The facts about the listed conversations. Rows without an agent preset are completed by reading the conversation. */
async function factsOf(host: Host, sessions: readonly ListedSession[]): Promise<Map<string, SessionFacts>> {
  const facts = new Map(sessions.map(({ sessionId, projections }) => [sessionId, projections?.values ?? {}]))
  // The cut to the newest rows comes before the preset filter, so at most 100 conversations are
  // read, however long the list is.
  const unclear = newest(
    sessions.filter(session => isSessionId(session.sessionId) && isOrdinary(session)),
    ({ updatedAt }) => updatedAt,
  ).filter(({ sessionId }) => !facts.get(sessionId)?.agentPreset)
  // Reads go out in groups of four: ten unclear rows take rounds of 4, 4 and 2. One rejected read
  // fails the whole history.
  for (let at = 0; at < unclear.length; at += READ_AT_ONCE) {
    const read = unclear.slice(at, at + READ_AT_ONCE).map(async ({ sessionId }) => {
      const found = await host.projections(sessionId)
      // Null means missing or damaged; the facts from the list then stay.
      if (found) facts.set(sessionId, found.values)
    })
    await Promise.all(read)
  }
  return facts
}

/** The latest requests, the conversations that may take the next one, and the shared ones. */
export async function readHistory({ host, receipts }: { host: Host; receipts: Receipts }): Promise<LaunchHistory> {
  const sessions = await host.sessions()
  const marks = await host.marks()
  const facts = await factsOf(host, sessions)
  const byId = new Map(sessions.map(session => [session.sessionId, session]))
  const isArchived = (id: string) => marks?.archived.has(id) === true

  const items = newest([...receipts.records.values()], ({ createdAt }) => createdAt).map(
    (record): LaunchItem => ({
      id: record.key,
      status: statusOf(record),
      sessionId: record.created ? record.sessionId : null,
      persona: record.persona ?? personaOf(facts.get(record.sessionId)?.agentPreset),
      createdAt: record.createdAt,
      title: titleOf(facts.get(record.sessionId)?.title),
      sessionRunning: byId.get(record.sessionId)?.running ?? null,
    }),
  )

  const shown = sessions.flatMap((session): PhoneConversation[] => {
    const { sessionId, running = false, updatedAt } = session
    const { agentPreset, title } = facts.get(sessionId) ?? {}
    const persona = personaOf(agentPreset)
    if (!persona || !isSessionId(sessionId) || !isOrdinary(session) || isArchived(sessionId)) return []
    // Without marks the spread adds nothing, so the pinned field is absent instead of false.
    const pinned = marks && { pinned: marks.pinned.includes(sessionId) }
    return [{ sessionId, persona, title: titleOf(title), sessionRunning: running, updatedAt, ...pinned }]
  })
  const place = ({ sessionId, pinned }: PhoneConversation) =>
    pinned ? (marks?.pinned.indexOf(sessionId) ?? 0) : Number.MAX_SAFE_INTEGER
  // The sort is stable, so unpinned ones stay newest first.
  const conversations = newest(shown, ({ updatedAt }) => updatedAt).sort((a, b) => place(a) - place(b))

  const shared = [...receipts.shared].flatMap(([persona, { sessionId, initialized }]) =>
    initialized && !isArchived(sessionId) ? [[persona, { sessionId }] as const] : [],
  )
  return { items, conversations, shared: Object.fromEntries(shared) }
}
