import { randomUUID } from 'node:crypto'
import type { MediaOperation } from '#common/agent/media.ts'
import { Failure } from '#common/failure.ts'
import { pendingTable } from '#common/queues.ts'
import type { Execution } from '#platform/agent/contract.ts'
import type { HostChannel } from '../../channel.ts'

/** The time limit of a request, including its wait in the queue: generating a video takes long. */
const WAIT_MS = 12 * 60 * 1000

export const cancelled = () => new Failure('请求已取消；已提交的生成任务仍可按原方案查询')

/** The part of a tool call's context that the bridge needs. */
export type Caller = Pick<Execution, 'signal'> & { agent?: { session?: { id?: string } } }

/** Forwards media operations to the main process. Never retries: a second request could be a second order. */
export function createMediaBridge(channel: HostChannel) {
  const pending = pendingTable<unknown, string>(randomUUID)
  const lost = () => pending.failAll(new Failure('桌面连接已断开；请用原方案查询任务，勿重复生成'))
  const offs = [
    channel.onMessage(message => {
      if (message.kind === 'media-response') pending.settle(message.requestId, message.result)
    }),
    channel.onLoss(lost),
  ]

  return {
    async request(operation: MediaOperation, args: object, { signal, agent }: Caller): Promise<unknown> {
      const sessionId = agent?.session?.id
      if (!sessionId || !channel.connected || signal.aborted)
        throw new Failure('生成工具需要当前账号的活动对话与桌面连接')
      const giveUp = () => {
        if (channel.connected) channel.send({ kind: 'media-cancel', requestId: id })
        return cancelled()
      }
      const { id, answer } = pending.open({ timeoutMs: WAIT_MS, onTimeout: giveUp })
      const aborted = () => pending.fail(id, giveUp())
      signal.addEventListener('abort', aborted, { once: true })
      channel.send({ kind: 'media', requestId: id, sessionId, operation, args }, error => {
        if (error) pending.fail(id, error)
      })
      try {
        return await answer
      } finally {
        signal.removeEventListener('abort', aborted)
      }
    },
    dispose() {
      for (const off of offs) off()
      lost()
    },
  }
}
