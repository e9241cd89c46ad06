import type { GrowthHostAsk, GrowthResultSpec } from '#common/agent/article-request.ts'
import type { Context } from '#common/agent/context.ts'
import type { HostContext, HostEvents, HostServices } from '#platform/agent/index.ts'

/** The agents that write articles. */
export const PRESET = 'morvia-wechat-growth'

/** Whether a stage checks or rewrites the wording, and nothing else. */
export const isAboutWording = (spec: GrowthResultSpec | undefined): boolean =>
  spec?.expression !== undefined || spec?.expressionSource !== undefined

/** How many refused answers a stage may have. Each attempt writes the whole answer anew, and costs as much. */
export const mostRefused = (spec: GrowthResultSpec | undefined): number => (isAboutWording(spec) ? 2 : 3)

type GrowthServices = HostServices & {
  growthRequests: {
    /** What a conversation was last asked for. */
    of(sessionId: string): GrowthHostAsk | undefined
  }
}

/** The host's service and the agents' plugin are bundled apart: the runtime's context is all that they share. */
export const growthContext = (ctx: HostContext) => ctx as unknown as Context<GrowthServices, HostEvents>
