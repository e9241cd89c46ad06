import type { NavigateFn, RouterHistory } from '@tanstack/react-router'
import { toast } from './notices/toasts.ts'

type Held = { history: RouterHistory; navigate: NavigateFn }
let router: Held | undefined
const holds = new Set<{ wouldLose(): boolean; advice: string }>()

/** Stores the frame's router; called once, before anything is drawn. */
export function holdRouter(given: Held): void {
  router = given
  // The first of all blockers: a user whom another one has asked, and who leaves, must not be held back after that.
  given.history.block({
    enableBeforeUnload: false,
    blockerFn: ({ action }) => action !== 'PUSH' && action !== 'REPLACE' && isHeldBack(given.history),
  })
}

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
 * Refuses to go back or forward while that `wouldLose` work, and tells the user the `advice`. A blocker that asks him stays
 * in charge. Returns a function that ends this.
 */
export function holdBack(wouldLose: () => boolean, advice: string): () => void {
  const hold = { wouldLose, advice }
  holds.add(hold)
  return () => void holds.delete(hold)
}

function isHeldBack(history: RouterHistory): boolean {
  const held = [...holds].find(({ wouldLose }) => wouldLose())
  const isAsked = () =>
    history._getBlockers().some(({ enableBeforeUnload: asks }) => typeof asks === 'function' && asks())
  if (!held || isAsked()) return false
  toast.info(held.advice)
  return true
}
