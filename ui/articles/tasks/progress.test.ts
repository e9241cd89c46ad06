/*
 * Pins down how a task's stage list turns into the counts, the summary line and the text beside a
 * step. The first test feeds one stage list through several task statuses, so only the status
 * explains the different results. The second walks a table of rows through stepDetail, whose
 * outcome depends on the order of its checks.
 */
import { expect, test } from 'vitest'
import type { PublicTask, StageRow } from '#common/articles/tasks.ts'
import { deriveTaskProgress, progressSummary, stepDetail } from './progress.ts'

/**
 * 生成内容 is planned here and also appears among the stages of the first test, which proves that a
 * step already begun isn't counted twice.
 */
const task = (status: PublicTask['status'], stages: StageRow[], mediaFailures = 0) => ({
  status,
  stages,
  mediaFailures,
  plannedStages: ['生成内容', '审稿与发布检查', '优化排版'],
})

test('the stages still to come count while a task runs, and no longer', () => {
  const stages: StageRow[] = [
    { label: '理解写作需求', state: 'succeeded' },
    { label: '生成内容', state: 'running' },
  ]
  expect(deriveTaskProgress(task('pending', stages))).toMatchObject({ done: 1, total: 4, current: '生成内容' })
  expect(deriveTaskProgress(task('failed', stages))).toMatchObject({ done: 1, total: 2 })
  // With neither stages nor plans the total is still 1, never 0.
  expect(deriveTaskProgress({ ...task('prepared', []), plannedStages: [] })).toMatchObject({ total: 1, done: 0 })
  expect([
    progressSummary(task('pending', stages)),
    progressSummary(task('succeeded', stages, 2)),
    progressSummary(task('succeeded', stages)),
    progressSummary(task('cancelled', stages)),
    progressSummary(task('review', stages)),
  ]).toEqual(['1/4 完成', '2 张配图未完成', '已完成', '已停止', '已结束'])
})

test('a step says what it does, or how it ended', () => {
  // Each case holds the row, whether the task is busy, and the expected text. 别的 has no hint of
  // its own, so it reaches the general wording.
  const cases: [StageRow, busy: boolean, string][] = [
    [{ label: '生成内容', state: 'running', detail: '正在写第二段' }, true, '正在写第二段'],
    [{ label: '生成内容', state: 'running', detail: '正在写第二段' }, false, '本步未完成'],
    [{ label: '校验', state: 'failed', detail: '正在修正内容格式' }, true, '本次内容格式检查未通过'],
    [{ label: '生成内容', state: 'running' }, true, '根据本轮要求撰写内容'],
    [{ label: '别的', state: 'pending' }, true, '正在处理…'],
    [{ label: '别的', state: 'pending' }, false, '本步已停止'],
    [{ label: '别的', state: 'succeeded' }, false, '已完成本步处理'],
  ]
  for (const [row, busy, text] of cases) expect(stepDetail(row, busy)).toBe(text)
})
