import { isKey, isRecord } from '#common/checks.ts'
import type { GenerationRequest } from '#common/creation/jobs.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { storageKeys, withoutDataUrls } from '../projects/storage.ts'
import { normalizeWorkflowState } from '../workflow/normalize.ts'
import { separateSounds } from '../workflow/source-sound.ts'
import { type Artifacts, signedInWorkflowState, type WorkflowState } from '../workflow/state.ts'

export const quickVideoStages = ['voice', 'avatar', 'effects', 'title', 'cover', 'publish'] as const
export type QuickVideoStage = (typeof quickVideoStages)[number]

/** The screen of each stage. */
export const quickVideoRoutes: Record<QuickVideoStage, string> = {
  voice: '/voice',
  avatar: '/avatar',
  effects: '/effects',
  title: '/cover',
  cover: '/cover',
  publish: '/publish',
}

/** The stored state of a one-click video. It is saved after every step, so that nothing is ordered twice. */
export type QuickVideoRun = {
  version: 1
  id: string
  /** The settings that the run works with. */
  input: WorkflowState
  /** The `quickVideoFingerprint` of the workflow when the user pressed start. */
  originalFingerprint: string
  stage: QuickVideoStage
  /** `waiting`: the outcome of the last order is unknown. The run resumes with the same idempotency keys. */
  status: 'running' | 'waiting' | 'failed' | 'completed'
  jobs: Partial<Record<QuickVideoStage, string>>
  requests?: Partial<Record<QuickVideoStage, GenerationRequest>>
  artifacts: Artifacts
  title: string
  error?: string
  /** The user has ordered single steps since the run stopped: it resumes only on request. */
  overtaken?: boolean
  /** The user has stopped waiting for it, or the cloud refuses to tell about it: it resumes only on request. */
  left?: boolean
  /** The job of a left voice that the run has taken over, and when it began to wait for that. */
  leftVoice?: { jobId: string; since: number }
  /**
   * It has failed because its settings had changed, or because those of "自定义" were out of date in the cloud: the next
   * start begins anew. Stored with every failure.
   */
  outdated?: boolean
}

/** The idempotency key of a stage's order. */
export const runKey = ({ id }: QuickVideoRun, stage: QuickVideoStage) => `${id}-${stage}`
/** Whether a stored order of a step was made by a run. */
export const isRunKey = (key: string, stage: string) => key.endsWith(`-${stage}`)

const statuses: readonly unknown[] = ['running', 'waiting', 'failed', 'completed']

const isRun = (value: unknown): value is QuickVideoRun =>
  isRecord(value) &&
  value.version === 1 &&
  isKey(value.id) &&
  value.id.length >= 16 &&
  quickVideoStages.some(stage => stage === value.stage) &&
  statuses.includes(value.status) &&
  typeof value.originalFingerprint === 'string' &&
  isRecord(value.input) &&
  typeof value.input.copy === 'string' &&
  isRecord(value.jobs) &&
  isRecord(value.artifacts) &&
  typeof value.title === 'string'

/** A stored run with normalised settings; undefined for anything else. A digital human has no sound to switch off. */
export const parseQuickVideoRun = (value: unknown): QuickVideoRun | undefined =>
  isRun(value)
    ? { ...value, input: separateSounds(normalizeWorkflowState(signedInWorkflowState, value.input), false) }
    : undefined

/** The workflow with the run's settings and results. */
export const mergeQuickVideoRun = ({ copyHistory }: WorkflowState, run: QuickVideoRun): WorkflowState => ({
  ...run.input,
  copyHistory,
  artifacts: { ...run.artifacts },
  title: run.title,
  pendingJobs: {},
  pip: false,
  pipConfig: undefined,
  pipTimelineJobId: undefined,
  pipTimelineSourceId: undefined,
})

/** Stores the one run of an account's project, safe from a crash. */
export function quickVideoStore(storage: Pick<MirroredStorage, 'ready' | 'get' | 'set'>, owner: string) {
  const key = storageKeys.quickVideo(owner)
  return {
    async load(): Promise<QuickVideoRun | undefined> {
      try {
        await storage.ready
        return parseQuickVideoRun(JSON.parse(storage.get(key) ?? 'null'))
      } catch (cause) {
        throw new Error('无法读取一键生成记录，请检查本地存储', { cause })
      }
    },
    save: (run: QuickVideoRun) => storage.set(key, JSON.stringify(withoutDataUrls(run))),
  }
}

/** Merges a run into the workflow. */
export function layOver(update: (change: (state: WorkflowState) => WorkflowState) => void, run: QuickVideoRun): void {
  update(state => mergeQuickVideoRun(state, run))
  // Twice: a new source video in the first update drops all results, those of the run included.
  update(state => mergeQuickVideoRun(state, run))
}
