import { useMemo } from 'react'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import type { WorkflowOperations } from '#ui/creation/workspace/workflow/workflow-store.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { useSession } from '#ui/kit/session/session-context.ts'
import type { OpenRequest } from './intents.ts'
import type { TextAnswer, TextCall } from './ledger.ts'
import { readOpenRequest, requestTextOnce } from './text-once.ts'

export type CopyWorkflow = Pick<
  WorkflowOperations,
  'read' | 'update' | 'acquireTextTask' | 'captureCopyDraft' | 'requestCopyReplacement'
>

/** What the rules of a screen need to have a copy written for the open project. */
export type TextWork = {
  /** Empty while nobody is signed in. */
  userId: string
  workflow: CopyWorkflow
  write: TextCall
  openRequest(): Promise<OpenRequest | undefined>
  /** Resolves once the project's draft would survive a kill. */
  flush(): Promise<unknown>
}

type Keeper = Pick<TextWork, 'flush'> & { workflow: Pick<CopyWorkflow, 'read' | 'update'> }

export function useTextWork(): TextWork {
  const { user, generation } = useSession()
  const userId = user?.id ?? ''
  const { read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement } = useWorkflow()
  return useMemo(() => {
    const once = requestTextOnce(userId, generation)
    return {
      userId,
      workflow: { read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement },
      async write(...request) {
        // A request never reaches the disk before the draft that it was made from.
        await workspaceActions.flush()
        return once(...request)
      },
      openRequest: () => readOpenRequest(userId),
      flush: workspaceActions.flush,
    }
  }, [userId, generation, read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement])
}

export const KEPT_IN_HISTORY = '生成结果已保留在历史中，当前文案保持不变'

export const PROJECT_LEFT = '文案已生成，请回到原项目查询结果'

/**
 * Puts a paid text where a kill can't take it. A project that has been left takes no change: then this fails, so that
 * the request stays open and the text can be fetched again.
 */
export async function keepInProject({ workflow, flush }: Keeper, change: Partial<WorkflowState>): Promise<void> {
  const before = workflow.read()
  workflow.update(change)
  if (workflow.read() === before) throw new Error(PROJECT_LEFT)
  await flush()
}

/** Puts a text first in the project's own history, from where the history dialog takes it to the cloud. */
export function keepInHistory(work: Keeper, { id, text }: Pick<TextAnswer, 'id' | 'text'>): Promise<void> {
  const entry = { id, title: openingOf(text), content: text, createdAt: new Date().toISOString() }
  const others = work.workflow.read().copyHistory.filter(older => older.id !== id)
  return keepInProject(work, { copyHistory: [entry, ...others] })
}

/** The first `most` UTF-16 units, without half an emoji at their end. */
export const openingOf = (text: string, most = 30) => text.slice(0, most).replace(/[\ud800-\udbff]$/, '')
