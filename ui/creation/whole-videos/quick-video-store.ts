import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { storageKeys, withoutDataUrls } from '../model/projects/storage.ts'
import { mergeQuickVideoRun, parseQuickVideoRun, type QuickVideoRun } from '../model/requests/quick-video.ts'
import type { WorkflowState } from '../model/workflow/state.ts'

/** The one run of an account's project, where a kill of the program can't take it. */
export function quickVideoStore(storage: Pick<MirroredStorage, 'ready' | 'get' | 'set'>, owner: string) {
  const key = storageKeys.quickVideo(owner)
  return {
    async load(): Promise<QuickVideoRun | undefined> {
      try {
        await storage.ready
        return parseQuickVideoRun(JSON.parse(storage.get(key) ?? 'null'))
      } catch (cause) {
        throw new Error('无法读取一键生成记录，请检查本地存储', { cause })
      }
    },
    save: (run: QuickVideoRun) => storage.set(key, JSON.stringify(withoutDataUrls(run))),
  }
}

/** Lays a run over the workflow. */
export function layOver(update: (change: (state: WorkflowState) => WorkflowState) => void, run: QuickVideoRun): void {
  update(state => mergeQuickVideoRun(state, run))
  // Where that brought another source, everything made from the old one was dropped, and the run's own results with it.
  update(state => mergeQuickVideoRun(state, run))
}
