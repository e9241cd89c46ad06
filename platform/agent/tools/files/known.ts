import type { Lines, LogEvent } from '#common/agent/events.ts'
import { showsWhole } from '../../loop/history.ts'
import { digestOf } from '../text.ts'

/** Whether the lines that were read are all of a file's. */
function areAll(read: readonly Lines[]): boolean {
  let next = 1
  for (const { from, to } of read.toSorted((a, b) => a.from - b.from)) if (from <= next) next = Math.max(next, to + 1)
  return read.some(({ of }) => next > of)
}

/**
 * Whether the model of a conversation knows the whole of a file with these bytes: it has written the file, or has read it
 * to its end and still has that text in its context. Null: it lacks a part, or the file was changed outside since.
 */
export function knowledgeOf(events: readonly LogEvent[], path: string, bytes: Uint8Array): 'written' | 'read' | null {
  let digest = digestOf(bytes)
  let read: Lines[] = []
  let isRead = false
  for (const event of events.toReversed()) {
    if (event.type !== 'file/known' || event.data.path !== path || event.data.digest !== digest) continue
    const { lines, was, callId } = event.data
    if (was) {
      digest = was
      read = []
    } else if (!lines) return 'written'
    else if (showsWhole(events, callId)) read.push(lines)
    isRead ||= areAll(read)
  }
  // Not earlier: a file that it has written may have been read again since.
  return isRead ? 'read' : null
}
