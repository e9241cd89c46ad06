import type { LogEntry } from '../../../agent/events.ts'

const submissions = ['submit_content', 'submit_expression']

/** How many of the answers that were handed in since `start` have been refused. */
export function expressionSubmissionFailures(events: readonly LogEntry[], start: number): number {
  const calls = new Set<string>()
  let failures = 0
  for (const { type, data } of events.slice(start)) {
    if (type === 'tool/call' && submissions.includes(data.name)) calls.add(data.callId)
    if (type === 'tool/result' && data.message.isError && calls.has(data.message.toolCallId)) failures++
  }
  return failures
}
