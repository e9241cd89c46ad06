import { expect, test } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import {
  defaultHeartfeltOptions,
  type HeartfeltJobBody,
  type HeartfeltOptions,
  heartfeltFingerprint,
} from '#common/heartfelt/options.ts'
import { idOf, projectOf } from '../model/workflow/fixture.ts'
import { currentHeartfeltOutput, heartfeltDraftOf, recoverHeartfeltIntent } from './heartfelt.ts'

const clip = { id: idOf('ab'), kind: 'live_video', name: '门店.mp4', created_at: 1, duration: 12 }
const options = {
  ...defaultHeartfeltOptions(),
  text: '谢谢你',
  confirmedText: '谢谢你',
  asset: clip,
  musicId: idOf('c'),
}
const { text, style, pages, duration, clip_start, position, x, y, scale, music_start } = options
const body: HeartfeltJobBody = {
  kind: 'effects',
  ...{ project_id: idOf('d0'), source_revision: 2, reference_id: clip.id },
  heartfelt_options: { text, style, pages, duration, clip_start, position, x, y, scale, music_start },
  ...{ mute_source: true, bgm_id: idOf('c'), bgm_volume: 0.35 },
}
const job: GenerationJob = { id: idOf('b'), kind: 'effects', status: 'running', snapshot: { ...body } }
const ordered: HeartfeltOptions = {
  ...options,
  intent: { key: 'first-key', body, fingerprint: heartfeltFingerprint(options), jobId: job.id, terminal: true },
}
const projectWith = (heartfelt?: HeartfeltOptions) =>
  projectOf({ mode: 'heartfelt', source: clip, draft: heartfelt ? { heartfelt } : {} })

test('a work without a draft on this machine gets it back from its job', () => {
  const recovered = heartfeltDraftOf(recoverHeartfeltIntent(projectWith(), job))
  expect(recovered).toMatchObject({ ...options, musicManual: true })
  expect(recovered.intent).toMatchObject({ key: `recovered-${job.id}`, body, jobId: job.id, terminal: false })
})

test('a job that runs again is followed under the key that it was ordered with', () => {
  const { intent } = heartfeltDraftOf(recoverHeartfeltIntent(projectWith(ordered), job))
  expect(intent).toEqual({ ...ordered.intent, terminal: false })
})

test.each<[string, HeartfeltOptions, Partial<GenerationJob>]>([
  ['was changed since the order', { ...ordered, volume: 0.5 }, {}],
  ['was ordered as another job', ordered, { id: idOf('bb') }],
  ['has other settings, and no order', { ...options, text: '别的' }, {}],
  ['works on another source by now', ordered, { snapshot: { ...body, source_revision: 1 } }],
  [
    'has this result already',
    { ...ordered, output: { jobId: job.id, assetId: idOf('f1'), fingerprint: '', snapshot: {} } },
    { status: 'succeeded', artifact_id: idOf('f1') },
  ],
])('a draft that %s stays as it is', (_, heartfelt, change) => {
  const project = projectWith(heartfelt)
  expect(recoverHeartfeltIntent(project, { ...job, ...change })).toBe(project)
})

test('a finished video counts for the settings and the source that it was made of', () => {
  const fingerprint = heartfeltFingerprint(options)
  const output = { jobId: job.id, assetId: idOf('f1'), fingerprint, snapshot: { ...body } }
  const project = projectWith({ ...options, output })
  expect(currentHeartfeltOutput(project)).toEqual(output)
  expect(currentHeartfeltOutput(projectWith({ ...options, output, keepSound: true }))).toBeUndefined()
  expect(currentHeartfeltOutput({ ...project, source_revision: 3 })).toBeUndefined()
  expect(currentHeartfeltOutput({ ...project, mode: 'live' })).toBeUndefined()
})
