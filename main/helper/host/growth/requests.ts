import type { GrowthHostAsk, GrowthResultSpec } from '#common/agent/article-request.ts'
import type { Context } from '#common/agent/context.ts'
import type { LogEntry } from '#common/agent/events.ts'
import { messageOf } from '#common/failure.ts'
import type { HostContext, HostEvents, HostServices } from '#platform/agent/contract.ts'

/** The agents that write articles. */
export const PRESET = 'morvia-wechat-growth'

/** Whether a stage only checks or rewrites the wording. */
export const isAboutWording = (spec: GrowthResultSpec | undefined): boolean =>
  spec?.expression !== undefined || spec?.expressionSource !== undefined

/** The maximum number of refused answers per stage. Each attempt generates the whole answer again, at full cost. */
export const mostRefused = (spec: GrowthResultSpec | undefined): number => (isAboutWording(spec) ? 2 : 3)

const submissions = ['submit_content', 'submit_expression']

/** The number of refused submissions in the events from index `start` on. */
export function expressionSubmissionFailures(events: readonly LogEntry[], start: number): number {
  const calls = new Set<string>()
  let failures = 0
  for (const { type, data } of events.slice(start)) {
    if (type === 'tool/call' && submissions.includes(data.name)) calls.add(data.callId)
    if (type === 'tool/result' && data.message.isError && calls.has(data.message.toolCallId)) failures++
  }
  return failures
}

/** What a model is told of a refused submission. The first line is for the user, who reads it when the model gives up. */
export function refusalText(error: unknown, next: string): string {
  const { cause } = error instanceof Error ? error : {}
  return `未通过检查：${messageOf(error)}\n${cause instanceof Error ? `${cause.message}。` : ''}${next}`
}

/** The reason in such a text; undefined for any other. */
export const refusalReason = (text: string): string | undefined => /^未通过检查：(.+)\n/.exec(text)?.[1]

type GrowthServices = HostServices & {
  growthRequests: {
    /** The latest request of a conversation. */
    of(sessionId: string): GrowthHostAsk | undefined
  }
}

/** Shared through the runtime's context, because the host's service and the agents' plugin are separate bundles. */
export const growthContext = (ctx: HostContext) => ctx as unknown as Context<GrowthServices, HostEvents>
