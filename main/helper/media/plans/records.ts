import type { PlainRecord } from '#common/checks.ts'
import { EDIT_MODEL, MOST_TASKS } from '../catalog.ts'
import { createLedger, type JobView, ToolFailure } from '../frame/index.ts'

/** One task of a plan: its frozen request, idempotency key and progress. */
export type MediaPlanTask = {
  type: 'video' | 'image_edit'
  name: string
  model_name: unknown
  /** The body of the order. */
  body: PlainRecord
  quote: PlainRecord
  /** The idempotency key; the task is sent at most once. */
  key: string
  /** Write-ahead: `submitting` is stored before anything is sent. */
  state: 'ready' | 'submitting' | 'submitted' | 'rejected' | 'unknown'
  job_id?: string
  job?: JobView
  error?: string
}

export type MediaPlan = {
  id: string
  owner: string
  session_id: string
  state: 'prepared' | 'started' | 'expired'
  /** Milliseconds since 1970. */
  expires_at: number
  tasks: MediaPlanTask[]
}

export const plans = createLedger<MediaPlan>({
  name: '生成方案',
  folder: 'media-plans',
  isWhole: ({ tasks }) => Array.isArray(tasks) && tasks.length >= 1 && tasks.length <= MOST_TASKS,
  missing: () => new ToolFailure('生成方案不存在或无法读取', 'PLAN_NOT_FOUND'),
  foreign: () => new ToolFailure('此方案不属于当前账号和对话', 'PLAN_SCOPE_MISMATCH'),
})

function taskView({ type, name, body, state, job_id, error }: MediaPlanTask) {
  const isVideo = type === 'video'
  return {
    type,
    name,
    model_id: isVideo ? body.model_id : EDIT_MODEL,
    project_id: isVideo ? body.project_id : null,
    parameters: isVideo ? body.params : { edit_target: body.edit_target },
    prompt: isVideo ? body.prompt : body.text,
    status: state,
    job_id: job_id ?? null,
    ...(error && { error: '提交未成功，请查询原任务' }),
  }
}

/** A plan as the model gets it, without idempotency keys and prices. */
export const planView = ({ id, state, expires_at, tasks }: MediaPlan) => ({
  plan_id: id,
  state,
  expires_at,
  ready_to_generate: state === 'prepared',
  tasks: tasks.map(taskView),
})
