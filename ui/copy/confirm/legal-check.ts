import { flag, listOf, number, recordOf, text } from '#common/cloud/answers/shapes.ts'
import { replaceCopy } from '#ui/creation/model/workflow/changes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import type { CopyWorkflow, TextGeneration } from '../requests/index.ts'

export type LegalCheckReport = {
  original_text: string
  /** The copy with every risky wording replaced. */
  reviewed_text: string
  issues: readonly { risk: string; original: string; reason: string; replacement: string }[]
  change_count: number
  /** Both copies in pieces, in their order. */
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

/** `stale`: the report is about a copy that isn't there any more. */
export async function applyReview(workflow: CopyWorkflow, { report, token }: LegalCheck) {
  if (workflow.read().copy.trim() !== report.original_text) {
    toast.error('文案已变化，请重新检查')
    return 'stale'
  }
  const copy = report.reviewed_text
  return (await workflow.requestCopyReplacement(copy, state => replaceCopy(state, copy), token)) ? 'applied' : 'kept'
}
