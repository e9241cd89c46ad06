import { type QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { createRootRouteWithContext, HeadContent, lazyRouteComponent, useRouter } from '@tanstack/react-router'
import { type ReactNode, Suspense, useEffect } from 'react'
import icon from '#ui/kit/brand/morvia-app-icon.png'
import { isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { LoadingFace } from '#ui/kit/parts/index.ts'
import { SessionProvider } from '../session/session-provider.tsx'
import { UpdateDialog } from '../update/update-dialog.tsx'
import { NotFoundView, RootErrorView } from './error-views.tsx'
import { loadHomeScreen } from './screens.tsx'

const description = 'Morvia AI桌面内容创作工作台'

export const rootRoute = createRootRouteWithContext<{ queryClient: QueryClient }>()({
  head: () => ({
    meta: [
      { charSet: 'utf-8' },
      { name: 'viewport', content: 'width=device-width, initial-scale=1' },
      { title: 'Morvia AI' },
      { name: 'description', content: description },
      { name: 'author', content: 'MORVIA AI AGENT' },
      { property: 'og:type', content: 'website' },
      { name: 'twitter:card', content: 'summary_large_image' },
    ],
    links: [{ rel: 'icon', type: 'image/png', href: icon }],
  }),
  shellComponent: RootShell,
  component: RootLayout,
  notFoundComponent: NotFoundView,
  errorComponent: RootErrorView,
})

/** In the program's window the entry page's head is kept; a browser tab shows each route's title. */
function RootShell({ children }: { children: ReactNode }) {
  return (
    <>
      {!isDesktopShell() && <HeadContent />}
      {children}
    </>
  )
}

/** The sign-in screen needs none of this, so it is loaded while that screen is shown. */
const Workbench = lazyRouteComponent(async () => {
  const [workbench] = await Promise.all([import('./workbench.tsx'), loadHomeScreen()])
  return workbench
}, 'Workbench')

/**
 * Another account or session remounts everything inside the session provider; the update dialog lies outside and stays.
 */
export function RootLayout() {
  const { queryClient } = useRouter().options.context
  useEffect(() => {
    const wait = requestIdleCallback(() => void Workbench.preload?.(), { timeout: 200 })
    return () => cancelIdleCallback(wait)
  }, [])
  return (
    <QueryClientProvider client={queryClient}>
      <UpdateDialog />
      <SessionProvider>
        <Suspense fallback={<LoadingFace />}>
          <Workbench />
        </Suspense>
      </SessionProvider>
    </QueryClientProvider>
  )
}
