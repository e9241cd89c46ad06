import type { PlainRecord } from '#common/checks.ts'
import type { GenerationKind, JobProgress } from '#common/creation/jobs.ts'
import type { QuickVideoStage } from '../model/requests/quick-video.ts'

/** How the making of a whole video in one go stands. */
export type QuickState = { busy: boolean; stage: QuickVideoStage; message: string; progress?: JobProgress }

/** What a job under way says of itself. */
export type TrackedJob = { id: string; snapshot: PlainRecord; progress?: JobProgress }

export type PreviewPhase = 'idle' | 'submitting' | 'tracking' | 'unsubmitted' | 'uncertain' | 'failed' | 'done'

/** What the screens see of the orders. */
export type GenerationState = {
  /** The steps that are being ordered at this moment. */
  ordering: readonly GenerationKind[]
  /** A line about each step's job. */
  status: Partial<Record<GenerationKind, string>>
  /** Whether that line says why the job can't be asked about just now. */
  unreachable: Partial<Record<GenerationKind, boolean>>
  jobs: Partial<Record<GenerationKind, TrackedJob>>
  /** The effects that are ordered or made are other music on a finished video. */
  remix: boolean
  /** A portrait is beautified on this machine before its effects are ordered. */
  preparingPortrait: boolean
  quick: QuickState
  preview: { phase: PreviewPhase; message: string }
  /** Grows when an open order was forgotten or became known. */
  ledgerChanges: number
}

export const initialGenerationState: GenerationState = {
  ordering: [],
  status: {},
  unreachable: {},
  jobs: {},
  remix: false,
  preparingPortrait: false,
  quick: { busy: false, stage: 'voice', message: '' },
  preview: { phase: 'idle', message: '' },
  ledgerChanges: 0,
}
