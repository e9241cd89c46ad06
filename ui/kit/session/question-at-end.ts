import { Failure } from '#common/failure.ts'
import { AFTER_ALL_SAVES, registerBeforeUpdateSave } from './before-update-saves.ts'

/**
 * Asks before the window closes while that `losesWork`. An update ends the program without asking the window, so it is
 * refused with `advice`. Returns a function that ends this.
 */
export function askAtEnd(losesWork: () => boolean, advice: string): () => void {
  const ask = (event: Event) => losesWork() && event.preventDefault()
  const unregister = registerBeforeUpdateSave(async () => {
    if (losesWork()) throw new Failure(advice)
  }, AFTER_ALL_SAVES)
  window.addEventListener('beforeunload', ask)
  return () => {
    unregister()
    window.removeEventListener('beforeunload', ask)
  }
}
