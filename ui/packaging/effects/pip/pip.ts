import { listOf, number, recordOf, text } from '#common/cloud/answers/shapes.ts'
import { cloudNow } from '#common/cloud/time.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { hasExpired } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { isLate, waitForJob } from '#ui/creation/model/requests/waiting.ts'
import {
  type PipConfig,
  projectRef,
  sourceVideoArtifact,
  type TimelineSegment,
  type WorkflowState,
} from '#ui/creation/model/workflow/state.ts'
import type { WorkflowOperations } from '#ui/creation/workspace/workflow/workflow-store.ts'

export type MaterialKind = 'pip_image' | 'pip_video'

const MIB = 1024 * 1024

/** The kinds of material that can be laid over a video, with their limits. */
export const materialKinds = {
  pip_image: {
    word: '图片',
    accept: '.jpg,.jpeg,.png,.gif',
    hint: '支持格式：jpg、png、gif 等，文件大小不超过 3MB',
    maxBytes: 3 * MIB,
    tooLarge: '画中画图片不得超过 3MB',
    fits: ({ type }: Picked) => ['image/jpeg', 'image/png', 'image/gif'].includes(type),
    wrongKind: '请选择 JPG、PNG 或 GIF 图片',
  },
  pip_video: {
    word: '视频',
    accept: '.mp4,.mov,.avi',
    hint: '支持格式：mp4、avi、mov 等，时长不超过 15 秒，文件大小不超过 100MB',
    maxBytes: 100 * MIB,
    tooLarge: '画中画视频不得超过 100MB',
    fits: ({ name }: Picked) => /\.(?:mp4|avi|mov)$/i.test(name),
    wrongKind: '请选择 MP4、AVI 或 MOV 视频',
  },
}

type Picked = Pick<File, 'name' | 'size' | 'type'>

/** Why a file can't be used as this kind of material; undefined when it can. */
export function materialTrouble(kind: MaterialKind, file: Picked): string | undefined {
  const { maxBytes, tooLarge, fits, wrongKind } = materialKinds[kind]
  if (file.size > maxBytes) return tooLarge
  return fits(file) ? undefined : wrongKind
}

export const isBound = (config: PipConfig | undefined, assetId: string | undefined) =>
  config?.bindings.some(({ asset_id }) => asset_id === assetId) === true

export const withoutMaterial = (config: PipConfig, assetId: string): PipConfig => ({
  ...config,
  bindings: config.bindings.filter(({ asset_id }) => asset_id !== assetId),
})

export const ANALYSING = '正在分析时间轴'

/**
 * The state of the analysis. When it isn't running and has no `config`, `status` says why; `late`: it goes on in the cloud
 * and can be waited for again.
 */
export type Analysis = { running: boolean; status: string; config?: PipConfig; late?: boolean }

export type TimelineNeeds = {
  workflow: Pick<WorkflowOperations, 'read' | 'update' | 'acquireTextTask'>
  create(body: { kind: 'timeline'; reference_id: string }, key: string): Promise<GenerationJob>
  job(id: string): Promise<GenerationJob>
  show(analysis: Analysis): void
  now?(): number
}

/** The saved configuration, if it belongs to the present source video. */
export const savedConfig = (state: WorkflowState) =>
  state.pipConfig?.sourceId === sourceVideoArtifact(state)?.id ? state.pipConfig : undefined

/** The same, unless its timeline has expired in the cloud. */
export function usableConfig(state: WorkflowState, now = cloudNow()) {
  const saved = savedConfig(state)
  return saved && !hasExpired(saved.expiresAt, now) ? saved : undefined
}

type FinishedTimeline = GenerationJob & { expires_at: number; result: { segments: TimelineSegment[] } }
const finished = recordOf({
  expires_at: number,
  result: recordOf({ segments: listOf(recordOf({ start: number, end: number, text })) }),
})
const hasTimeline = (job: GenerationJob): job is FinishedTimeline => job.status === 'succeeded' && finished(job)

/**
 * Finds the segments of the source video: in the saved configuration, in the remembered job, or in a new one. `anew`
 * forces a new job. After an abort nothing is shown or written, and the lock for text tasks is released at once.
 */
export async function analyseTimeline(needs: TimelineNeeds, anew: boolean, signal: AbortSignal): Promise<void> {
  const { workflow, show, now = cloudNow } = needs
  const end = (status: string, config?: PipConfig) => show({ running: false, status, config })
  const state = workflow.read()
  const sourceId = sourceVideoArtifact(state)?.id
  if (!sourceId) return end('请先确认视频原片')
  const saved = !anew && usableConfig(state, now())
  if (saved) return end('', saved)
  const release = workflow.acquireTextTask()
  if (!release) return end('正在处理，请稍后重试')
  signal.addEventListener('abort', release)
  show({ running: true, status: '' })

  const remembered = !anew && state.pipTimelineSourceId === sourceId ? state.pipTimelineJobId : undefined
  let timelineId = remembered
  try {
    const body = { kind: 'timeline', reference_id: sourceId, ...projectRef(state) } as const
    const id = remembered || (await needs.create(body, crypto.randomUUID())).id
    timelineId = id
    signal.throwIfAborted()
    workflow.update({ pipTimelineJobId: id, pipTimelineSourceId: sourceId })
    const job = await waitForJob({
      read: () => needs.job(id),
      running: ({ progress }) => show({ running: true, status: progress?.label || ANALYSING }),
      everyMs: 3000,
      remembered: Boolean(remembered),
      late: '时间轴还在分析，可继续等待，或稍后再打开查看',
      signal,
    })
    if (job.error === 'NO_TIMED_SPEECH') return end('视频里没有识别到口播，不能按口播插入画中画')
    if (!hasTimeline(job) || hasExpired(job.expires_at, now())) return end('时间轴分析失败，请重试')
    end('', { sourceId, timelineId: id, expiresAt: job.expires_at, segments: job.result.segments, bindings: [] })
  } catch (error) {
    if (signal.aborted) return
    const status = cleanBridgeError(error, timelineId ? '分析失败，请重试' : '提交失败')
    show({ running: false, status, late: isLate(error) })
  } finally {
    release()
  }
}
