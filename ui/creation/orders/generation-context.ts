import { createContext, useContext } from 'react'
import type { GenerationJob, GenerationKind, GenerationRequest } from '#common/creation/jobs.ts'
import type { TextRange } from '#common/creation/voice.ts'
import type { Store } from '#ui/kit/store.ts'
import type { WorkflowState } from '../model/workflow/state.ts'
import type { GenerationState, QuickState } from './state.ts'

/** Everything that is ordered for the open project, one order at a time. */
export type CloudGeneration = {
  store: Store<GenerationState>
  /** Orders one step; true once its job is bound to the workflow. `retry` looks an earlier order up first. */
  generate(kind: GenerationKind, options?: { remix?: boolean; retry?: boolean }): Promise<boolean>
  /** Whether an order from these settings has an end that nobody knows yet. */
  hasPendingOriginal(kind: GenerationKind, state: WorkflowState): boolean
  /** Whether a step is being ordered right now: a whole video has to wait for it. */
  isOrdering(): boolean
  /** Sends an order as it is. The overlay shows when a portrait has to be made ready first. */
  create(body: GenerationRequest, key: string): Promise<GenerationJob>
  /** Shows how a whole video stands, and keeps single steps from being ordered while it is busy. */
  setQuick(state: QuickState): void
  generateTitle(): void
  generatePreview(range?: TextRange): void
}

export const CloudGenerationContext = createContext<CloudGeneration | null>(null)

/** What the open project's steps are ordered through; null outside `CloudGenerationProvider`. */
export const useGeneration = () => useContext(CloudGenerationContext)
