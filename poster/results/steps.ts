import { isSameList } from '../layers/index.ts'
import { isOpen, queryJobs } from '../protocol/index.ts'
import type { Item } from '../state/records.ts'
import type { Step } from '../state/scenes.ts'
import { clone, current, currentItem, key, openAttachmentDrafts, planState, readyItems, state } from '../state/state.ts'
import { render, toast } from '../view/index.ts'

/**
 * Takes the layers over from the editor as they stand. A change since the last time ends the choice to download the
 * posters without them. Returns whether there was one.
 */
export function takeLayers(): boolean {
  let hasChanged = false
  // Unfinished posters, too: they may be finished while the last step is shown.
  for (const item of current()?.items ?? []) {
    const { attachmentDraft: draft } = item
    if (!draft || isSameList(draft, item.attachments)) continue
    item.attachments = clone(draft)
    hasChanged = true
  }
  if (hasChanged) state.downloadOriginal = false
  return hasChanged
}

/** Sets the step. The last two start on a finished poster, since others have nothing to edit or to download. */
export function setStep(step: Step): void {
  if (step > 2 && currentItem()?.status !== 'ready') selectFirst(({ status }) => status === 'ready')
  if (step === 3) openAttachmentDrafts()
  if (step === 4) takeLayers()
  state.step = step
}

/** Opens a step, or shows why it isn't available yet. */
export function goStep(step: Step) {
  const result = current()
  const { preparing, confirming } = planState()
  if (step > 1 && !result) {
    if (!preparing && !confirming) return toast('先完成创作设置并生成海报。')
    state.step = 2
    return render()
  }
  if (step > 2 && !readyItems().length) return toast('还没有已完成的海报。')
  setStep(step)
  render()
  // Resumes polling, which stopped when the result was left.
  if (step === 2 && result && isOpen(result)) void queryJobs()
}

/** Selects the first matching item of the result. */
export function selectFirst(isWanted: (item: Item) => boolean): void {
  const index = current()?.items.findIndex(isWanted) ?? -1
  if (index >= 0) state.selected[key()] = index
}

function showDownload() {
  if (!readyItems().length) return toast('还没有已完成的图片。')
  goStep(4)
}

/** Opens the download step, with or without the user's layers, which are kept in any case. */
export function downloadWith(original: boolean): void {
  takeLayers()
  state.downloadOriginal = original
  showDownload()
}
