import { formatContext } from '#common/format-context.ts'
import type { AssemblyInput, HostContext } from '#platform/agent/contract.ts'
import { processChannel } from '../../channel.ts'
import { withContext } from '../../prompt-contexts.ts'
import { createContextBridge } from './bridge.ts'

const CONTEXT = 'morvia:my-context'
const unreadable = '“上下文”读取失败。此前资料可能已经修改，请勿继续依赖旧资料；必要时请用户重新提供。'

export const name = 'morvia-my-context'
export const inject = ['systemPrompt'] as const

/** Tells every agent of the account what its user last saved about the business. */
export function apply(ctx: HostContext, _?: unknown, channel = processChannel()): void {
  const bridge = createContextBridge(channel)
  ctx.effect(() => () => bridge.dispose(), 'morvia: latest user context')
  ctx.on('system-prompt/assemble', async (_assembly, input: AssemblyInput & { morviaPinnedContext?: true }, next) => {
    const assembled = await next()
    // Whoever brings a snapshot of its own gets no second, maybe newer one.
    if (input.morviaPinnedContext === true) return assembled
    const text = await bridge
      .read(input.signal)
      .then(formatContext)
      .catch(() => unreadable)
    return withContext(assembled, CONTEXT, text)
  })
}
