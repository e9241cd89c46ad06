import { randomUUID } from 'node:crypto'
import { bridgeEvents } from '#common/bridge/methods.ts'
import { isRecord } from '#common/checks.ts'
import { within } from '#common/waiting.ts'
import type { Window } from '#platform/shell/index.ts'

const PAGE_MS = 60_000

/** Asks the page to save its work before an update, one preparation at a time. */
export function createUpdatePreparation({ window }: { window(): Window | null }) {
  let rendererUpdateReady = false
  let pending: { id: string; finish(failure?: Error): void } | null = null

  return {
    /** The page has subscribed. It stays marked as ready after it unsubscribes. */
    pageIsReady() {
      rendererUpdateReady = true
    },

    /** Takes the page's answer; an answer to an earlier request is ignored. */
    answered(answer: unknown) {
      if (!pending || !isRecord(answer) || answer.id !== pending.id) return
      pending.finish(answer.error === true ? new Error('当前工作未能保存，请先保存后重试') : undefined)
    },

    async prepare(): Promise<void> {
      const target = window()
      if (!rendererUpdateReady || !target || target.closed) throw new Error('请等待客户端加载完成后重试')
      const id = randomUUID()
      const saved = new Promise<void>((resolve, reject) => {
        pending = { id, finish: failure => (failure ? reject(failure) : resolve()) }
        target.page.send(bridgeEvents.updatePrepare, id)
      })
      try {
        await within(PAGE_MS, saved, () => new Error('当前工作未能保存，请稍后重试'))
      } finally {
        if (pending?.id === id) pending = null
      }
    },
  }
}

export type UpdatePreparation = ReturnType<typeof createUpdatePreparation>
