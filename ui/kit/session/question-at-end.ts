import { Failure } from '#common/failure.ts'
import { getDesktopBridge } from '../desktop/bridge.ts'
import { toast } from '../notices/toasts.ts'
import { AFTER_ALL_SAVES, registerBeforeUpdateSave } from './before-update-saves.ts'

/** For work that the user can't discard on its screen. */
export const orRestart = '；不再需要时，重新启动软件后再检查更新'

/**
 * Asks before the window closes while that `losesWork`. The question doesn't say where the work is, so a user who stays
 * gets the `advice`. An update ends the program without asking the window, and is refused with the advice and `updating`:
 * last of all, or in this `order` among the saves. Returns a function that ends this.
 */
export function askAtEnd(
  losesWork: () => boolean,
  advice: string,
  updating = '，再重新检查更新',
  order = AFTER_ALL_SAVES,
): () => void {
  const ask = (event: Event) => losesWork() && event.preventDefault()
  const unregister = registerBeforeUpdateSave(async () => {
    if (losesWork()) throw new Failure(`${advice}${updating}`)
  }, order)
  const unsubscribe = getDesktopBridge().onStay?.(() => losesWork() && toast.info(advice, { isPublic: true }))
  window.addEventListener('beforeunload', ask)
  return () => {
    unregister()
    unsubscribe?.()
    window.removeEventListener('beforeunload', ask)
  }
}
