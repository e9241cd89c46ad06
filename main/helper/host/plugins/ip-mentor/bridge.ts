/*
 * Sends a request over the host's channel and waits for the message that answers it. Each request
 * has a random id in a table of pending ones, and it ends with the answer, an error, a timeout, a
 * cancellation or the loss of the channel. `dispose` ends the subscriptions and fails whatever
 * still waits.
 */
import { randomUUID } from 'node:crypto'
import { Failure } from '#common/failure.ts'
import { pendingTable } from '#common/queues.ts'
import type { HostChannel } from '../../channel.ts'

const WAIT_MS = 45_000

/** Has the main process fetch the mentor's rules and knowledge from the cloud, as the account of this host. */
export function createMentorBridge(channel: HostChannel) {
  const pending = pendingTable<unknown, string>(randomUUID)
  const lost = () => pending.failAll(new Failure('导师连接已断开'))
  const offs = [
    channel.onMessage(message => {
      if (message.kind !== 'mentor-resource-response') return
      const { requestId, value, error } = message
      if (error === undefined) pending.settle(requestId, value)
      else pending.fail(requestId, new Failure(error))
    }),
    channel.onLoss(lost),
  ]
  return {
    async request(operation: 'prepare' | 'search', text: string, sessionId: string, signal?: AbortSignal) {
      if (!channel.connected || signal?.aborted) throw new Failure('导师连接已断开或请求取消')
      const { id, answer } = pending.open({ timeoutMs: WAIT_MS, onTimeout: () => new Failure('知识检索超时') })
      const cancelled = () => pending.fail(id, new Failure('导师请求已取消'))
      // An already aborted signal raises no further event, hence the check at the start.
      signal?.addEventListener('abort', cancelled, { once: true })
      channel.send({ kind: 'mentor-resource', requestId: id, operation, text, sessionId }, error => {
        if (error) pending.fail(id, error)
      })
      // The listener goes however the request ends, as the caller's signal may live on.
      try {
        return await answer
      } finally {
        signal?.removeEventListener('abort', cancelled)
      }
    },
    dispose() {
      for (const off of offs) off()
      lost()
    },
  }
}
