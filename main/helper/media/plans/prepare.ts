import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import type { CloudBody } from '#common/cloud/contract.ts'
import { MOST_TASKS, videoCatalog } from '../catalog.ts'
import { type MediaCall, membersOf, newId, ToolFailure } from '../frame/index.ts'
import { invalidReceipt, rules } from '../rules.ts'
import { imageTask } from './image-task.ts'
import { type MediaPlan, type MediaPlanTask, plans, planView } from './records.ts'
import { videoTask } from './video-task.ts'

const PLAN_MS = 30 * 60 * 1000

/** A task that has passed its checks, before it has a price and a key. */
export type TaskDraft = Pick<MediaPlanTask, 'type' | 'name' | 'model_name' | 'body'>

const taskKeys = [
  ...['type', 'name', 'prompt', 'mode', 'commerce', 'model_id', 'resolution', 'duration', 'ratio', 'audio', 'seed'],
  ...['materials', 'storyboard_mode', 'shots', 'reference_id', 'edit_target', 'material_id', 'system_material_id'],
]

/** Asks for today's price list. The order names it, and is refused once another one holds. */
export async function quoted<Task extends Pick<MediaPlanTask, 'type' | 'body'>>(call: MediaCall, task: Task) {
  const { expected_catalog_version: _, ...body } = task.body
  const path = task.type === 'video' ? '/v1/creation/quote' : '/v1/photo-edit/quote'
  // The task's own checks have judged it.
  const answer = await call.request('POST', path, body as CloudBody<'POST', typeof path>)
  const { name, catalog_version } = isRecord(answer) ? answer : {}
  if (!isWhole(catalog_version, 1)) throw invalidReceipt('生成服务返回无效，请稍后重试')
  const quote: PlainRecord = {
    ...(typeof name === 'string' && { name: name.slice(0, 160) }),
    catalog_version,
    ...membersOf(answer, ['duration', 'image_count']),
  }
  return { ...task, body: { ...body, expected_catalog_version: catalog_version }, quote }
}

/** Checks what a model wants made and keeps it as a plan. Nothing is ordered. */
export async function prepare(call: MediaCall, args: PlainRecord, now: () => number) {
  const { tasks } = args
  if (!Array.isArray(tasks) || tasks.length < 1 || tasks.length > MOST_TASKS)
    throw new ToolFailure('每份方案须有1至6项生成任务')
  const wanted = tasks.map(task => rules.record(task, taskKeys))
  const catalog = wanted.some(({ type }) => type === 'video') ? await videoCatalog(call) : null

  const ready: MediaPlanTask[] = []
  const expires_at = now() + PLAN_MS
  for (const task of wanted) {
    const draft = await draftOf(task)
    ready.push({ ...(await quoted(call, draft)), key: `morvia-media-${newId()}`, state: 'ready' })
  }
  const { owner, sessionId: session_id } = call.context
  const plan: MediaPlan = { id: newId(), owner, session_id, state: 'prepared', expires_at, tasks: ready }
  await plans.save(call.context, plan)
  return planView(plan)

  async function draftOf(task: PlainRecord): Promise<TaskDraft> {
    if (task.type === 'video' && catalog) return videoTask(call, task, catalog)
    if (task.type === 'image_edit') return imageTask(task)
    throw new ToolFailure('当前支持视频生成和图片编辑')
  }
}
