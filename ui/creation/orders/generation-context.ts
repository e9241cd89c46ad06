import { createContext, useContext } from 'react'
import type { GenerationJob, GenerationKind, GenerationRequest, JobProgress } from '#common/creation/jobs.ts'
import type { TextRange } from '#common/creation/voice.ts'
import type { QuickVideoStage } from '../model/requests/quick-video.ts'
import type { WorkflowState } from '../model/workflow/state.ts'

/** How the making of a whole video in one go stands. */
export type QuickState = { busy: boolean; stage: QuickVideoStage; message: string; progress?: JobProgress }

/** Everything that is ordered for the open project, one order at a time. */
export type CloudGeneration = {
  /** Orders one step; true once its job is bound to the workflow. `retry` looks an earlier order up first. */
  generate(kind: GenerationKind, options?: { remix?: boolean; retry?: boolean }): Promise<boolean>
  /** Whether an order from these settings has an outcome that nobody knows yet. */
  hasPendingOriginal(kind: GenerationKind, state: WorkflowState): boolean
  /** Whether a step is being ordered right now: a whole video has to wait for it. */
  isOrdering(): boolean
  /** Sends an order as it is. The overlay shows a portrait that has to be prepared first. */
  create(body: GenerationRequest, key: string): Promise<GenerationJob>
  /** Shows how the whole video stands, and keeps single steps from being ordered while it is busy. */
  setQuick(state: QuickState): void
  isQuickBusy(): boolean
  generateTitle(): void
  generatePreview(range?: TextRange): void
}

export const GenerationContext = createContext<CloudGeneration | null>(null)

/** What the screens order through; null outside `CloudGenerationProvider`. */
export const useGeneration = () => useContext(GenerationContext)
