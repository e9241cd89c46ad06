import type { AnyRouter } from '@tanstack/react-router'

/** Asks whoever holds back navigation, just as the router does before one. */
export async function mayLeave({ history }: AnyRouter, path: string): Promise<boolean> {
  const nextLocation = { ...history.location, href: path, pathname: path, search: '', hash: '' }
  for (const { blockerFn } of history._getBlockers()) {
    if (await blockerFn({ currentLocation: history.location, nextLocation, action: 'PUSH' })) return false
  }
  return true
}
