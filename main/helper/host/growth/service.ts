import { type GrowthHostReceipt, validHostInput } from '#common/agent/article-request.ts'
import { Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { type HostIndexStore, openHostIndex } from './host-index.ts'
import { createOperations, type Operations } from './operations.ts'
import { growthContext } from './requests.ts'
import { createArticleStreams, streamsArticle } from './streams.ts'

export type GrowthHostService = { execute(input: unknown): Promise<GrowthHostReceipt> }

/**
 * Has agents write the stages of an article, each in a conversation of its own. A request is asked of a model once:
 * what became of it is read from the conversation's log, however often somebody wants to know.
 */
export function createGrowthHostService(ctx: HostContext, home: string): GrowthHostService {
  const inOrder = serialQueue()
  const streams = createArticleStreams()
  let opened: { index: HostIndexStore; operations: Operations } | null = null
  const latestOf = (sessionId: string) => opened?.index.latestOf(sessionId)

  async function open() {
    const index = await openHostIndex(home)
    opened = { index, operations: createOperations({ ctx, index, streams }) }
    return opened
  }

  growthContext(ctx).provide('growthRequests', () => ({ of: latestOf }))
  ctx.on('agent/assistant-stream', ({ agent, frame }) => {
    const record = latestOf(agent.session.id)
    if (record && !record.cancelRequested && streamsArticle(record.resultSpec)) streams.accept(record.key, frame)
  })

  return {
    execute: input =>
      inOrder(async () => {
        if (!validHostInput(input)) throw new Failure('文章任务参数无效')
        const { operations } = opened ?? (await open())
        return input.operation === 'ask' ? operations.ask(input) : operations[input.operation](input.key)
      }),
  }
}
