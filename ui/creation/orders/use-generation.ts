import { useQuery } from '@tanstack/react-query'
import { createContext, useContext, useEffect } from 'react'
import { type GenerationKind, hasEnded } from '#common/creation/jobs.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { orderErrorOf } from '../model/requests/jobs.ts'
import { shownPercent } from '../model/requests/progress.ts'
import { useCreationWorkspace } from '../workspace/creation-workspace.tsx'
import { useSpeechCapabilities } from '../workspace/speech-capabilities.tsx'
import { useWorkflow } from '../workspace/workflow.tsx'
import type { CloudGeneration } from './state.ts'

export const CloudGenerationContext = createContext<CloudGeneration | null>(null)

/** The orders of the open project; null outside `CloudGenerationProvider`. */
export const useGeneration = () => useContext(CloudGenerationContext)

function useProvided(sentence: string): CloudGeneration {
  const generation = useGeneration()
  if (!generation) throw new Error(sentence)
  return generation
}

/** Orders one step of the open project, and reads its state. */
export function useCloudGeneration(kind: GenerationKind) {
  const generation = useProvided('useCloudGeneration must be used within CloudGenerationProvider')
  const { state } = useWorkflow()
  const { quick, ordering, status } = useStore(generation.store)
  const isOrdering = ordering.includes(kind)
  const busy = quick.busy || isOrdering || Boolean(state.pendingJobs[kind])
  return {
    /** False if the order was refused or failed. An open order is resumed in place of a new one. */
    generate: () => generation.generate(kind, { retry: true }),
    /** Replaces the music of the finished video. */
    remix: () => generation.generate('effects', { remix: true }),
    /** There is an open order from the current settings: `generate` looks up its outcome. */
    pendingOriginal: generation.hasPendingOriginal(kind, state),
    busy,
    /** The error of the last order, shown until the next one. */
    failure: busy ? undefined : orderErrorOf(state, kind),
    status: isOrdering ? '正在提交…' : (status[kind] ?? '等待生成…'),
  }
}

/** Generates the title. `busy` is also true while a copy is being written. */
export function useTitleGeneration() {
  const { generateTitle } = useProvided('useTitleGeneration must be used within CloudGenerationProvider')
  return { generate: generateTitle, busy: useWorkflow().textBusy }
}

/** Generates short previews of the chosen voice. */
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

/** The open project with its session and its voices' languages, as a ref: work that has waited reads the newest values. */
export function useLatestProject() {
  const session = useSession()
  const workflow = useWorkflow()
  const workspace = useCreationWorkspace()
  const speech = useSpeechCapabilities().state
  return useLatest({ session, workflow, workspace, speech })
}

/** A job's percentage, polled until it has ended; undefined while it is unknown. `onEnded` must be a stable callback. */
export function useJobPercent(jobId: string | undefined, onEnded: () => void): number | undefined {
  const session = useSession()
  const { data } = useQuery({
    networkMode: 'always',
    retry: false,
    gcTime: 0,
    refetchInterval: ({ state: { data } }) => !(data && hasEnded(data)) && 5000,
    queryKey: ['job-percent', accountKey(session), jobId],
    enabled: jobId !== undefined,
    queryFn: () => cloudApi.job(jobId ?? ''),
  })
  const isOver = data !== undefined && hasEnded(data)
  useEffect(() => {
    if (isOver) onEnded()
  }, [isOver, onEnded])
  return shownPercent(data?.progress)
}
