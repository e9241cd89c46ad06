import { expect, test } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import {
  defaultHeartfeltOptions,
  type HeartfeltJobBody,
  type HeartfeltOptions,
  heartfeltFingerprint,
} from '#common/heartfelt/options.ts'
import { mergeProjectIntoWorkflow } from '../model/projects/binding.ts'
import { artifact, fullState, idOf, jobId, projectOf } from '../model/workflow/fixture.ts'
import { withConfirmedCopy, withHeartfeltCopy, withHeartfeltOrder } from '../model/workflow/heartfelt-words.ts'
import { normalizeWorkflowState } from '../model/workflow/normalize.ts'
import { signedInWorkflowState, type WorkflowState } from '../model/workflow/state.ts'
import { titleDraftOf } from '../model/workflow/title.ts'
import { currentHeartfeltOutput, heartfeltDraftOf, recoverHeartfeltIntent, withHeartfeltVideo } from './heartfelt.ts'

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
  project_id: idOf('d0'),
  source_revision: 2,
  reference_id: clip.id,
  heartfelt_options: { text, style, pages, duration, clip_start, position, x, y, scale, music_start },
  mute_source: true,
  bgm_id: idOf('c'),
  bgm_volume: 0.35,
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

test('a work gets its draft back also when another clip was tried since', () => {
  const project = { ...projectWith(), source: { ...clip, id: idOf('ac') }, source_revision: 3 }
  const recovered = heartfeltDraftOf(recoverHeartfeltIntent(project, job, clip))
  expect(recovered).toMatchObject({ asset: clip, intent: { jobId: job.id } })
})

test('a job that runs again is followed under the key that it was ordered with', () => {
  const { intent } = heartfeltDraftOf(recoverHeartfeltIntent(projectWith(ordered), job))
  expect(intent).toEqual({ ...ordered.intent, terminal: false })
})

test.each<[string, HeartfeltOptions, Partial<GenerationJob>]>([
  ['was changed since the order', { ...ordered, volume: 0.5 }, {}],
  ['was ordered as another job', ordered, { id: idOf('bb') }],
  ['has other settings, and no order', { ...options, text: '别的' }, {}],
  ['was ordered with another clip', ordered, { snapshot: { ...body, reference_id: idOf('ac') } }],
  [
    'has this result already',
    { ...ordered, output: { jobId: job.id, assetId: idOf('f1'), fingerprint: '', snapshot: {} } },
    { status: 'succeeded', artifact_id: idOf('f1') },
  ],
])('a draft that %s stays as it is', (_, heartfelt, change) => {
  const project = projectWith(heartfelt)
  expect(recoverHeartfeltIntent(project, { ...job, ...change })).toBe(project)
})

test('a finished video counts for the clip and the settings that it was made of, whatever was ordered since', () => {
  const fingerprint = heartfeltFingerprint(options)
  const output = { jobId: job.id, assetId: idOf('f1'), fingerprint, snapshot: { ...body } }
  const refused = { key: 'second-key', body: { ...body, source_revision: 3, reference_id: idOf('ac') } }
  expect(currentHeartfeltOutput({ ...options, output, intent: refused })).toEqual(output)
  expect(currentHeartfeltOutput({ ...options, output, asset: { ...clip, id: idOf('ac') } })).toBeUndefined()
  expect(currentHeartfeltOutput({ ...options, output, keepSound: true })).toBeUndefined()
})

test('the workflow keeps video, cover and title until a video of another clip or with another text takes their place', () => {
  const film = artifact('video', idOf('f1'), { reference_id: clip.id })
  const cover = artifact('cover', idOf('f2'))
  const before = fullState({ creationMode: 'heartfelt', title: '谢谢', artifacts: { video: film, cover } })
  const ordered = projectOf({ mode: 'heartfelt', source: { ...clip, id: idOf('ac') }, source_revision: 3 })
  const waiting = mergeProjectIntoWorkflow(before, ordered)
  expect(waiting).toMatchObject({ title: '谢谢', sourceRevision: 3, artifacts: { video: film, cover } })
  // A text that is typed and not confirmed yet is no video's.
  expect(waiting.copy).toBe(before.copy)

  const again = artifact('video', idOf('f3'), { reference_id: clip.id })
  expect(withHeartfeltVideo(waiting, again, before.copy)).toMatchObject({
    title: '谢谢',
    coverContent: before.coverContent,
    artifacts: { video: { id: again.id }, cover },
  })
  expect(withHeartfeltVideo(waiting, again, '谢谢你')).toMatchObject({
    title: '',
    coverContent: {},
    artifacts: { video: { id: again.id }, cover },
  })
  const other = artifact('video', idOf('f4'), { reference_id: idOf('ac') })
  expect(withHeartfeltVideo(waiting, other, '谢谢你')).toMatchObject({ title: '', copy: '谢谢你' })
  expect(withHeartfeltVideo(waiting, other, '谢谢你').artifacts.cover).toBeUndefined()
})

const [first, second] = ['价钱会被忘记', '慢一点']
type Step = (state: WorkflowState) => WorkflowState
const confirm = (copy: string) => (state: WorkflowState) => withConfirmedCopy(state, copy)
const order = (copy: string) => (state: WorkflowState) => withHeartfeltOrder(state, copy)
/** The settings are again those of the video that there is. */
const goBack = (state: WorkflowState) => withHeartfeltCopy(state, first)
const arrive = (copy: string) => (state: WorkflowState) =>
  withHeartfeltVideo(state, artifact('video', idOf(copy === first ? 'f1' : 'f2'), { reference_id: clip.id }), copy)
const write = (change: Partial<WorkflowState>) => (state: WorkflowState) => ({ ...state, ...change })
const restart = (state: WorkflowState) =>
  normalizeWorkflowState(signedInWorkflowState, JSON.parse(JSON.stringify(state)))
const drawn = artifact('cover', idOf('c2'), {
  cover_automatic: true,
  cover_smart: true,
  cover_result_request: { cover_content: { headline: '价钱' } },
})

const paid = { title: '用心 #小店', coverContent: { headline: '用心' }, coverAutomatic: false }
const none = { title: '', coverContent: {}, coverAutomatic: true, coverBrief: undefined }
const own = { title: '慢慢来', coverContent: { headline: '慢' }, coverAutomatic: false }
const described = { title: '慢慢来', coverBrief: '面包要慢', coverAutomatic: true }
const made = fullState({
  ...paid,
  creationMode: 'heartfelt',
  copy: first,
  coverBrief: undefined,
  artifacts: {
    video: artifact('video', idOf('f1'), { reference_id: clip.id }),
    cover: artifact('cover', idOf('c1'), { reference_id: idOf('f1') }),
  },
  pendingJobs: {},
})

test.each<[string, steps: Step[], left: Partial<WorkflowState>, from?: WorkflowState]>([
  ['stay while another text is tried', [confirm(second), confirm(first)], paid],
  ['stay while a video with another text is made, or fails', [confirm(second), order(second), restart], paid],
  ['fall when it is there', [confirm(second), write({ title: '用心！' }), order(second), arrive(second)], none],
  ['come back with their video', [order(second), arrive(second), write(own), restart, arrive(first)], paid],
  ['stay if they were written since the order', [order(second), write(own), restart, arrive(second)], own],
  ['… or described', [order(second), write(described), arrive(second)], { ...described, coverContent: {} }],
  ['… also if it had to be ordered again', [order(second), write(own), order(second), arrive(second)], own],
  ['… but not for a third text', [order(second), write(own), order('别的'), arrive('别的')], none],
  ['… nor for the last video again', [order(second), goBack, write(own), arrive(second)], none],
  [
    'fall also if the last cover is finished after the order',
    [
      order(second),
      write({ artifacts: { ...made.artifacts, cover: drawn }, coverContent: { headline: '价钱' } }),
    ].concat(arrive(second)),
    none,
  ],
  // Its `copy` is the confirmed text, and it holds no words of another one.
  ['stay in an older project whose video is being made', [write({ ...own, copy: second }), arrive(second)], own],
  [
    'are about the text that was confirmed last, if there is no video yet',
    [confirm(second), write(own), order(second), arrive(second)],
    own,
    { ...made, artifacts: {} },
  ],
  [
    'fall with the first video, if it has another text',
    [confirm(second), arrive(second)],
    none,
    { ...made, artifacts: {} },
  ],
])('title and cover of a heartfelt video %s', (_, steps, left, from = made) => {
  expect(steps.reduce((state, step) => step(state), from)).toMatchObject(left)
})

test('a title is written for the video that was ordered last', () => {
  const copies = [confirm(second), order(second), goBack].map(step => titleDraftOf(step(order('别的')(made))).copy)
  expect(copies).toEqual(['别的', second, first])
})

test('a cover that is being made comes back with its video, and leaves the next one alone', () => {
  const waiting = { ...made, pendingJobs: { cover: jobId('cover') } }
  const next = arrive(second)(waiting)
  expect(next.pendingJobs).toEqual({})
  const back = arrive(first)({ ...next, artifacts: { ...next.artifacts, cover: drawn } })
  expect([back.pendingJobs, back.artifacts.cover]).toEqual([waiting.pendingJobs, made.artifacts.cover])
})
