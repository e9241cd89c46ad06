/*
 * Works out from the generation state and the workflow what the progress display should show, or
 * undefined for nothing. A step that is being ordered or awaited comes first; otherwise a busy
 * quick run is shown. Both paths give the same shape, in which the effects carry their parts and
 * other kinds may carry a photo edit target.
 */
import type { GenerationKind, JobProgress } from '#common/creation/jobs.ts'
import { type EffectParts, effectPartsOf, quickUnreachable, wantedEffectParts } from '../model/requests/progress.ts'
import type { PhotoEditTarget, WorkflowState } from '../model/workflow/state.ts'
import type { GenerationState } from './state.ts'

/** With `unreachable` the message says why nothing is known of the job just now. */
type Said = { message: string; progress?: JobProgress; unreachable?: boolean }

/** What lies over the page while something is made. */
export type ShownProgress =
  | (Said & { kind: 'effects'; parts: EffectParts & { portrait: boolean } })
  | (Said & { kind: Exclude<GenerationKind, 'effects'> | 'title'; photoEditTarget?: PhotoEditTarget })

const portraitProgress: JobProgress = { stage: 'portrait', percent: null, label: '正在一键美颜，完成后继续包装' }

/**
 * Sets the priority when several kinds are open: with voice and cover both pending, voice is
 * shown.
 */
const order: readonly GenerationKind[] = ['outfit', 'voice', 'avatar', 'effects', 'cover']

/** The step that is being ordered or made. */
export const activeKind = ({ ordering }: GenerationState, { pendingJobs }: WorkflowState): GenerationKind | undefined =>
  order.find(kind => ordering.includes(kind) || pendingJobs[kind])

function stepProgress(kind: GenerationKind, view: GenerationState, state: WorkflowState): ShownProgress {
  const job = view.jobs[kind]
  // A job left from an earlier order has another id, and its progress must not be shown for the
  // pending one.
  const tracked = job && job.id === state.pendingJobs[kind] ? job : undefined
  const message = view.ordering.includes(kind) ? '正在提交生成任务' : (view.status[kind] ?? '正在查询任务进度')
  // While a new order is being submitted, a flag from earlier polling says nothing about it.
  const unreachable = view.unreachable[kind] && !view.ordering.includes(kind)
  const said = { message, progress: tracked?.progress, ...(unreachable && { unreachable }) }
  if (kind === 'effects') {
    const { portrait_config: portrait, remix } = tracked?.snapshot ?? {}
    // The tracked snapshot tells what this job was ordered with, whereas the workflow may have
    // been edited since. A remix never counts the portrait as a part.
    const parts = tracked
      ? { ...effectPartsOf(tracked.snapshot), portrait: Boolean(portrait) && remix !== true }
      : wantedEffectParts(state, view.remix)
    if (view.preparingPortrait)
      return { ...said, progress: portraitProgress, kind, parts: { ...parts, portrait: true } }
    return { ...said, kind, parts }
  }
  const made = tracked?.snapshot.edit_target
  // Any other target in the snapshot, or none, falls back to the workflow's current one.
  const photoEditTarget = made === 'background' || made === 'outfit' ? made : state.photoEditTarget
  return { ...said, kind, photoEditTarget }
}

function quickProgress({ quick, preparingPortrait }: GenerationState, state: WorkflowState): ShownProgress | undefined {
  const { busy, stage, message, progress } = quick
  if (!busy || stage === 'publish') return undefined
  // Unreachability is recognised by the message itself, so `quickUnreachable` must arrive here
  // unaltered.
  const said = { message, progress, ...(message === quickUnreachable && { unreachable: true }) }
  if (stage !== 'effects') return { ...said, kind: stage }
  const wanted = wantedEffectParts(state)
  const parts = { ...wanted, pip: false, portrait: wanted.portrait || preparingPortrait }
  // The portrait progress is spread after `said` so that it replaces the quick run's own.
  return { ...said, ...(preparingPortrait && { progress: portraitProgress }), kind: stage, parts }
}

export function shownProgress(view: GenerationState, state: WorkflowState): ShownProgress | undefined {
  const kind = activeKind(view, state)
  return kind ? stepProgress(kind, view, state) : quickProgress(view, state)
}
