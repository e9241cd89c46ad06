/*
 * Puts the account's current business context into the system prompt whenever one is assembled.
 * The handler lets the rest of the assembly finish, asks the main process over the channel,
 * formats the answer and adds it under a fixed name. If the read fails, a warning takes its place,
 * so the turn goes on without the model relying on older data.
 */
import { Failure } from '#common/failure.ts'
import { formatContext } from '#common/format-context.ts'
import { pendingTable } from '#common/queues.ts'
import type { AssemblyInput, HostContext } from '#platform/agent/contract.ts'
import { type HostChannel, processChannel } from '../../channel.ts'
import { withContext } from '../../prompt-contexts.ts'

/**
 * Also the longest that an unanswered request can hold up the assembly of a prompt.
 */
const WAIT_MS = 15_000

type BusinessContext = { categories: unknown; brandAssets: unknown }

/** Requests the account's business context from the main process, uncached. */
export function createContextBridge(channel: HostChannel) {
  const pending = pendingTable<BusinessContext>()
  const lost = () => pending.failAll(new Failure('桌面连接已断开'))
  const offs = [
    channel.onMessage(message => {
      if (message.kind !== 'context-response') return
      // An answer without a context counts as a failure, so a read doesn't resolve to nothing.
      if (message.error || !message.context) pending.fail(message.requestId, new Failure('上下文暂时无法读取'))
      else pending.settle(message.requestId, message.context)
    }),
    channel.onLoss(lost),
  ]
  return {
    async read(signal: AbortSignal): Promise<BusinessContext> {
      // An already aborted signal fires no further abort event, so the listener below would miss
      // it and the read would last until its timeout.
      if (!channel.connected || signal.aborted) throw new Failure('桌面连接已断开或请求已取消')
      const { id, answer } = pending.open({ timeoutMs: WAIT_MS, onTimeout: () => new Failure('上下文读取超时') })
      const cancelled = () => pending.fail(id, new Failure('上下文请求已取消'))
      signal.addEventListener('abort', cancelled, { once: true })
      channel.send({ kind: 'context', requestId: id }, error => {
        if (error) pending.fail(id, error)
      })
      try {
        return await answer
      } finally {
        // The signal can outlive this read; without the removal, listeners would pile up on it.
        signal.removeEventListener('abort', cancelled)
      }
    },
    dispose() {
      for (const off of offs) off()
      lost()
    },
  }
}

const CONTEXT = 'morvia:my-context'
/**
 * Tells the model to distrust what it saw earlier, since older context may still stand in the
 * conversation.
 */
const unreadable = '“上下文”读取失败。此前资料可能已经修改，请勿继续依赖旧资料；必要时请用户重新提供。'

export const name = 'morvia-my-context'
export const inject = ['systemPrompt'] as const

/** Adds the user's latest business context to the prompt of every agent. */
export function apply(ctx: HostContext, _?: unknown, channel = processChannel()): void {
  const bridge = createContextBridge(channel)
  // Ties the bridge to the plugin's lifetime: the effect's cleanup unsubscribes from the channel
  // and fails reads still waiting.
  ctx.effect(() => () => bridge.dispose(), 'morvia: latest user context')
  ctx.on('system-prompt/assemble', async (_assembly, input: AssemblyInput & { morviaPinnedContext?: true }, next) => {
    // Awaited outside the catch below, so an error from the rest of the assembly is passed on and
    // not mistaken for an unreadable context.
    const assembled = await next()
    // Requests with their own snapshot get no second, possibly newer one.
    if (input.morviaPinnedContext === true) return assembled
    // A failure in formatContext ends in the same warning as a failed read.
    const text = await bridge
      .read(input.signal)
      .then(formatContext)
      .catch(() => unreadable)
    // An entry already present under this name is replaced, not doubled.
    return withContext(assembled, CONTEXT, text)
  })
}
