import type { QueryClient } from '@tanstack/react-query'
import { createRootRouteWithContext, HeadContent } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import icon from '#ui/kit/brand/morvia-app-icon.png'
import { isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { NotFoundView } from './not-found-view.tsx'
import { RootErrorView } from './root-error-view.tsx'
import { RootLayout } from './root-layout.tsx'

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

/** In the program's window the head stays the entry page's; a browser tab shows each route's title. */
function RootShell({ children }: { children: ReactNode }) {
  return (
    <>
      {!isDesktopShell() && <HeadContent />}
      {children}
    </>
  )
}
