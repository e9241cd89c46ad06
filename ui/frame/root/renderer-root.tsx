import { QueryClient } from '@tanstack/react-query'
import { createHashHistory, createRouter, RouterProvider } from '@tanstack/react-router'
import { useLayoutEffect } from 'react'
import { holdRouter } from '#ui/kit/navigation.ts'
import { leaveField } from '#ui/kit/parts/index.ts'
import { dropSecondPresses } from '#ui/kit/presses/second-presses.ts'
import { keepPageUnmarked } from '#ui/kit/presses/select-all.ts'
import { keepNumbersFromWheel } from '#ui/kit/presses/wheel.ts'
import { routeTree } from '../routes.tsx'
import { RootErrorView } from './error-views.tsx'
import { startResourceHandshake } from './resource-handshake.ts'

// Registered before the router's own listener, which asks the screens for unsaved changes: leaving a field may save them,
// or make some.
window.addEventListener('beforeunload', leaveField, { capture: true })

/**
 * The page's single router. Routes live behind the "#", because the main process recognises the page by its URL
 * without the hash. A screen's code is preloaded when a link to it is hovered or focused.
 */
export const router = createRouter({
  routeTree,
  history: createHashHistory(),
  context: { queryClient: new QueryClient() },
  // Search parameters that no route declares are removed from the URL.
  search: { strict: true },
  defaultPreload: 'intent',
  defaultPreloadStaleTime: 0,
  // A new screen starts at its top, although the scrolling element stays the same.
  scrollToTopSelectors: ['.work'],
  // When a screen fails, the frame around it stays.
  defaultErrorComponent: RootErrorView,
})
holdRouter(router)

declare module '@tanstack/react-router' {
  interface Register {
    router: typeof router
  }
}

const isDrawn = () => Boolean(document.getElementById('root')?.childElementCount)

export function RendererRoot() {
  useLayoutEffect(() => startResourceHandshake(window.dovrelDesktop, isDrawn), [])
  useLayoutEffect(dropSecondPresses, [])
  useLayoutEffect(keepNumbersFromWheel, [])
  useLayoutEffect(keepPageUnmarked, [])
  return <RouterProvider router={router} />
}
