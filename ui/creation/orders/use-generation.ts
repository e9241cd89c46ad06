import type { GenerationKind } from '#common/creation/jobs.ts'
import { useStore } from '#ui/kit/store.ts'
import { orderErrorOf } from '../model/requests/jobs.ts'
import { useWorkflow } from '../workspace/workflow.tsx'
import { type CloudGeneration, useGeneration } from './generation-context.ts'

function useProvided(sentence: string): CloudGeneration {
  const generation = useGeneration()
  if (!generation) throw new Error(sentence)
  return generation
}

/** One step of the open project: ordering it, and how that stands. */
export function useCloudGeneration(kind: GenerationKind) {
  const generation = useProvided('useCloudGeneration must be used within CloudGenerationProvider')
  const { state } = useWorkflow()
  const { quick, ordering, status } = useStore(generation.store)
  const isOrdering = ordering.includes(kind)
  const busy = quick.busy || isOrdering || Boolean(state.pendingJobs[kind])
  return {
    /** True once a job is bound to the workflow: a new one, or that of the order whose end wasn't known. */
    generate: () => generation.generate(kind, { retry: true }),
    /** Puts the current music on the finished video. */
    remix: () => generation.generate('effects', { remix: true }),
    /** There is an order from the present settings whose end isn't known: `generate` looks it up. */
    pendingOriginal: generation.hasPendingOriginal(kind, state),
    busy,
    /** Why the last order has no result: the step's screen says so until the next one. */
    failure: busy ? undefined : orderErrorOf(state, kind),
    status: isOrdering ? '正在提交…' : (status[kind] ?? '等待生成…'),
  }
}

/** Has the title written. `busy` counts every text, the copy as well. */
export function useTitleGeneration() {
  const { generateTitle } = useProvided('useTitleGeneration must be used within CloudGenerationProvider')
  return { generate: generateTitle, busy: useWorkflow().textBusy }
}

/** Short trials of the chosen voice. */
export function useVoicePreview() {
  const generation = useProvided('useVoicePreview requires CloudGenerationProvider')
  const { phase, message } = useStore(generation.store).preview
  return {
    generate: generation.generatePreview,
    phase,
    message,
    querying: phase === 'submitting' || phase === 'tracking',
  }
}
