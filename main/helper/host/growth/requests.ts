import type { GrowthHostAsk } from '#common/agent/article-request.ts'
import type { Context } from '#common/agent/context.ts'
import type { HostContext, HostEvents, HostServices } from '#platform/agent/index.ts'

/** The agents that write articles. */
export const PRESET = 'morvia-wechat-growth'

type GrowthServices = HostServices & {
  growthRequests: {
    /** What a conversation was last asked for. */
    of(sessionId: string): GrowthHostAsk | undefined
  }
}

/** The host's service and the agents' plugin are bundled apart: the runtime's context is all that they share. */
export const growthContext = (ctx: HostContext) => ctx as unknown as Context<GrowthServices, HostEvents>
