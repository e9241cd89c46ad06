import { QueryClient } from '@tanstack/react-query'
import { createHashHistory, createRouter, RouterProvider } from '@tanstack/react-router'
import { useLayoutEffect } from 'react'
import { holdRouter } from '#ui/kit/navigation.ts'
import { dropSecondPresses } from '#ui/kit/presses/second-presses.ts'
import { routeTree } from '../routes.tsx'
import { RootErrorView } from './error-views.tsx'
import { startResourceHandshake } from './resource-handshake.ts'

/**
 * The one router of the page. Routes live behind the "#": the main process trusts the page by its address without it.
 * A screen's code is fetched as soon as a link to it is pointed at or focused.
 */
export const router = createRouter({
  routeTree,
  history: createHashHistory(),
  context: { queryClient: new QueryClient() },
  // Values that no route knows are dropped from the address.
  search: { strict: true },
  defaultPreload: 'intent',
  defaultPreloadStaleTime: 0,
  // A new screen begins at its top, though the area that scrolls stays.
  scrollToTopSelectors: ['.work'],
  // A screen that fails leaves the frame around it standing.
  defaultErrorComponent: RootErrorView,
})
holdRouter(router)

declare module '@tanstack/react-router' {
  interface Register {
    router: typeof router
  }
}

/** A file that is dropped beside the place that takes it: the browser would open it in a window of its own. */
function refuse(event: DragEvent): void {
  const { dataTransfer, target } = event
  const isTaken = event.defaultPrevented || (target instanceof Element && target.matches('input[type="file"]'))
  if (isTaken || !dataTransfer?.types.includes('Files')) return
  event.preventDefault()
  dataTransfer.dropEffect = 'none'
}

/** Keeps the window to itself; returns how to stop. */
export function refuseStrayDrops(): () => void {
  const life = new AbortController()
  for (const type of ['dragover', 'drop'] as const) window.addEventListener(type, refuse, { signal: life.signal })
  return () => life.abort()
}

const isDrawn = () => Boolean(document.getElementById('root')?.childElementCount)

export function RendererRoot() {
  useLayoutEffect(() => startResourceHandshake(window.dovrelDesktop, isDrawn), [])
  useLayoutEffect(refuseStrayDrops, [])
  useLayoutEffect(dropSecondPresses, [])
  return <RouterProvider router={router} />
}
