/*
 * Turns the message channel to the main process into a promise-based read. A request and its
 * answer are matched by requestId in a table of pending reads, and a read ends by answer, error,
 * timeout, cancellation or loss of the channel, whichever comes first.
 */
import { Failure } from '#common/failure.ts'
import { pendingTable } from '#common/queues.ts'
import type { HostChannel } from '../../channel.ts'

const WAIT_MS = 15_000

type BusinessContext = { categories: unknown; brandAssets: unknown }

/** Asks the main process for the account's business context, anew at every call. */
export function createContextBridge(channel: HostChannel) {
  const pending = pendingTable<BusinessContext>()
  // Used for a lost channel and for disposal, so waiting reads fail at once instead of running
  // into their timeout.
  const lost = () => pending.failAll(new Failure('桌面连接已断开'))
  const offs = [
    channel.onMessage(message => {
      if (message.kind !== 'context-response') return
      if (message.error || !message.context) pending.fail(message.requestId, new Failure('上下文暂时无法读取'))
      else pending.settle(message.requestId, message.context)
    }),
    channel.onLoss(lost),
  ]
  return {
    async read(signal: AbortSignal): Promise<BusinessContext> {
      if (!channel.connected || signal.aborted) throw new Failure('桌面连接已断开或请求已取消')
      // Opened before sending, so the answer finds its entry.
      const { id, answer } = pending.open({ timeoutMs: WAIT_MS, onTimeout: () => new Failure('上下文读取超时') })
      const cancelled = () => pending.fail(id, new Failure('上下文请求已取消'))
      signal.addEventListener('abort', cancelled, { once: true })
      channel.send({ kind: 'context', requestId: id }, error => {
        if (error) pending.fail(id, error)
      })
      try {
        return await answer
      } finally {
        signal.removeEventListener('abort', cancelled)
      }
    },
    dispose() {
      for (const off of offs) off()
      lost()
    },
  }
}
