import type { JobProgress } from '#common/creation/jobs.ts'
import type { QuickVideoStage } from '../model/requests/quick-video.ts'

/** How far a whole video is, for the overlay and for everything that must wait for it. */
export type QuickVideoState = { busy: boolean; stage: QuickVideoStage; message: string; progress?: JobProgress }

/** What making a whole video needs of the single steps: the two exclude each other. */
export type QuickVideoHost = {
  /** Takes over at once, not with the next drawing: a single step asks before it begins. */
  setQuick(state: QuickVideoState): void
  /** Whether a single step is being ordered. */
  isOrdering(): boolean
  /** A portrait is made ready on this machine before the effects are ordered. */
  setPortraitPreparing(preparing: boolean): void
}
