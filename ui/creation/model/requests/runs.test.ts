/*
 * Checks how stored video runs, job fingerprints, step lists and failure messages behave, on
 * states built by `fullState`. One shared `run` goes through the JSON round trip and the merge
 * into a live workflow, and its fingerprint has to survive both. The progress tests feed sets of
 * effect parts and a stage name through `effectSteps`, so their expectations depend on the exact
 * order and wording of the steps.
 */
import { expect, test } from 'vitest'
import { isSilent } from '../workflow/effects.ts'
import { fullState, idOf } from '../workflow/fixture.ts'
import { generationFingerprint, quickVideoFingerprint } from './jobs.ts'
import { effectPartsOf, effectStatusText, effectSteps, remainingText, wantedEffectParts } from './progress.ts'
import { mergeQuickVideoRun, parseQuickVideoRun, type QuickVideoRun } from './quick-video-run.ts'
import { jobFailureMessage } from './settling.ts'

/**
 * `customStyleId` and `coverDocument` are set to undefined on purpose: JSON drops such keys, so
 * the first test also shows that absent keys still clear the live values in a merge.
 */
const input = fullState({
  effectsMode: 'auto',
  packagingTemplate: '',
  customStyleId: undefined,
  coverDocument: undefined,
})
/**
 * This is the valid base from which the invalid variants below are made, each with one field
 * spoiled. A new required field of a run has to be added here, or parsing would refuse the good
 * case as well.
 */
const run: QuickVideoRun = {
  version: 1,
  id: 'a'.repeat(16),
  input,
  originalFingerprint: 'x',
  stage: 'avatar',
  status: 'waiting',
  jobs: { voice: idOf('e') },
  artifacts: {},
  title: '',
}

test('a run that was stored goes on with the same settings, whatever the workflow holds by now', () => {
  // The round trip through JSON stands for saving and loading.
  const stored = parseQuickVideoRun(JSON.parse(JSON.stringify(run)))
  const document = { version: 1, style: 0, edits: {}, photo: {} } as const
  // The live state differs from the stored one in exactly the three settings that are checked
  // below. Without that, a merge that kept live values could pass unnoticed.
  const live = fullState({ customStyleId: idOf('8'), coverDocument: document, packagingContentSha256: '5'.repeat(64) })
  const merged = mergeQuickVideoRun(live, stored ?? run)
  expect(quickVideoFingerprint(merged)).toBe(quickVideoFingerprint(input))
  expect([merged.customStyleId, merged.coverDocument, merged.packagingContentSha256]).toEqual(Array(3).fill(undefined))
  expect(merged).toMatchObject({ pendingJobs: {}, artifacts: {} })
  expect(merged.copyHistory).toBe(live.copyHistory)
  // 'constructor' is a name that every plain object inherits, so a lookup of the stage in an
  // object without an own-key check would take it for known.
  for (const bad of [null, { ...run, id: 'short' }, { ...run, stage: 'constructor' }, { ...run, input: {} }])
    expect(parseQuickVideoRun(bad)).toBeUndefined()
})

test('a run of an earlier version stays silent by the defaults, which "自定义" overrules', () => {
  // The destructuring drops `defaultsMuted`, so `stored` looks like a run saved without that
  // field, while `sourceMuted` is on.
  const { defaultsMuted: _, ...stored } = { ...input, automaticDefaultsApplied: true, sourceMuted: true }
  const settings = parseQuickVideoRun({ ...run, input: stored })?.input ?? input
  expect([isSilent(settings), isSilent({ ...settings, effectsMode: 'custom' })]).toEqual([true, false])
})

test('a fingerprint is the same after a restart and changes with what is ordered', () => {
  const state = fullState({ pip: true, bgm: true })
  const again = JSON.parse(JSON.stringify(state))
  // `again` has lost its undefined keys, so a fingerprint must not tell an absent key from an
  // undefined one.
  for (const kind of ['voice', 'avatar', 'effects', 'cover', 'outfit'] as const)
    expect(generationFingerprint(again, kind)).toBe(generationFingerprint(state, kind))
  // The speed is no part of an effects order, so changing it must keep the fingerprint. The
  // volume, the third argument and the muted source do change it.
  expect(generationFingerprint({ ...state, speed: 2 }, 'effects')).toBe(generationFingerprint(state, 'effects'))
  expect(generationFingerprint({ ...state, bgmVolume: 50 }, 'effects')).not.toBe(
    generationFingerprint(state, 'effects'),
  )
  expect(generationFingerprint(state, 'effects', true)).not.toBe(generationFingerprint(state, 'effects'))
  expect(generationFingerprint({ ...state, sourceMuted: true }, 'effects')).not.toBe(
    generationFingerprint(state, 'effects'),
  )
})

const steps = (...args: Parameters<typeof effectSteps>) =>
  effectSteps(...args).map(({ name, state }) => `${name} ${state}`)

test('the steps of an effects job follow its stage', () => {
  // `portrait` is added by hand to the parts read from the job's effects, so the step for it comes
  // first in the list.
  const parts = { ...effectPartsOf({ big_text: true, grade: 11, bgm_id: 'x', style: 'vox' }), portrait: true }
  expect(steps(parts)).toEqual([
    ...['一键美颜 active', '达芬奇调色 waiting', '网感大字 waiting', '风格包装 waiting', '背景音乐 waiting'],
  ])
  expect(steps({ ...parts, portrait: false }, 'loading')).toEqual([
    ...['达芬奇调色 active', '网感大字 waiting', '风格包装 waiting', '背景音乐 waiting'],
  ])
  // Two steps can be active at once: the captions and the style are both in work while the stage
  // is 'generating'.
  expect(steps(parts, 'generating')).toEqual([
    ...['一键美颜 done', '达芬奇调色 done', '网感大字 active', '风格包装 active', '背景音乐 waiting'],
  ])
  expect(steps(effectPartsOf({ packaging_template: 'x' }), 'mixing')).toEqual([
    '网感包装模板 done',
    '配乐与短音效 active',
  ])
  expect(steps(wantedEffectParts(fullState(), true), 'saving')).toEqual(['背景音乐 done'])
  const progress = { stage: 'generating', percent: 5, label: '正在合成网感大字' }
  // With '…' as the status, the sentence is built from stage and parts, and the label in
  // `progress` isn't shown. A real status text, as in the next check, wins over both.
  expect(effectStatusText('…', progress, parts)).toBe('正在生成风格包装与字幕')
  expect(effectStatusText('网络中断，正在重试', progress, parts)).toBe('网络中断，正在重试')
  // Times are rounded up: 0.3 gives 1 second, 30.2 gives 31 seconds, and 125 seconds, a little
  // over 2 minutes, give 3 minutes.
  expect([0.3, 30.2, 125].map(remainingText).join()).toMatch(/还需1秒.*还需31秒.*还需3分钟/)
})

test('a failed job says what to do next, its code before its stage', () => {
  const job = {
    id: 'x',
    kind: 'effects',
    status: 'failed',
    progress: { stage: 'recognizing', percent: 1, label: '' },
  } as const
  // Without an error code, the stage 'recognizing' of an effects job picks the message. The next
  // check keeps that stage and adds a code, which then decides.
  expect(jobFailureMessage({ ...job, snapshot: {} })).toBe('口播识别处理失败，请重新生成')
  expect(jobFailureMessage({ ...job, error: 'NO_TIMED_SPEECH', snapshot: {} })).toContain('未识别到')
  expect(jobFailureMessage({ ...job, status: 'cancelled', snapshot: {} })).toBe('任务已取消')
  // An unknown code falls back to the general sentence, even if it is the name of an inherited
  // object property. The stage no longer counts, since the kind isn't 'effects'.
  expect(jobFailureMessage({ ...job, kind: 'cover', error: 'constructor', snapshot: {} })).toBe('生成失败，请重试')
})
