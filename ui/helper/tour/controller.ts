import { onboardingSteps } from '#common/agent/tour.ts'
import { isRecord, isWhole } from '#common/checks.ts'
import { createStore } from '#ui/kit/store.ts'
import type { TourAction } from './overlay.ts'

export type OnboardingProgress = { step: number; status: 'paused' | 'skipped' | 'completed' }

const statuses: readonly unknown[] = ['paused', 'skipped', 'completed']
const keyOf = (userId: string) => `morvia:onboarding:1:${encodeURIComponent(userId)}`

/** The user's stored progress; null if the tour was never started. */
export function readProgress(userId: string): OnboardingProgress | null {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(keyOf(userId)) ?? 'null')
    const isValid =
      isRecord(stored) && isWhole(stored.step, 0, onboardingSteps.length - 1) && statuses.includes(stored.status)
    return isValid ? (stored as OnboardingProgress) : null
  } catch {
    return null
  }
}

export function writeProgress(userId: string, progress: OnboardingProgress): void {
  try {
    localStorage.setItem(keyOf(userId), JSON.stringify(progress))
  } catch {
    // Harmless: the tour starts once more.
  }
}

type TourState = { owner: string; step: number; phase: 'idle' | 'navigation' | 'tour' | 'editing' }

/** The controller's dependencies. `key` changes with the account's session. */
type TourSurroundings = {
  session(): { key: string; userId: string | null }
  /** Whether a task is running. */
  busy(): boolean
  loading(): boolean
  path(): string
  navigate(path: string): Promise<void>
  read(userId: string): OnboardingProgress | null
  write(userId: string, progress: OnboardingProgress): void
  tell(kind: 'info' | 'error', text: string): void
  /** Focuses the first field of the business context. */
  focusContext(): void
}

export type TourController = ReturnType<typeof createTourController>

/** Controls the tour's steps. After each wait, a session or navigation that has changed cancels the step. */
export function createTourController(around: TourSurroundings) {
  const store = createStore<TourState>({ owner: '', step: 0, phase: 'idle' })
  let navigation = 0
  let navigating = false
  let before: TourState | null = null
  /** The session in which the tour has been started or skipped, so that it doesn't start automatically again. */
  let settled = ''

  const key = () => around.session().key
  /** The state of the current session; idle if the stored one belongs to an earlier session. */
  function state(): TourState {
    const current = store.read()
    return current.owner === key() ? current : { owner: key(), step: 0, phase: 'idle' }
  }
  const set = (step: number, phase: TourState['phase']) => store.set({ owner: key(), step, phase })
  function save(step: number, status: OnboardingProgress['status']) {
    const { userId } = around.session()
    if (userId) around.write(userId, { step, status })
  }
  function stopNavigation() {
    navigation++
    navigating = false
    before = null
  }

  async function move(step: number): Promise<void> {
    const target = onboardingSteps[step]
    if (!target || navigating || around.busy() || around.loading() || !around.session().userId) return
    const owner = key()
    const mine = ++navigation
    const earlier = state()
    before = earlier
    navigating = true
    set(earlier.step, 'navigation')
    const counts = () => owner === key() && mine === navigation
    try {
      await around.navigate(target.path)
      if (!counts()) return
      if (around.path() === target.path) {
        save(step, 'paused')
        set(step, 'tour')
      } else store.set(earlier)
    } catch {
      if (!counts()) return
      store.set(earlier)
      around.tell('error', '页面暂时无法打开，请重试或跳过引导')
    } finally {
      if (mine === navigation) {
        navigating = false
        before = null
      }
    }
  }

  function end(status: OnboardingProgress['status']) {
    const { step } = state()
    stopNavigation()
    save(step, status)
    set(step, 'idle')
  }

  return {
    store,
    state,
    move,

    /** Resets the tour after a change of session. */
    restart() {
      stopNavigation()
      set(0, 'idle')
    },

    async act(action: TourAction): Promise<void> {
      const { step, owner } = state()
      if (store.read().owner !== owner) return
      if (action === 'skip') return end('skipped')
      if (around.busy() || around.loading()) return
      if (action === 'edit') {
        if (step !== 1) return
        save(1, 'paused')
        set(1, 'editing')
        return around.focusContext()
      }
      if (action === 'previous') return move(Math.max(0, step - 1))
      if (step === onboardingSteps.length - 1) end('completed')
      else await move(step + 1)
    },

    interrupt() {
      if (state().phase === 'tour') end('paused')
    },

    /** Whether to start the tour automatically for a new user. */
    mayStart(): boolean {
      const { userId } = around.session()
      if (!userId || settled === key()) return false
      if (around.read(userId)) settled = key()
      return settled !== key()
    },
    start() {
      settled = key()
      save(0, 'paused')
      set(0, 'tour')
    },

    async open(): Promise<void> {
      if (around.busy()) return around.tell('info', '请等待当前任务完成后再查看引导')
      settled = key()
      const { userId } = around.session()
      const progress = userId ? around.read(userId) : null
      await move(progress?.status === 'paused' ? progress.step : 0)
    },

    contextSaved(owner: unknown) {
      const { phase, step } = state()
      if (owner === key() && phase === 'editing' && step === 1) void move(2)
    },
    /** The user has cancelled leaving the business context: restores the previous state. */
    navigationCancelled(owner: unknown) {
      const earlier = before
      if (owner !== key() || earlier?.owner !== owner) return
      stopNavigation()
      store.set(earlier)
    },
  }
}
