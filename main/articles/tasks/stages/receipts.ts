import type { GrowthHostReceipt } from '#common/agent/article-request.ts'
import { readQuality } from '#common/articles/method/index.ts'
import type { StageRow } from '#common/articles/tasks.ts'
import { stageKey, stageLabels } from '../../method/index.ts'
import { ended, failedBy, mergeRows, moveRows, type StagedTask, type TaskRecord } from '../../task-records.ts'
import { keepAnswer, readArticle, streamedPreview } from './answers.ts'

/** The next step after a receipt: store the task; store it and send its next request; or finish it. */
export type Turn =
  { next: 'store'; task: TaskRecord } | { next: 'send'; task: StagedTask } | { next: 'finish'; task: StagedTask }

/** The task after its request was sent. An unclear outcome is looked up by the request's idempotency key. */
export function afterSending<Task extends TaskRecord>(task: Task, { status, message = '' }: GrowthHostReceipt) {
  if (status === 'failed') return { ...ended(task, 'failed'), message }
  return { ...task, message, status: status === 'pending' ? ('pending' as const) : ('unknown' as const) }
}

/** A lost answer leaves open whether the agent host has taken the request. */
export const unanswered: GrowthHostReceipt = { status: 'unknown', message: '连接已中断，请查询本次生成结果' }

const stageRow = ({ phase }: StagedTask, state: StageRow['state']): StageRow => ({ label: stageLabels[phase], state })

function afterWaiting(task: StagedTask, receipt: GrowthHostReceipt): TaskRecord {
  const { status, stages: tools = [] } = receipt
  const stages = moveRows(task.stages, [stageRow(task, 'running')], tools)
  const preview = streamedPreview(task, receipt.preview) ?? task.preview
  const message = status === 'not_found' ? '生成请求未提交，请重试' : (receipt.message ?? '')
  const moved = { ...task, stages, message, ...(preview && { preview }) }
  switch (status) {
    case 'pending':
    case 'unknown':
      return { ...moved, status }
    case 'cancelled':
      return ended(moved, 'cancelled')
    default:
      return ended(moved, 'failed')
  }
}

/** Evaluates the five checks of a review. A failed review is repaired once; the second one fails the task. */
function afterReview(task: StagedTask, answer: string, tools: StageRow[]): StagedTask | Turn {
  const quality = readQuality(answer)
  const revised = readArticle(task, answer)
  const open = quality.checks.filter(({ status }) => status === 'revise')
  const row: StageRow = {
    id: `review-checks-${task.reviewRound ?? 0}`,
    label: '质量检查',
    state: quality.passed ? 'succeeded' : 'failed',
    detail: quality.passed ? '已检查品牌、需求、事实、表达与发布风险' : open.map(({ note }) => note).join('；'),
  }
  const reviewed = { ...task, quality, stages: mergeRows(task.stages, tools, [row]) }
  if (quality.passed) return reviewed
  const draft = { ...reviewed, draft: revised }
  if (task.reviewRound)
    return { next: 'store', task: { ...ended(draft, 'failed'), message: '修订后仍有内容问题，原稿已保留' } }
  const repair: StageRow = { id: 'repair', label: '修订内容', state: 'running', detail: '根据本轮检查结果修订稿件' }
  return {
    next: 'send',
    task: {
      ...draft,
      reviewRound: 1,
      phaseKey: stageKey(task.key, 'review-repair-1'),
      status: 'prepared',
      message: '',
      stages: mergeRows(draft.stages, [repair]),
    },
  }
}

function afterAnswer(task: StagedTask, answer: string, tools: StageRow[]): Turn {
  const reviewed = task.phase === 'review' ? afterReview(task, answer, tools) : task
  if ('next' in reviewed) return reviewed
  const next = task.pipeline[task.pipeline.indexOf(task.phase) + 1]
  const kept = next ? { ...reviewed, ...keepAnswer(task, answer) } : reviewed
  const finished = { ...kept, stages: moveRows(kept.stages, [stageRow(task, 'succeeded')], tools) }
  // Without issues the rewrite is skipped.
  if (!next || (task.phase === 'detect_input' && kept.beforeDetection?.issues.length === 0))
    return { next: 'finish', task: finished }
  const following: StagedTask = {
    ...finished,
    phase: next,
    phaseKey: stageKey(task.key, next),
    status: 'prepared',
    message: '',
  }
  const stages = mergeRows(finished.stages, [stageRow(following, 'running')])
  return { next: 'send', task: { ...following, stages } }
}

/** The next step of a task after its request was polled. */
export function afterReceipt(task: StagedTask, receipt: GrowthHostReceipt): Turn {
  if (receipt.status !== 'succeeded') return { next: 'store', task: afterWaiting(task, receipt) }
  try {
    return afterAnswer(task, receipt.answer ?? '', receipt.stages ?? [])
  } catch (error) {
    return { next: 'store', task: failedBy(task, error) }
  }
}
