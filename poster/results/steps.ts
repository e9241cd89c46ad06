import { isOpen, queryJobs } from '../protocol/index.ts'
import type { Item } from '../state/records.ts'
import type { Step } from '../state/scenes.ts'
import { current, currentItem, key, openAttachmentDrafts, planState, readyItems, state } from '../state/state.ts'
import { render, toast } from '../view/index.ts'

/** Goes to a step, or says why it can't be reached yet. */
export function goStep(step: Step) {
  const result = current()
  const { preparing, confirming } = planState()
  if (step > 1 && !result) {
    if (!preparing && !confirming) return toast('先完成创作设置并生成海报。')
    state.step = 2
    return render()
  }
  if (step > 2 && !readyItems().length) return toast('还没有已完成的海报。')
  if (step > 2 && currentItem()?.status !== 'ready') selectFirst(({ status }) => status === 'ready')
  if (step === 3) openAttachmentDrafts()
  state.step = step
  render()
  // Following ends when a result is left, and what runs has gone on in the cloud.
  if (step === 2 && result && isOpen(result)) void queryJobs()
}

/** Selects the first item of the result for which this is true. */
export function selectFirst(isWanted: (item: Item) => boolean): void {
  const index = current()?.items.findIndex(isWanted) ?? -1
  if (index >= 0) state.selected[key()] = index
}

function showDownload() {
  if (!readyItems().length) return toast('还没有已完成的图片。')
  goStep(4)
}

/** Goes on to saving with the user's own layers, or without them. The layers stay. */
export function downloadWith(original: boolean): void {
  state.downloadOriginal = original
  showDownload()
}
