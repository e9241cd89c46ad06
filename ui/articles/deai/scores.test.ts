/*
 * Checks which report is picked for a text, and how scores and their changes are worded, using
 * small hand-built tasks.
 */
import { expect, test } from 'vitest'
import type { ExpressionReport, PublicTask } from '#common/articles/tasks.ts'
import { blocksOfText, rewriteScore, scoreChange, scoreRating, sourceScore } from './scores.ts'

/**
 * The empty `dimensions` must be there: without the field, a direct check yields no report.
 */
const report = (score: number): ExpressionReport => ({
  score,
  dimensions: [],
  summary: '',
  issues: [],
  ruleVersion: '1',
})
const done = (result: PublicTask['result'], status: PublicTask['status'] = 'succeeded') => ({ status, result })

test('a score belongs to exactly the text that was checked, and the newest check holds', () => {
  const tasks = [
    done({ ...report(9), evaluatedText: '改过的' }, 'failed'),
    done({ ...report(12), evaluatedText: '改过的' }),
    done({
      blocks: blocksOfText('改写'),
      evaluatedInput: '原文',
      beforeDetection: report(45),
      afterDetection: report(20),
    }),
    done({ ...report(50), evaluatedText: '原文' }),
  ]
  // The list runs from newest to oldest and the first match wins, so 45 from the rewrite's
  // `beforeDetection` hides the older 50.
  expect(sourceScore(tasks, '原文')?.score).toBe(45)
  expect(sourceScore(tasks, '原文。')).toBeNull()
  expect(rewriteScore(tasks, '改写')?.score).toBe(20)
  // The failed task with 9 comes first but is skipped.
  expect(rewriteScore(tasks, '改过的')?.score).toBe(12)
  expect(rewriteScore(tasks, '')).toBeNull()
})

test('scores are told in words and steps', () => {
  // Each limit belongs to the band above it: 19 and 20 differ.
  expect([19, 20, 40, 59, 60].map(scoreRating)).toEqual(['优秀', '良好', '一般', '一般', '较高'])
  expect([scoreChange(45, 20), scoreChange(20, 20), scoreChange(20, 20.5), scoreChange(20, undefined)]).toEqual([
    ...['↓ 25.0', '→ 0.0', '↑ 0.5', '→'],
  ])
})
