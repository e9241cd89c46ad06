import type { GenerationKind } from '#common/creation/jobs.ts'
import { sameCoverRequest } from '../templates/cover-requests.ts'
import { normalizeSpeechProfile } from '../voice/profiles.ts'
import { coverResultFields } from '../workflow/cover-document.ts'
import { effectsFingerprint } from '../workflow/effects.ts'
import { type consequences, invalidate } from '../workflow/invalidation.ts'
import { applyOutfitResult, effectiveAvatarId, photoEditFingerprint } from '../workflow/photo-edits.ts'
import { sourceVideoArtifact, type WorkflowArtifact, type WorkflowState } from '../workflow/state.ts'
import { coverJobBody } from './bodies.ts'
import { generationFingerprint } from './fingerprints.ts'

function asksForSameCover(a: WorkflowState, b: WorkflowState): boolean {
  try {
    return sameCoverRequest(coverJobBody(a), coverJobBody(b))
  } catch {
    return false
  }
}

/** Whether two states would order the same of a step. */
const ordersSame: Record<GenerationKind, (a: WorkflowState, b: WorkflowState, remix: boolean) => boolean> = {
  voice: (a, b) =>
    a.copy === b.copy &&
    a.voiceId === b.voiceId &&
    normalizeSpeechProfile(a.speechProfile) === normalizeSpeechProfile(b.speechProfile),
  avatar: (a, b) =>
    a.copy === b.copy &&
    a.avatarId === b.avatarId &&
    effectiveAvatarId(a) === effectiveAvatarId(b) &&
    a.artifacts.audio?.id === b.artifacts.audio?.id,
  effects: (a, b, remix) =>
    sourceVideoArtifact(a)?.id === sourceVideoArtifact(b)?.id &&
    effectsFingerprint(a) === effectsFingerprint(b) &&
    (!remix || a.artifacts.video?.id === b.artifacts.video?.id),
  cover: asksForSameCover,
  outfit: (a, b) => a.avatarMode === 'image' && photoEditFingerprint(a) === photoEditFingerprint(b),
}

const orderCosts = {
  voice: 'voiceOrdered',
  avatar: 'avatarOrdered',
  effects: 'effectsOrdered',
  cover: undefined,
  outfit: undefined,
} as const satisfies Record<GenerationKind, keyof typeof consequences | undefined>

/** Notes a job that was ordered from an earlier state, if that step's inputs are still the same. */
export function attachPendingJob(
  current: WorkflowState,
  submitted: WorkflowState,
  kind: GenerationKind,
  jobId: string,
  remix = false,
): WorkflowState {
  if (!ordersSame[kind](current, submitted, remix)) return current
  const cost = orderCosts[kind]
  const next = cost ? invalidate(current, cost) : current
  return { ...next, pendingJobs: { ...next.pendingJobs, [kind]: jobId } }
}

/** Binds a job to the workflow, unless what it was ordered from has changed: then it is found again by its request. */
export function bindSubmittedJob(
  current: WorkflowState,
  submitted: WorkflowState,
  kind: GenerationKind,
  { jobId, fingerprint }: { jobId: string; fingerprint: string },
  remix = false,
): WorkflowState {
  // A designed voice replaces the old one only when it is finished.
  if (kind === 'voice' && submitted.voiceDesign)
    return { ...current, pendingJobs: { ...current.pendingJobs, voice: jobId } }
  return generationFingerprint(current, kind, remix) === fingerprint
    ? attachPendingJob(current, submitted, kind, jobId, remix)
    : current
}

/** Why the last order of this step has no result. */
export const orderErrorOf = ({ effectsError, orderErrors }: WorkflowState, kind: GenerationKind) =>
  kind === 'effects' ? effectsError : orderErrors?.[kind]

/** Notes why an order has no result, or forgets it when there is no `message`. */
export function withOrderError(state: WorkflowState, kind: GenerationKind, message?: string): WorkflowState {
  if (orderErrorOf(state, kind) === message) return state
  if (kind === 'effects') return { ...state, effectsError: message }
  const { [kind]: _, ...others } = state.orderErrors ?? {}
  return { ...state, orderErrors: message === undefined ? others : { ...others, [kind]: message } }
}

/** Takes over the end of a job, if the workflow still waits for it. `message` says why there is no result. */
export function settleJob(
  state: WorkflowState,
  kind: GenerationKind,
  jobId: string,
  result?: WorkflowArtifact,
  message?: string,
): WorkflowState {
  if (state.pendingJobs[kind] !== jobId) return state
  const { [kind]: _, ...pendingJobs } = state.pendingJobs
  const ended = withOrderError({ ...state, pendingJobs }, kind, result ? undefined : message)
  if (!result) return ended
  if (kind === 'outfit') return applyOutfitResult(ended, result)

  const withResult = (next: WorkflowState): WorkflowState => ({
    ...next,
    artifacts: { ...next.artifacts, [result.kind]: result },
  })
  const { snapshot } = result
  if (kind === 'voice' && snapshot.voice_design) return withResult(invalidate(ended, 'designedVoiceFinished'))
  if (kind === 'effects')
    return withResult(invalidate(ended, snapshot.remix === true ? 'remixFinished' : 'effectsFinished'))
  if (kind === 'cover') return withResult({ ...ended, ...coverResultFields(snapshot) })
  const revision = kind === 'avatar' ? snapshot.confirmed_source_revision : undefined
  return withResult(typeof revision === 'number' ? { ...ended, sourceRevision: revision } : ended)
}
