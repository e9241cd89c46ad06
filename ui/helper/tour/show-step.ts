/*
 * Runs a single step: builds the overlay's options from the step's entry and returns a function
 * that ends it all. On step 1 a timer replaces the description if the context is still absent. On
 * `helperStep` the overlay starts without cut-outs, and `handOver` watches the page until the
 * bridge accepts the tip; the overlay then keeps only its shade, and actions come back over the
 * bridge to the same `onAction`.
 */
import { helperStep, onboardingSteps } from '#common/agent/tour.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import logo from '#ui/kit/drawings/logo.svg?inline'
import { createOnboardingOverlay, type OverlayOptions, type TourAction } from './overlay.ts'
import '#ui/kit/parts/over/shade.css'
import './onboarding.css'

const CONTEXT_MS = 8000
/**
 * A refused or interrupted hand-over is tried again after this time, even if the page doesn't
 * change.
 */
const RETRY_MS = 500
const HELPER = '[data-onboarding="helper"]'

/** Shows one step. For the helper's step, the tip moves into the helper's own page as soon as that is ready. */
export function showStep(
  step: number,
  onAction: (action: TourAction) => unknown,
  isCurrent: () => boolean,
): () => void {
  const entry = onboardingSteps[step]
  if (!entry) return () => {}
  // Ties messages over the bridge to this showing; an action with another token is ignored.
  const token = crypto.randomUUID()
  const bridge = getDesktopBridge()
  const options: OverlayOptions = {
    ...entry,
    step,
    total: onboardingSteps.length,
    logo,
    ...(step === helperStep && { selectors: [] }),
  }
  let shown = true
  const overlay = createOnboardingOverlay(options, onAction)
  const unsubscribe = bridge.onBusinessHelperTourAction?.(input => {
    if (input.token === token && shown && isCurrent()) void onAction(input.action as TourAction)
  })
  const timer =
    step === 1 &&
    setTimeout(() => {
      if (document.querySelector('[data-onboarding="context"]')) return
      overlay.update({ ...options, status: '上下文暂时无法读取，可先继续引导，稍后从「我的 → 我的资料」重试。' })
    }, CONTEXT_MS)
  const stopHandOver = step === helperStep ? handOver() : null

  function handOver(): () => void {
    const area = document.querySelector<HTMLElement>(HELPER)
    const tell = (active: boolean) => bridge.setBusinessHelperTour({ token, active })
    let accepted = false
    let pending = false
    let interrupted = false
    let failed = false
    let retry: ReturnType<typeof setTimeout> | undefined

    async function check() {
      if (!shown || !bridge.setBusinessHelperTour) return
      const { onboardingReady, onboardingStatus } = document.querySelector<HTMLElement>(HELPER)?.dataset ?? {}
      // A menu or dialog hides the view and its tip: the tip is handed over again when the view is ready.
      if (onboardingReady !== 'true') {
        accepted = false
        interrupted = true
      }
      // Comes after the check above, so that a view hidden during a request still sets
      // `interrupted`.
      if (pending) return
      if (onboardingStatus === 'error') {
        // Shown once per failure. If the whole body is watched, each update is itself a change
        // that calls `check` again.
        if (!failed) overlay.update({ ...options, status: '生意帮手暂时无法打开，可先继续引导，稍后在这里重试。' })
        failed = true
        return
      }
      if (accepted || onboardingReady !== 'true') return
      pending = true
      interrupted = false
      const answer = await tell(true).catch(() => false)
      pending = false
      // The step has ended during the request, and the message sent at its end may have come
      // before the acceptance, so the tip is withdrawn once more.
      if (!shown || !isCurrent()) return void tell(false).catch(() => {})
      // The view may have been hidden and shown again during the request.
      accepted = answer && !interrupted
      if (accepted) overlay.update({ ...options, shellOnly: true, selectors: [HELPER] })
      else retry = setTimeout(check, RETRY_MS)
      failed = false
    }
    const watcher = new MutationObserver(check)
    watcher.observe(area ?? document.body, { childList: true, subtree: true, attributes: true })
    void check()
    return () => {
      watcher.disconnect()
      clearTimeout(retry)
      tell(false).catch(() => {})
    }
  }

  return () => {
    shown = false
    if (timer) clearTimeout(timer)
    unsubscribe?.()
    overlay.destroy()
    stopHandOver?.()
  }
}
