/*
 * Turns a followed task into counts, a short summary and a line of text for each step. The summary
 * reuses the derived counts, while step texts need only the row and the busy flag, so callers pass
 * that flag along.
 */
import type { PublicTask, StageRow } from '#common/articles/tasks.ts'
import { isActiveTask } from '../page/tasks.ts'

type Followed = Pick<PublicTask, 'status' | 'stages' | 'plannedStages' | 'mediaFailures'>

/** The progress of a generation, with the planned steps to come. */
export function deriveTaskProgress(task: Followed) {
  const { stages: steps, plannedStages } = task
  const busy = isActiveTask(task)
  // Plans are matched to steps by label. With 生成内容 running after one finished step and three plans
  // that include it, two lie ahead and the total is 2 + 2 = 4. Once the task stops, unstarted
  // plans no longer count.
  const ahead = busy ? plannedStages.filter(label => !steps.some(step => step.label === label)).length : 0
  return {
    busy,
    steps,
    done: steps.filter(step => step.state === 'succeeded').length,
    total: Math.max(1, steps.length + ahead),
    current: steps.findLast(step => step.state === 'running')?.label ?? '整理内容',
  }
}

/** Descriptions of running steps that come without one. */
const STEP_HINTS: Readonly<Record<string, string>> = {
  检测原文表达: '逐句定位问题，核对原句依据',
  复核表达与原意: '用同一规则对比两稿，核对原意与具体信息',
  整理资料与提纲: '结合账号上下文，整理主题与文章结构',
  生成内容: '根据本轮要求撰写内容',
  审稿与发布检查: '核对品牌、事实依据、表达与发布风险',
  优化排版: '调整段落与强调层级，保留正文含义',
  生成配图: '根据正文主题生成图片',
  截取参考资料: '读取原文页面并保存参考画面',
  校验并提交内容: '检查内容格式，保存生成结果',
}

export function stepDetail({ label, state, detail }: StageRow, busy: boolean): string {
  // Comes before the detail check, or a stopped task would still show what it was doing.
  if (!busy && state === 'running') return '本步未完成'
  if (state === 'failed' && detail === '正在修正内容格式') return '本次内容格式检查未通过'
  if (detail) return detail
  if (state === 'succeeded') return '已完成本步处理'
  return busy ? (STEP_HINTS[label] ?? '正在处理…') : '本步已停止'
}

/** The status of the whole task in a few words. */
export function progressSummary(task: Followed): string {
  const { busy, done, total } = deriveTaskProgress(task)
  if (busy) return `${done}/${total} 完成`
  if (task.status === 'succeeded') return task.mediaFailures > 0 ? `${task.mediaFailures} 张配图未完成` : '已完成'
  return task.status === 'cancelled' ? '已停止' : '已结束'
}
