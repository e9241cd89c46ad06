import { isRecord } from '#common/checks.ts'
import type { Host } from './host.ts'
import type { LaunchRecord } from './receipts.ts'

const MOST_PAGES = 8

/** Whether this is the message that a request's prompt became. */
const belongsTo = (key: string) => (message: unknown) =>
  isRecord(message) && isRecord(message.source) && message.source.kind === 'user' && message.source.rpcId === key

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** What a request's conversation says of it. "gone": there is none; "empty": there was nothing to send. */
export async function lookUp(host: Host, record: LaunchRecord): Promise<'gone' | 'empty' | 'found' | 'missing'> {
  const { key, sessionId, phase, sendRequested } = record
  const isOurs = belongsTo(key)
  const projections = await host.projections(sessionId)
  if (!projections) return 'gone'
  if (phase === 'starting' && sendRequested === false) return 'empty'
  const { values, asOfSeq: throughSeq } = projections
  const waiting = ['next-turn', 'next-step'].flatMap(queue => listOf(values.inbox?.[queue]))
  if (waiting.some(isOurs)) return 'found'

  let beforeSeq: number | undefined
  for (let page = 0; page < MOST_PAGES; page++) {
    const { records, hasMore } = await host.page(sessionId, {
      throughSeq,
      ...(beforeSeq !== undefined && { beforeSeq }),
    })
    const holds = records.some(
      ({ event: { type, data } }) =>
        (type === 'user/message' && isOurs(data)) ||
        (type === 'agent/inbox/spliced' && isRecord(data) && listOf(data.inserted).some(isOurs)),
    )
    if (holds) return 'found'
    beforeSeq = records[0]?.event.seq
    if (!hasMore || beforeSeq === undefined) break
  }
  return 'missing'
}
