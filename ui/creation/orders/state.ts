import type { PlainRecord } from '#common/checks.ts'
import type { GenerationJob, GenerationKind, GenerationRequest, JobProgress } from '#common/creation/jobs.ts'
import type { TextRange } from '#common/creation/voice.ts'
import type { Store } from '#ui/kit/store.ts'
import { type EffectParts, effectPartsOf, quickUnreachable, wantedEffectParts } from '../model/requests/progress.ts'
import type { QuickVideoStage } from '../model/requests/quick-video-run.ts'
import type { PhotoEditTarget, WorkflowState } from '../model/workflow/state.ts'
import type { TitleDraft } from '../model/workflow/title.ts'
import type { PaidOrder, SentOrder } from './ledger.ts'

/** The progress of a one-click video. */
type QuickState = { busy: boolean; stage: QuickVideoStage; message: string; progress?: JobProgress }

/** The last known state of a running job. */
export type TrackedJob = { id: string; snapshot: PlainRecord; progress?: JobProgress }

/** What the progress dialog waits for: a single step, or a one-click video. */
export type AwaitedOrder = GenerationKind | 'quick'

export type PreviewPhase = 'idle' | 'submitting' | 'tracking' | 'unsubmitted' | 'uncertain' | 'failed' | 'done'

/** The state of all orders, as the screens read it. */
export type GenerationState = {
  /** Steps whose order is being submitted. */
  ordering: readonly GenerationKind[]
  /** The status line of each step's job. */
  status: Partial<Record<GenerationKind, string>>
  /** Whether polling the job fails at the moment: the status line then says why. */
  unreachable: Partial<Record<GenerationKind, boolean>>
  jobs: Partial<Record<GenerationKind, TrackedJob>>
  /** The id of a job that was ordered just now, until it is polled. Any other job was ordered earlier. */
  newJob?: string
  /** Orders that have taken so long that the user may stop waiting for them. */
  leavable: readonly AwaitedOrder[]
  /** Steps with a result that nothing has waited for: their job was left, and has ended since. */
  made: readonly GenerationKind[]
  /** The effects order only replaces the music of a finished video. */
  remix: boolean
  /** A portrait is being beautified on this machine before its effects are ordered. */
  preparingPortrait: boolean
  quick: QuickState
  preview: { phase: PreviewPhase; message: string }
  /** Change counter: `hasPendingOriginal` may return another result once it has grown. */
  ledgerChanges: number
}

export const initialGenerationState: GenerationState = {
  ordering: [],
  status: {},
  unreachable: {},
  jobs: {},
  leavable: [],
  made: [],
  remix: false,
  preparingPortrait: false,
  quick: { busy: false, stage: 'voice', message: '' },
  preview: { phase: 'idle', message: '' },
  ledgerChanges: 0,
}

/** The orders of the open project. `createGeneration` makes it; the screens reach it through `useCloudGeneration`. */
export type CloudGeneration = {
  store: Store<GenerationState>
  /** Orders one step; false if that was refused or failed. `retry` first looks up an open order. */
  generate(kind: GenerationKind, options?: { remix?: boolean; retry?: boolean }): Promise<boolean>
  /** Whether there is an order from these settings whose outcome is unknown. */
  hasPendingOriginal(kind: GenerationKind, state: WorkflowState): boolean
  /** Whether an order is being submitted: a one-click video has to wait for it. */
  isOrdering(): boolean
  /** Sends an order to the cloud, and shows when a portrait has to be beautified first. */
  create(body: GenerationRequest, key: string): Promise<GenerationJob>
  /** Stops waiting for the job of a step, which goes on in the cloud. False if that isn't possible. */
  leave(kind: GenerationKind): Promise<boolean>
  /** A paid order with these settings that the workflow doesn't wait for. */
  findPaid(kind: GenerationKind, state: WorkflowState): Promise<PaidOrder | undefined>
  /** Removes a stored order that turned out to have no result, so that a new one can take its place. */
  dropOrder(kind: GenerationKind, body: GenerationRequest): Promise<unknown>
  /** Stores an order of a one-click video, so that its step finds it, too. `state`: what it was made from. */
  keepOrder(kind: GenerationKind, order: SentOrder, state: WorkflowState): Promise<unknown>
  /** The same for its title. */
  keepTitle(key: string, from: TitleDraft): Promise<unknown>
  /** Offers the user to stop waiting for a one-click video after some time. Returns a function that withdraws the offer. */
  offerToLeaveQuick(isNew: boolean): () => void
  /** Sets the progress of a one-click video. While that is busy, single steps can't be ordered. */
  setQuick(state: QuickState): void
  generateTitle(): void
  generatePreview(range?: TextRange): void
}

/** With `unreachable` the message says why polling the job fails. */
type Said = { message: string; progress?: JobProgress; unreachable?: boolean }

/** The content of the progress overlay. */
export type ShownProgress =
  | (Said & { kind: 'effects'; parts: EffectParts & { portrait: boolean } })
  | (Said & { kind: Exclude<GenerationKind, 'effects'> | 'title'; photoEditTarget?: PhotoEditTarget })

const portraitProgress: JobProgress = { stage: 'portrait', percent: null, label: '正在一键美颜，完成后继续包装' }

const order: readonly GenerationKind[] = ['outfit', 'voice', 'avatar', 'effects', 'cover']

/** The step that is being ordered or generated. */
export const activeKind = ({ ordering }: GenerationState, { pendingJobs }: WorkflowState): GenerationKind | undefined =>
  order.find(kind => ordering.includes(kind) || pendingJobs[kind])

function stepProgress(kind: GenerationKind, view: GenerationState, state: WorkflowState): ShownProgress {
  const job = view.jobs[kind]
  const tracked = job && job.id === state.pendingJobs[kind] ? job : undefined
  const message = view.ordering.includes(kind) ? '正在提交生成任务' : (view.status[kind] ?? '正在查询任务进度')
  const unreachable = view.unreachable[kind] && !view.ordering.includes(kind)
  const said = { message, progress: tracked?.progress, ...(unreachable && { unreachable }) }
  if (kind === 'effects') {
    const { portrait_config: portrait, remix } = tracked?.snapshot ?? {}
    const parts = tracked
      ? { ...effectPartsOf(tracked.snapshot), portrait: Boolean(portrait) && remix !== true }
      : wantedEffectParts(state, view.remix)
    if (view.preparingPortrait)
      return { ...said, progress: portraitProgress, kind, parts: { ...parts, portrait: true } }
    return { ...said, kind, parts }
  }
  const made = tracked?.snapshot.edit_target
  const photoEditTarget = made === 'background' || made === 'outfit' ? made : state.photoEditTarget
  return { ...said, kind, photoEditTarget }
}

function quickProgress({ quick, preparingPortrait }: GenerationState, state: WorkflowState): ShownProgress | undefined {
  const { busy, stage, message, progress } = quick
  if (!busy || stage === 'publish') return undefined
  const said = { message, progress, ...(message === quickUnreachable && { unreachable: true }) }
  if (stage !== 'effects') return { ...said, kind: stage }
  const wanted = wantedEffectParts(state)
  const parts = { ...wanted, pip: false, portrait: wanted.portrait || preparingPortrait }
  return { ...said, ...(preparingPortrait && { progress: portraitProgress }), kind: stage, parts }
}

export function shownProgress(view: GenerationState, state: WorkflowState): ShownProgress | undefined {
  const kind = activeKind(view, state)
  return kind ? stepProgress(kind, view, state) : quickProgress(view, state)
}
