/*
 * Replaces the copy with a newly written one, holding the workflow's text task from start to end.
 * The draft is captured before anything is awaited, and the answer is applied only if the copy is
 * still the one that it was written for.
 */
import { cleanBridgeError } from '#common/failure.ts'
import { replaceCopy } from '#ui/creation/model/workflow/changes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  buildCopyRevisionRequest,
  copyIntentForSource,
  KEPT_IN_HISTORY,
  keepInHistory,
  revisionReading,
  type TextWork,
} from '../requests/index.ts'

/** Has the copy written anew, or fetches the revision that was left open. Answers whether a text has come. */
export async function reviseCopy(work: TextWork, notes: string): Promise<boolean> {
  const { workflow } = work
  const release = workflow.acquireTextTask()
  // Another text task is running; nothing is said, and there is nothing to release.
  if (!release) return false
  try {
    const { copy, copyIntent, copyGeneration, copyUseContext } = workflow.read()
    const token = workflow.captureCopyDraft()
    const conditions = copyIntent ?? (copyGeneration && copyIntentForSource(copyGeneration))
    const pending = revisionReading(await work.openRequest())
    // An open request goes out again just as it was, and `notes` are then ignored. For a new one,
    // an unset `copyUseContext` counts as true.
    const { path, body, kind } = pending ?? buildCopyRevisionRequest(conditions, copy, notes, copyUseContext !== false)
    const { text } = await work.write(path, body, kind, {
      operation: 'revision',
      baseline: copy,
      keep: answer => keepInHistory(work, answer),
    })
    // If an open request was made for copy A and the copy is B by now, its text stays in the
    // history only. For a new request this catches edits made during the wait.
    if ((pending?.baseline ?? copy) !== workflow.read().copy) toast.info(KEPT_IN_HISTORY)
    else await workflow.requestCopyReplacement(text, now => replaceCopy(now, text, { copyIntent: conditions }), token)
    return true
  } catch (error) {
    toast.error(cleanBridgeError(error, '文案生成失败'))
    return false
  } finally {
    release()
  }
}
