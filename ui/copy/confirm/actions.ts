import { flag, listOf, number, recordOf, text } from '#common/cloud/answers/shapes.ts'
import { heartfeltLayoutForText } from '#common/heartfelt/lines.ts'
import { defaultHeartfeltOptions } from '#common/heartfelt/options.ts'
import { type ReadSession, signedIn } from '#ui/creation/cloud/account.ts'
import { replaceCopy } from '#ui/creation/model/workflow/changes.ts'
import type { WorkspaceOperations } from '#ui/creation/workspace/projects/projects.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  buildCopyRevisionRequest,
  type CopyWorkflow,
  copyIntentForSource,
  KEPT_IN_HISTORY,
  leaveInHistory,
  reportNoText,
  revisionReading,
  type TextGeneration,
  type TextWork,
} from '../requests/index.ts'

/** Has the copy revised, or fetches the result of a pending revision. Returns whether its text has come. */
export async function reviseCopy(work: TextWork, notes: string): Promise<boolean> {
  const { workflow } = work
  const release = workflow.acquireTextTask()
  if (!release) return false
  try {
    const { copy, copyIntent, copyGeneration, copyUseContext } = workflow.read()
    const token = workflow.captureCopyDraft()
    const conditions = copyIntent ?? (copyGeneration && copyIntentForSource(copyGeneration))
    const pending = revisionReading(await work.openRequest())
    const { path, body, kind } = pending ?? buildCopyRevisionRequest(conditions, copy, notes, copyUseContext !== false)
    const answer = await work.write(path, body, kind, {
      operation: 'revision',
      baseline: copy,
      keep: written => leaveInHistory(work, written),
    })
    if (!answer) return false
    const { text } = answer
    if ((pending?.baseline ?? copy) !== workflow.read().copy) toast.info(KEPT_IN_HISTORY)
    else await workflow.requestCopyReplacement(text, now => replaceCopy(now, text, { copyIntent: conditions }), token)
    return true
  } catch (error) {
    await reportNoText(work, error, '文案生成失败')
    return false
  } finally {
    release()
  }
}

export type LegalCheckReport = {
  original_text: string
  /** The copy with every risky wording replaced. */
  reviewed_text: string
  issues: readonly { risk: string; original: string; reason: string; replacement: string }[]
  change_count: number
  /** Both copies, cut into matching segments. */
  segments: readonly { original: string; replacement: string; changed: boolean }[]
}

/** A report, and the token of the copy that it is about. */
export type LegalCheck = { report: LegalCheckReport; token: string }

const isReport = recordOf({
  original_text: text,
  reviewed_text: text,
  change_count: number,
  issues: listOf(recordOf({ risk: text, original: text, reason: text, replacement: text })),
  segments: listOf(recordOf({ original: text, replacement: text, changed: flag })),
})

export async function checkCopy(workflow: CopyWorkflow, run: TextGeneration['run']): Promise<LegalCheck | undefined> {
  const { copy } = workflow.read()
  if (!copy.trim()) return void toast.error('请先输入文案')
  const token = workflow.captureCopyDraft()
  const answer = await run('review', copy)
  if (!answer) return undefined
  if (!isReport(answer.review)) return void toast.error('检查结果不完整，请重试')
  return { report: answer.review as LegalCheckReport, token }
}

/** `stale`: the copy has changed since it was checked. */
export async function applyReview(workflow: CopyWorkflow, { report, token }: LegalCheck) {
  if (workflow.read().copy.trim() !== report.original_text) {
    toast.error('文案已变化，请重新检查')
    return 'stale'
  }
  const copy = report.reviewed_text
  return (await workflow.requestCopyReplacement(copy, state => replaceCopy(state, copy), token)) ? 'applied' : 'kept'
}

type HeartfeltNeeds = Pick<WorkspaceOperations, 'selectMode' | 'flush' | 'patchDraft'> & {
  session: ReadSession
  open(): Promise<void>
}

/**
 * Begins a heartfelt video of its own with the copy. The new project remounts the page, and this step would soon switch
 * back to a project of its own kind: so the page is left at once.
 */
export async function beginHeartfeltVideo(text: string, needs: HeartfeltNeeds): Promise<void> {
  const { session, patchDraft, open } = needs
  const own = (await signedIn(session)).bind({ selectMode: needs.selectMode, flush: needs.flush })
  await own.selectMode('heartfelt', true)
  const project = await own.flush()
  if (project?.mode !== 'heartfelt') throw new Error('项目创建失败')
  const heartfelt = { ...defaultHeartfeltOptions(), ...heartfeltLayoutForText(text), text, confirmedText: text }
  patchDraft({ heartfelt }, project.id)
  await open()
}
