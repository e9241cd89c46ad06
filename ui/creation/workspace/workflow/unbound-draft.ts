import type { DovrelDesktop } from '#common/bridge/index.ts'
import { serialQueue } from '#common/queues.ts'
import { withoutDataUrls } from '../../model/projects/storage.ts'
import type { WorkflowState } from '../../model/workflow/state.ts'

type UnboundDraftNeeds = {
  userId: string
  bridge(): Partial<Pick<DovrelDesktop, 'readWorkflowDraft' | 'writeWorkflowDraft'>>
  read(): WorkflowState
  /** Merges a draft that could be read only late with the user's changes since, which win. */
  takeLate(record: unknown): void
}

/** The draft of the workflow without a project, which the main process stores in a file. */
export function createUnboundDraft({ userId, bridge, read, takeLate }: UnboundDraftNeeds) {
  const inOrder = serialQueue()
  let unread = false
  let owed = false
  let newest = 0

  const stored = async (): Promise<unknown> => bridge().readWorkflowDraft?.(userId)

  async function write(): Promise<void> {
    if (unread) {
      // Retries the failed read, so as not to overwrite the stored draft. The main process backs up what it can't read.
      const late = await stored().then(
        record => ({ record }),
        () => undefined,
      )
      unread = false
      if (late) takeLate(late.record)
    }
    owed = false
    try {
      await bridge().writeWorkflowDraft?.(userId, withoutDataUrls(read()))
    } catch (error) {
      owed = true
      throw error
    }
  }

  return {
    /** After a failed load, nothing is written until the user changes something. */
    async load(): Promise<unknown> {
      try {
        return await stored()
      } catch (error) {
        console.warn('工作草稿读取失败', error)
        unread = true
        return undefined
      }
    },
    isUnread: () => unread,

    /** Queues a write; only the newest of the queued ones is carried out. */
    save(): void {
      const mine = ++newest
      owed = true
      inOrder(() => (mine === newest ? write() : undefined)).catch(error => console.warn('桌面工作草稿保存失败', error))
    },

    /** Resolves once everything is written. */
    flush: () => inOrder(() => (owed ? write() : undefined)),
  }
}
