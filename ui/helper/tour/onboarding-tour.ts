import { useRouter } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { onboardingSteps } from '#common/agent/tour.ts'
import { isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { createTourController, readProgress, type TourController, writeProgress } from './controller.ts'

type OnboardingTour = {
  /** A step is shown, and blocks the rest of the window. */
  active: boolean
  /** The user fills in the business context as part of the tour. */
  editing: boolean
  open(): void
  continue(): void
}

const START_MS = 350
const openThings = '[role="dialog"], [role="alertdialog"], [role="menu"][data-state="open"]'

/** The onboarding tour for new users. The overlay's code is loaded on demand. */
export function useOnboardingTour(flags: { busy: boolean; loading: boolean; initializing: boolean }): OnboardingTour {
  const session = useSession()
  const router = useRouter()
  const path = router.state.location.pathname
  const key = accountKey(session)
  const latest = useLatest({ ...flags, key, userId: session.user?.id ?? null })

  const made = useRef<TourController>(null)
  made.current ??= createTourController({
    session: () => latest.current,
    busy: () => latest.current.busy,
    loading: () => latest.current.loading,
    path: () => router.state.location.pathname,
    navigate: to => router.navigate({ to, search: {} }),
    read: readProgress,
    write: writeProgress,
    tell: (kind, text) => void toast[kind](text),
    focusContext: () => requestAnimationFrame(() => document.getElementById('context-name')?.focus()),
  })
  const tour = made.current
  useStore(tour.store)
  const { phase, step } = tour.state()
  const { busy, loading, initializing } = flags

  // biome-ignore lint/correctness/useExhaustiveDependencies: restarts when the session changes
  useEffect(() => tour.restart(), [key])

  // biome-ignore lint/correctness/useExhaustiveDependencies: tries to start again when one of these changes
  useEffect(() => {
    if (!isDesktopShell() || busy || loading || initializing || path !== '/' || phase !== 'idle') return
    if (!tour.mayStart()) return
    const timer = setTimeout(() => {
      if (!document.querySelector(openThings)) tour.start()
    }, START_MS)
    return () => clearTimeout(timer)
  }, [key, busy, loading, initializing, path, phase])

  const isThere = path === onboardingSteps[step]?.path
  useEffect(() => {
    // A step that can't be shown, as the user has gone to another page, would block the window without a tip.
    if (phase === 'tour' && (busy || !isThere)) tour.interrupt()
  }, [busy, isThere, phase, tour])

  const isShown = phase === 'tour' && isThere
  // biome-ignore lint/correctness/useExhaustiveDependencies: ends the step when the session changes
  useEffect(() => {
    if (!isShown) return
    let ended = false
    let end = () => {}
    import('./show-step.ts').then(
      ({ showStep }) => {
        if (!ended) end = showStep(step, tour.act, () => latest.current.key === key)
      },
      () => tour.interrupt(),
    )
    return () => {
      ended = true
      end()
    }
  }, [isShown, step, key])

  useEffect(() => {
    const ownerOf = (event: Event) => (event as CustomEvent<{ owner?: unknown }>).detail?.owner
    const saved = (event: Event) => tour.contextSaved(ownerOf(event))
    const cancelled = (event: Event) => tour.navigationCancelled(ownerOf(event))
    document.addEventListener('morvia:context-saved', saved)
    document.addEventListener('morvia:context-navigation-cancelled', cancelled)
    return () => {
      document.removeEventListener('morvia:context-saved', saved)
      document.removeEventListener('morvia:context-navigation-cancelled', cancelled)
    }
  }, [tour])

  return {
    active: phase === 'tour',
    editing: phase === 'editing',
    open: () => void tour.open(),
    continue: () => void tour.move(2),
  }
}
