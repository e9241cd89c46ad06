import { wasAdmitted } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import type { Host } from './host.ts'
import type { LaunchRecord } from './receipts.ts'

const MOST_PAGES = 8

/** Whether this waiting message is the one that a request's prompt became. */
const belongsTo = (key: string) => (message: unknown) =>
  isRecord(message) && isRecord(message.source) && message.source.kind === 'user' && message.source.rpcId === key

/** What a request's conversation says of it. "gone": there is none; "empty": there was nothing to send. */
export async function lookUp(host: Host, record: LaunchRecord): Promise<'gone' | 'empty' | 'found' | 'missing'> {
  const { key, sessionId, phase, sendRequested } = record
  const projections = await host.projections(sessionId)
  if (!projections) return 'gone'
  if (phase === 'starting' && sendRequested === false) return 'empty'
  const { values, asOfSeq: throughSeq } = projections
  const waiting = ['next-turn', 'next-step'].flatMap(queue => values.inbox?.[queue] ?? [])
  if (waiting.some(belongsTo(key))) return 'found'

  let beforeSeq: number | undefined
  for (let page = 0; page < MOST_PAGES; page++) {
    const { records, hasMore } = await host.page(sessionId, { throughSeq, beforeSeq })
    const events = records.map(({ event }) => event)
    if (wasAdmitted(events, key)) return 'found'
    beforeSeq = events[0]?.seq
    if (!hasMore || beforeSeq === undefined) break
  }
  return 'missing'
}
