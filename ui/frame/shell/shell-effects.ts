import { useRouter, useRouterState } from '@tanstack/react-router'
import { type RefObject, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { telemetry } from '#ui/kit/cloud/telemetry.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { screenViewNames } from './navigation.ts'

/** Reports the start of the program and the screens that the user opens. */
export function useShellTelemetry(userId: string | undefined, path: string): void {
  useEffect(() => {
    telemetry.setSubject(userId ?? '')
    if (userId) telemetry.track({ name: 'app_open' })
    return () => void telemetry.flush()
  }, [userId])
  useEffect(() => {
    if (userId && path !== '/business-helper') {
      telemetry.track({ name: 'screen_view', screen: screenViewNames[path] ?? 'other' })
    }
  }, [userId, path])
}

/** Opens screens on the business helper's request, unless work is running. */
export function useHelperRequests(shellBusy: boolean, onLeave: () => void): void {
  const router = useRouter()
  // biome-ignore lint/correctness/useExhaustiveDependencies: `onLeave` only sets state.
  useEffect(() => {
    const desktop = getDesktopBridge()
    const stopContext = desktop.onOpenMyContext?.(() => {
      if (shellBusy) return void toast.info('请等待当前创作完成后再打开上下文')
      onLeave()
      void router.navigate({ to: '/my-context', search: {} })
    })
    const stopCompanion = desktop.onOpenCompanion?.(({ view, topicId, batchId }) => {
      if (shellBusy) return void toast.info('请等待当前创作完成后再打开内容日历')
      void router.navigate({ to: '/ip-companion/$view', params: { view }, search: { topic: topicId, batch: batchId } })
    })
    return () => {
      stopContext?.()
      stopCompanion?.()
    }
  }, [shellBusy, router])
}

/**
 * Preloads the console's code once the first screen is idle. It has more chunks than any other screen: preloading when
 * its link is hovered would be too late for the click.
 */
export function useConsoleBeforehand(): void {
  const router = useRouter()
  useEffect(() => {
    const wait = requestIdleCallback(() => void router.preloadRoute({ to: '/ai-customer' }))
    return () => cancelIdleCallback(wait)
  }, [router])
}

const narrowWindow = '(width <= 900px)'
const onWindowWidth = (listener: () => void) => {
  const query = matchMedia(narrowWindow)
  query.addEventListener('change', listener)
  return () => query.removeEventListener('change', listener)
}
export const useNarrowWindow = (): boolean =>
  useSyncExternalStore(onWindowWidth, () => matchMedia(narrowWindow).matches)

/** True for the first 500 ms after mounting; the onboarding tour waits until then. */
export function useInitializing(): boolean {
  const [initializing, setInitializing] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setInitializing(false), 500)
    return () => clearTimeout(timer)
  }, [])
  return initializing
}

/**
 * Moves the focus to a new screen's heading. The heading may appear later than the screen, and can't take the focus
 * while the work area is `held`. A focus that the screen, a dialog or the user has set meanwhile is kept.
 */
export function useHeadingFocus(work: RefObject<HTMLElement | null>, held: boolean): void {
  const path = useRouterState({ select: ({ resolvedLocation }) => resolvedLocation?.pathname })
  const servedPath = useRef<string>(undefined)
  useEffect(() => {
    const area = work.current
    if (!area || held || servedPath.current === path) return
    servedPath.current = path
    const before = document.activeElement
    if (area.contains(before) || before?.closest('[role$="dialog"]:not([data-state="closed"])')) return

    const offer = () => {
      const now = document.activeElement
      if (now !== before && now !== document.body) return changes.disconnect()
      // A screen in an iframe has its heading in there.
      const heading = area.querySelector<HTMLElement>('h1, :scope > .face > h2, iframe')
      if (!heading) return
      changes.disconnect()
      if (heading.localName !== 'iframe') heading.tabIndex = -1
      heading.focus({ preventScroll: true })
    }
    const changes = new MutationObserver(offer)
    changes.observe(area, { subtree: true, childList: true })
    offer()
    return () => changes.disconnect()
  }, [work, path, held])
}
