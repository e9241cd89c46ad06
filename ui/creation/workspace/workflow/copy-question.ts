import { copyReplacementNeedsConfirm } from '../../model/workflow/changes.ts'
import { withFormerCopy } from '../../model/workflow/copy-history.ts'
import type { WorkflowState } from '../../model/workflow/state.ts'

type Change = (state: WorkflowState) => WorkflowState

type CopyQuestionNeeds = {
  read(): WorkflowState
  change(apply: Change): void
  /** A token for the current copy: it changes with every edit. */
  captureCopyDraft(): string
  /** Opens the question whether this text may replace the copy; null closes it. */
  show(text: string | null): void
  sayMovedOn(sentence: string): void
}

/** Replaces the copy by another text, after a confirmation if results would be lost. The former copy goes to the history. */
export function createCopyQuestion({ read, change, captureCopyDraft, show, sayMovedOn }: CopyQuestionNeeds) {
  let open: { apply: Change; baseline: string; resolve(replaced: boolean): void } | undefined

  function replace(apply: Change, baseline: string): boolean {
    const fits = baseline === captureCopyDraft()
    if (fits) change(state => withFormerCopy(apply(state), state.copy))
    else sayMovedOn('当前文案已变化，生成结果已保留，请重新选择使用')
    return fits
  }

  function answer(accepted: boolean): void {
    const asked = open
    if (!asked) return
    open = undefined
    show(null)
    asked.resolve(accepted && replace(asked.apply, asked.baseline))
  }

  return {
    answer,
    async request(text: string, apply: Change, baseline = captureCopyDraft()): Promise<boolean> {
      if (baseline !== captureCopyDraft() || !copyReplacementNeedsConfirm(read(), text)) return replace(apply, baseline)
      answer(false)
      return new Promise(resolve => {
        open = { apply, baseline, resolve }
        show(text)
      })
    },
  }
}
