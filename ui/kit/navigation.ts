import type { NavigateFn, RouterHistory } from '@tanstack/react-router'
import { toast } from './notices/toasts.ts'

type Held = { history: RouterHistory; navigate: NavigateFn }
let router: Held | undefined
const holds = new Set<{ isHeld(): boolean; advice: string }>()

/** Stores the frame's router; called once, before anything is drawn. */
export function holdRouter(given: Held): void {
  router = given
  // The first of all blockers: refusing after another one has asked would come too late for what the user gave up there.
  given.history.block({
    enableBeforeUnload: false,
    blockerFn({ action }) {
      if (action === 'PUSH' || action === 'REPLACE') return false
      const held = [...holds].find(({ isHeld }) => isHeld())
      if (held) toast.info(held.advice)
      return held !== undefined
    },
  })
}

/** Whether a blocker would ask the user before unsaved changes are lost. */
const wouldAsk = () =>
  router?.history._getBlockers().some(({ enableBeforeUnload: asks }) => typeof asks === 'function' && asks()) === true

/** Navigates from outside the components, such as after a wait during which the page may have been remounted. */
export const navigate: NavigateFn = async options => {
  if (!router) throw new Error('页面尚未就绪')
  await router.navigate(options)
}

/** Runs the navigation blockers, as the router does before it navigates; false when one of them refuses. */
export async function mayLeave(path: string): Promise<boolean> {
  if (!router) return true
  const { history } = router
  const nextLocation = { ...history.location, href: path, pathname: path, search: '', hash: '' }
  for (const { blockerFn } of history._getBlockers()) {
    if (await blockerFn({ currentLocation: history.location, nextLocation, action: 'PUSH' })) return false
  }
  return true
}

/**
 * Refuses to go back or forward while that `wouldLose` work, and tells the user the `advice`. Returns a function that ends
 * this. A blocker that asks him stays in charge, unless it would have asked before: then it is about something else.
 */
export function holdBack(wouldLose: () => boolean, advice: string): () => void {
  const isAbove = wouldAsk()
  const hold = { isHeld: () => wouldLose() && (isAbove || !wouldAsk()), advice }
  holds.add(hold)
  return () => void holds.delete(hold)
}
