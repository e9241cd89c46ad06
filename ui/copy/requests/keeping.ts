import { cleanBridgeError } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import type { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { historyWith, openingOf } from '#ui/creation/model/workflow/copy-history.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import type { WorkflowOperations } from '#ui/creation/workspace/workflow/workflow-store.ts'
import type { TextAnswer } from './ledger.ts'

/** The dependencies for keeping a paid text in the open project, and in the history of all projects. */
export type Keeper = {
  workflow: Pick<WorkflowOperations, 'read' | 'update'>
  /** Resolves once the project's draft would survive a kill. */
  flush(): Promise<unknown>
} & Pick<typeof cloudApi, 'copyHistory' | 'saveCopyHistory'>

export const KEPT_IN_HISTORY = '生成结果已保留在历史中，当前文案保持不变'

export const PROJECT_LEFT = '文案已生成，请回到原项目查询结果'

/**
 * Persists a paid text in its project. Fails when another project is open, so that the request stays pending and the
 * text can be fetched again.
 */
export async function keepInProject(
  { workflow, flush }: Pick<Keeper, 'workflow' | 'flush'>,
  change: Partial<WorkflowState>,
): Promise<void> {
  const before = workflow.read()
  workflow.update(change)
  if (workflow.read() === before) throw new Error(PROJECT_LEFT)
  await flush()
}

type WrittenText = Pick<TextAnswer, 'id' | 'text'>

export const keepInHistory = (keeper: Pick<Keeper, 'workflow' | 'flush'>, written: WrittenText): Promise<void> =>
  keepInProject(keeper, { copyHistory: historyWith(keeper.workflow.read(), written) })

/** Moves run one after another, also for screens that are gone: two at once would save the same entries twice. */
const oneMoveAtATime = serialQueue()

/**
 * Moves the project's own history to the cloud, entry by entry, where all projects show it. Returns why it has stopped,
 * or an empty text; what is left moves the next time.
 */
export const moveHistory = (
  { workflow, flush, copyHistory, saveCopyHistory }: Keeper,
  isWanted: () => boolean = () => true,
): Promise<string> =>
  oneMoveAtATime(async () => {
    try {
      if (workflow.read().copyHistory.length === 0 || !isWanted()) return ''
      // An entry stays here after its save when the answer was lost, or the project was closed meanwhile.
      const saved = new Set((await copyHistory()).items.map(({ content }) => content))
      for (const { id, title, content } of workflow.read().copyHistory) {
        if (!isWanted()) break
        if (!saved.has(content)) await saveCopyHistory(content, openingOf(title, 160))
        saved.add(content)
        workflow.update(state => ({ ...state, copyHistory: state.copyHistory.filter(entry => entry.id !== id) }))
        await flush()
      }
      return ''
    } catch (error) {
      return `本机旧文案迁移未完成：${cleanBridgeError(error, '本机旧文案迁移失败')}`
    }
  })

/** Puts a text into the history of all projects. It is safe in this one before that. */
export async function leaveInHistory(keeper: Keeper, written: WrittenText): Promise<void> {
  await keepInHistory(keeper, written)
  void moveHistory(keeper)
}
