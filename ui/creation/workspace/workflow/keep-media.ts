/*
 * Hands the media of each workflow state it is called with to the desktop bridge, without waiting
 * for the copies; a failure is logged and reported.
 */
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { workflowMediaItems } from '../../model/projects/digital.ts'
import type { WorkflowState } from '../../model/workflow/state.ts'

type KeeperNeeds = {
  userId: string
  bridge(): Partial<Pick<DovrelDesktop, 'archiveProjectMedia'>>
  sayIncomplete(sentence: string): void
}

/** Copies the media of a project to this machine as they come up; each is tried once. */
export function createMediaKeeper({ userId: ownerId, bridge, sayIncomplete }: KeeperNeeds) {
  const tried = new Set<string>()
  return (state: WorkflowState): void => {
    const { archiveProjectMedia } = bridge()
    if (!archiveProjectMedia) return
    for (const item of workflowMediaItems(state)) {
      if (tried.has(item.assetId)) continue
      // Marked before the copy ends, so that a call in the meantime doesn't start it again. A
      // failed item stays marked for this keeper's lifetime.
      tried.add(item.assetId)
      archiveProjectMedia({ ownerId, ...item }).catch(error => {
        console.warn('工程媒体本地备份未完成', error)
        sayIncomplete('部分工程媒体未能保存在本机，请检查网络后重新打开工程重试')
      })
    }
  }
}
