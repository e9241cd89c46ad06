import { QueryClient } from '@tanstack/react-query'
import { createHashHistory, createRouter } from '@tanstack/react-router'
import { holdRouter } from '#ui/kit/navigation.ts'
import { routeTree } from '../routes.tsx'
import { RootErrorView } from './root-error-view.tsx'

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
