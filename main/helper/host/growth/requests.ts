import type { GrowthHostAsk, GrowthResultSpec } from '#common/agent/article-request.ts'
import type { Context } from '#common/agent/context.ts'
import type { LogEntry } from '#common/agent/events.ts'
import type { HostContext, HostEvents, HostServices } from '#platform/agent/contract.ts'

/** The agents that write articles. */
export const PRESET = 'morvia-wechat-growth'

/** Whether a stage checks or rewrites the wording, and nothing else. */
export const isAboutWording = (spec: GrowthResultSpec | undefined): boolean =>
  spec?.expression !== undefined || spec?.expressionSource !== undefined

/** How many refused answers a stage may have. Each attempt writes the whole answer anew, and costs as much. */
export const mostRefused = (spec: GrowthResultSpec | undefined): number => (isAboutWording(spec) ? 2 : 3)

const submissions = ['submit_content', 'submit_expression']

/** How many submissions of the model were refused, in the events from index `start` on. */
export function expressionSubmissionFailures(events: readonly LogEntry[], start: number): number {
  const calls = new Set<string>()
  let failures = 0
  for (const { type, data } of events.slice(start)) {
    if (type === 'tool/call' && submissions.includes(data.name)) calls.add(data.callId)
    if (type === 'tool/result' && data.message.isError && calls.has(data.message.toolCallId)) failures++
  }
  return failures
}

type GrowthServices = HostServices & {
  growthRequests: {
    /** What a conversation was last asked for. */
    of(sessionId: string): GrowthHostAsk | undefined
  }
}

/** The host's service and the agents' plugin are bundled apart: the runtime's context is all that they share. */
export const growthContext = (ctx: HostContext) => ctx as unknown as Context<GrowthServices, HostEvents>
