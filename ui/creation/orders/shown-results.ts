import type { GenerationKind } from '#common/creation/jobs.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { sameCoverRequest } from '../model/templates/cover-requests.ts'
import { resultKinds, type WorkflowState } from '../model/workflow/state.ts'
import { checkableKinds, coverBodyOf, type PendingGenerationLedger } from './ledger.ts'
import { noticeOf } from './place-order.ts'

/**
 * Ends the orders whose results the workflow has got from the project, as when they were finished while the program
 * was closed. The answered function hears of every state; `ended` is called when an order was forgotten.
 */
export function watchShownResults(ledger: PendingGenerationLedger, ended: () => void) {
  let before: WorkflowState | undefined

  /** A cover that has just come ends the order that asks for the same. One that was there may be about to be replaced. */
  async function settleByRequest(state: WorkflowState): Promise<boolean> {
    const body = coverBodyOf(state)
    if (!body || !sameCoverRequest(state.artifacts.cover?.snapshot, body)) return false
    return ledger.settledMatching('cover', body).catch(() => {
      toast.error('生成失败', noticeOf('cover'))
      return false
    })
  }

  async function settle(kind: GenerationKind, state: WorkflowState, assetId: string, hasJustCome: boolean) {
    const hasEnded =
      (kind === 'cover' && hasJustCome && (await settleByRequest(state))) ||
      // An order that can't be looked up stays, and the user is offered to ask about it.
      (await ledger.settledByResult(kind, state, assetId).catch(() => false))
    if (hasEnded) ended()
  }

  return (state: WorkflowState): void => {
    for (const kind of checkableKinds) {
      const result = state.artifacts[resultKinds[kind]]
      const isNew = result?.id !== before?.artifacts[resultKinds[kind]]?.id
      if (isNew && result?.downloadable && !result.demo && !state.pendingJobs[kind])
        void settle(kind, state, result.id, before !== undefined)
    }
    before = state
  }
}
