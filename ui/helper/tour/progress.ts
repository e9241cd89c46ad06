import { onboardingSteps } from '#common/agent/tour.ts'
import { isRecord, isWhole } from '#common/checks.ts'

export type OnboardingProgress = { step: number; status: 'paused' | 'skipped' | 'completed' }

const statuses: readonly unknown[] = ['paused', 'skipped', 'completed']
const keyOf = (userId: string) => `morvia:onboarding:1:${encodeURIComponent(userId)}`

/** How far a user has come; null for one who has never seen the tour. */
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
    // The tour then starts once more, which does no harm.
  }
}
