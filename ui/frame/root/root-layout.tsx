import { QueryClientProvider } from '@tanstack/react-query'
import { lazyRouteComponent, useRouter } from '@tanstack/react-router'
import { Suspense, useEffect } from 'react'
import { LoadingFace } from '#ui/kit/parts/index.ts'
import { SessionProvider } from '../session/session-provider.tsx'
import { UpdateDialog } from '../update/update-dialog.tsx'
import { loadHomeScreen } from './screens.tsx'

/** The sign-in screen needs none of it: it is loaded while that one is on the screen. */
const Workbench = lazyRouteComponent(async () => {
  const [workbench] = await Promise.all([import('./workbench.tsx'), loadHomeScreen()])
  return workbench
}, 'Workbench')

/** Another account or session mounts everything inside the session provider anew; an update goes on over it. */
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
