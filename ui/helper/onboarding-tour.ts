import { toast } from '#ui/kit/notices/toasts.ts'

export type OnboardingTour = {
  /** A step is on the screen, so the rest of the window is out of reach. */
  active: boolean
  /** The user fills in the business context as part of the tour. */
  editing: boolean
  open(): void
  continue(): void
}

/** The new user's first walk through the program. It has no steps yet and says so. */
export function useOnboardingTour(_state: { busy: boolean; loading: boolean; initializing: boolean }): OnboardingTour {
  return { active: false, editing: false, open: () => void toast.info('新手引导即将开放'), continue: () => {} }
}
