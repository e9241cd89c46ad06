/*
 * Checks what the progress overlay gets to show by calling `shownProgress` directly with a view
 * and a workflow, so no page, cloud or timer is involved. A helper lays the fields that matter to
 * a test over the initial view and over an idle workflow, and the assertions then follow the
 * choice of step, message, progress and parts.
 */
import { expect, test } from 'vitest'
import { fullState, idOf } from '../model/workflow/fixture.ts'
import { type GenerationState, initialGenerationState, shownProgress } from './state.ts'

/**
 * Cleared because one pending job in the fixture would already count as the active step and hide
 * what a test sets up.
 */
const idle = { pendingJobs: {}, packagingTemplate: '', photoEditTarget: 'outfit' } as const
const show = (view: Partial<GenerationState>, more: Parameters<typeof fullState>[0] = {}) =>
  shownProgress({ ...initialGenerationState, ...view }, fullState({ ...idle, ...more }))
const progress = { stage: 'mixing', percent: 50, label: '' }

test('what is shown belongs to the job that the workflow waits for', () => {
  const pendingJobs = { outfit: idOf('1') }
  const outfit = { id: idOf('1'), snapshot: { edit_target: 'background' }, progress }
  expect(show({})).toBeUndefined()
  expect(show({ jobs: { outfit } }, { pendingJobs })).toMatchObject({
    kind: 'outfit',
    photoEditTarget: 'background',
    progress,
  })
  // Id 2 isn't the pending id 1, so neither the snapshot nor the progress of that job may be used.
  expect(show({ jobs: { outfit: { ...outfit, id: idOf('2') } } }, { pendingJobs })).toEqual({
    kind: 'outfit',
    photoEditTarget: 'outfit',
    progress: undefined,
    message: '正在查询任务进度',
  })
  // The fixed order of steps decides, not the position in `ordering`.
  expect(show({ ordering: ['cover', 'voice'] })).toMatchObject({ kind: 'voice', message: '正在提交生成任务' })
})

test('effects show the parts that they were ordered with, and a portrait that is made ready first', () => {
  const wanted = { bigText: true, bgm: false, portraitEnabled: false }
  expect(show({ ordering: ['effects'], preparingPortrait: true }, wanted)).toMatchObject({
    progress: { stage: 'portrait', label: '正在一键美颜，完成后继续包装' },
    parts: { captions: true, music: false, portrait: true },
  })
  const effects = { id: idOf('1'), snapshot: { bgm_id: 'x', portrait_config: {} }, progress }
  // The snapshot wins over the current settings.
  expect(show({ jobs: { effects } }, { ...wanted, pendingJobs: { effects: idOf('1') } })).toMatchObject({
    parts: { captions: false, music: true, portrait: true },
  })
})

test('a whole video shows its stage until it is published', () => {
  const quick = { busy: true, stage: 'title', message: '正在生成标题和话题' } as const
  expect(show({ quick })).toMatchObject({ kind: 'title', message: quick.message })
  expect(show({ quick: { ...quick, stage: 'effects' } }, { pip: true })).toMatchObject({ parts: { pip: false } })
  expect(show({ quick: { ...quick, stage: 'publish' } })).toBeUndefined()
  expect(show({ quick: { ...quick, busy: false } })).toBeUndefined()
})
