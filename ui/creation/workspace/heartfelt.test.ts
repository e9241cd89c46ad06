/*
 * Checks how a heartfelt draft finds its job again, when a finished video still counts for the
 * draft, and what title and cover the workflow shows as texts and videos change. The constants at
 * the top describe one and the same order as draft, request, job and stored intent, so their
 * fingerprints agree until a test changes a field. The project tests hand such a draft to the
 * recovery and status functions. The workflow tests instead fold small steps over a
 * `WorkflowState`, where the video's id and the text decide which title and cover return.
 */
import { expect, test } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import {
  defaultHeartfeltOptions,
  type HeartfeltJobBody,
  type HeartfeltOptions,
  heartfeltFingerprint,
} from '#common/heartfelt/options.ts'
import { mergeProjectIntoWorkflow } from '../model/projects/binding.ts'
import { settleJob } from '../model/requests/jobs.ts'
import { artifact, fullState, idOf, jobId, projectOf } from '../model/workflow/fixture.ts'
import { withHeartfeltCopy } from '../model/workflow/heartfelt-words.ts'
import { normalizeWorkflowState } from '../model/workflow/normalize.ts'
import { signedInWorkflowState, type WorkflowState } from '../model/workflow/state.ts'
import {
  currentHeartfeltOutput,
  heartfeltDraftOf,
  isHeartfeltUnderWay,
  recoverHeartfeltIntent,
  withHeartfeltVideo,
} from './heartfelt.ts'

const clip = { id: idOf('ab'), kind: 'live_video', name: '门店.mp4', created_at: 1, duration: 12 }
/**
 * `confirmedText` equals `text` because a draft rebuilt from a job takes both from the job's one
 * text, and the first test compares against this whole object.
 */
const options = {
  ...defaultHeartfeltOptions(),
  text: '谢谢你',
  confirmedText: '谢谢你',
  asset: clip,
  musicId: idOf('c'),
}
const { text, style, pages, duration, clip_start, position, x, y, scale, music_start } = options
/**
 * Has to mirror `options` field by field: `mute_source: true` stands for `keepSound` being off,
 * and 0.35 is the draft's volume. A difference would make the fingerprints of job and draft
 * disagree, and recovery would return the project untouched.
 */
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
/**
 * An order that has ended: `terminal` is true, so a test that expects the job to be followed can
 * see it turn false.
 */
const ordered: HeartfeltOptions = {
  ...options,
  intent: { key: 'first-key', body, fingerprint: heartfeltFingerprint(options), jobId: job.id, terminal: true },
}
/**
 * Without an argument the draft is empty, which recovery treats as no draft at all and rebuilds
 * from the job's snapshot. With one, the stored settings win and the job only has to match them.
 */
const projectWith = (heartfelt?: HeartfeltOptions) =>
  projectOf({ mode: 'heartfelt', source: clip, draft: heartfelt ? { heartfelt } : {} })

test('a work without a draft on this machine gets it back from its job', () => {
  const recovered = heartfeltDraftOf(recoverHeartfeltIntent(projectWith(), job))
  // `musicManual` isn't part of the job; the rebuilt draft sets it itself.
  expect(recovered).toMatchObject({ ...options, musicManual: true })
  expect(recovered.intent).toMatchObject({ key: `recovered-${job.id}`, body, jobId: job.id, terminal: false })
})

test('a work gets its draft back also when another clip was tried since', () => {
  // The project's source is now another clip, so the asset can only be found through the third
  // argument of `recoverHeartfeltIntent`. Without it, no known asset would have the job's
  // `reference_id`.
  const project = { ...projectWith(), source: { ...clip, id: idOf('ac') }, source_revision: 3 }
  const recovered = heartfeltDraftOf(recoverHeartfeltIntent(project, job, clip))
  expect(recovered).toMatchObject({ asset: clip, intent: { jobId: job.id } })
})

test('a job that runs again is followed under the key that it was ordered with', () => {
  const { intent } = heartfeltDraftOf(recoverHeartfeltIntent(projectWith(ordered), job))
  // Key, body and fingerprint are kept from the stored intent. A `recovered-` key is made up only
  // where the draft has none.
  expect(intent).toEqual({ ...ordered.intent, terminal: false })
})

// Each row fails a different check. With volume 0.5 the stored order still matches the job, but
// the draft no longer matches the order's fingerprint of 0.35. A draft without an intent is
// compared by its settings instead. The last row does match its job, and is left alone only
// because its output already names that job and artifact.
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
  // `toBe` asks for the same object, not an equal one: a project that isn't recovered must come
  // back without being copied.
  expect(recoverHeartfeltIntent(project, { ...job, ...change })).toBe(project)
})

test('a job that was ordered again is followed whatever was written since, but not for another clip', () => {
  const again = { ...job, id: idOf('b1') }
  const retried = (change: Partial<HeartfeltOptions>) => {
    const project = projectWith({ ...ordered, ...change })
    // The fourth argument is the id that the draft knows, while `again` has a new one. That
    // difference marks a retry, for which the draft's present settings needn't match the order's
    // fingerprint, as long as the clip is the same.
    return [recoverHeartfeltIntent(project, again, clip, job.id), project] as const
  }
  const [written] = retried({ text: '别的' })
  // Only the job id and `terminal` change. The fingerprint stays that of the first text, so the
  // film will count again once that text is back.
  const intent = { ...ordered.intent, jobId: again.id, terminal: false }
  expect(heartfeltDraftOf(written)).toEqual({ ...ordered, text: '别的', intent })
  const [replaced, before] = retried({ asset: { ...clip, id: idOf('ac') } })
  expect(replaced).toBe(before)
})

test('a finished video counts for the clip and the settings that it was made of, whatever was ordered since', () => {
  const fingerprint = heartfeltFingerprint(options)
  const output = { jobId: job.id, assetId: idOf('f1'), fingerprint, snapshot: { ...body } }
  // A later order for another clip. It sits in `intent`, which `currentHeartfeltOutput` doesn't
  // read, so the finished film still counts.
  const refused = { key: 'second-key', body: { ...body, source_revision: 3, reference_id: idOf('ac') } }
  expect(currentHeartfeltOutput({ ...options, output, intent: refused })).toEqual(output)
  expect(currentHeartfeltOutput({ ...options, output, asset: { ...clip, id: idOf('ac') } })).toBeUndefined()
  expect(currentHeartfeltOutput({ ...options, output, keepSound: true })).toBeUndefined()
})

test('a finished video counts whatever is set beside it and plays no part, also one of an earlier version', () => {
  // `moved` changes only `x`, `y` and `volume`, which don't count for `made`. The position has to
  // be custom before `x` and `y` matter, so the same numbers give true at first, and false with
  // `position: 'custom'` or with another `musicId`.
  const [silent, moved] = [
    { musicId: '', volume: 0.35 },
    { x: 0.2, y: 0.8, volume: 0.6 },
  ]
  const made = { ...options, ...silent }
  const output = { jobId: job.id, assetId: idOf('f1'), fingerprint: heartfeltFingerprint(made), snapshot: {} }
  const isCurrent = (change: Partial<HeartfeltOptions>) =>
    currentHeartfeltOutput({ ...made, output, ...change }) !== undefined
  expect([moved, { ...moved, position: 'custom' as const }, { ...moved, musicId: idOf('c') }].map(isCurrent)).toEqual([
    true,
    false,
    false,
  ])
  // The older fingerprint spelled out every value, even those without effect. It holds 0.2, 0.8
  // and 0.6 as in `moved`, so it must still be recognised for a draft with exactly these values.
  const jobOptions = { text, style, pages, duration, clip_start, position, x: 0.2, y: 0.8, scale, music_start }
  const older = { ...output, fingerprint: JSON.stringify([jobOptions, clip.id, '', 0.6, false]) }
  expect(isCurrent({ ...moved, output: older })).toBe(true)
})

test('a video is under way while its order runs for the present settings, and until it has arrived', () => {
  // Unlike the intent in `ordered`, this one isn't terminal. The second case below keeps the
  // terminal one and counts through its output alone.
  const intent = { ...ordered.intent, key: 'first-key', body, terminal: false }
  const isUnderWay = (change: Partial<HeartfeltOptions>) => isHeartfeltUnderWay(projectWith({ ...ordered, ...change }))
  const output = { jobId: job.id, assetId: idOf('f1'), fingerprint: heartfeltFingerprint(options), snapshot: {} }
  expect([{ intent }, { output }].map(isUnderWay)).toEqual([true, true])
  // In turn: the text differs from the order's, the order has no job yet, the job has ended
  // without an output, and there is no order.
  const others = [{ intent, text: '别的' }, { intent: { ...intent, jobId: undefined } }, {}, { intent: undefined }]
  expect(others.map(isUnderWay)).toEqual([false, false, false, false])
})

test('the workflow keeps video, cover and title until a video of another clip or with another text takes their place', () => {
  const film = artifact('video', idOf('f1'), { reference_id: clip.id })
  const cover = artifact('cover', idOf('f2'))
  const before = fullState({ creationMode: 'heartfelt', title: '谢谢', artifacts: { video: film, cover } })
  // Ordering with another clip has already replaced the project's source, while the film in the
  // workflow is still of the first clip. The merge must take over the revision and leave the film.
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
  // A new text empties title and cover content, but the cover picture stays as a start, because
  // the film before it shows the same clip.
  expect(withHeartfeltVideo(waiting, again, '谢谢你')).toMatchObject({
    title: '',
    coverContent: {},
    artifacts: { video: { id: again.id }, cover },
  })
  // Both text and clip are new here, and no cover is remembered for this video's id, so the old
  // picture has to go as well.
  const other = artifact('video', idOf('f4'), { reference_id: idOf('ac') })
  expect(withHeartfeltVideo(waiting, other, '谢谢你')).toMatchObject({ title: '', copy: '谢谢你' })
  expect(withHeartfeltVideo(waiting, other, '谢谢你').artifacts.cover).toBeUndefined()
})

/**
 * `corrected` differs from `first` in one character and counts as the same text improved. `third`
 * is `second` with one character added, yet the table expects it to be treated as a new text.
 */
const [first, corrected, second, third] = ['价钱会被忘记', '价格会被忘记', '慢一点', '再慢一点']
type Step = (state: WorkflowState) => WorkflowState
/** The text is confirmed, or a video with it ordered. */
const goTo = (copy: string) => (state: WorkflowState) => withHeartfeltCopy(state, copy)
/**
 * Every text but the first shares the id `f2`, so a test can tell just two videos apart.
 */
const filmOf = (copy: string) => idOf(copy === first ? 'f1' : 'f2')
const arrive = (copy: string) => (state: WorkflowState) =>
  withHeartfeltVideo(state, artifact('video', filmOf(copy), { reference_id: clip.id }), copy)
const write = (change: Partial<WorkflowState>) => (state: WorkflowState) => ({ ...state, ...change })
/**
 * The trip through JSON drops object identity and undefined fields, as storing the state would.
 * What is remembered for other texts and videos has to survive it and the normalization.
 */
const restart = (state: WorkflowState) =>
  normalizeWorkflowState(signedInWorkflowState, JSON.parse(JSON.stringify(state)))
/**
 * A cover's `reference_id` names the film that it was made for, not the clip. That is how a late
 * cover finds its video.
 */
const coverOf = (copy: string) => artifact('cover', idOf(copy === first ? 'c1' : 'c2'), { reference_id: filmOf(copy) })

const paid = { title: '用心 #小店', coverStyle: 17, coverContent: { headline: '用心' }, coverAutomatic: false }
/**
 * Has no `coverStyle`, so rows that expect `none` say nothing about the style.
 */
const none = { title: '', coverContent: {}, coverAutomatic: true }
const own = { title: '慢慢来 #面包', coverStyle: 3, coverContent: { headline: '慢' }, coverAutomatic: false }
const made = fullState({
  ...paid,
  creationMode: 'heartfelt',
  copy: first,
  artifacts: { video: artifact('video', filmOf(first), { reference_id: clip.id }), cover: coverOf(first) },
  pendingJobs: {},
})
/** The first video is being made, or has failed. */
const waiting = { ...made, artifacts: {} }
const untitled = { ...waiting, ...none }
/**
 * After a corrected word the title and style stay, while the words on the cover are emptied and
 * become automatic again.
 */
const titled = { ...none, title: paid.title, coverStyle: paid.coverStyle }
const repeating = { ...made, title: `${first} #小店` }

// Steps run from left to right, starting at `made` unless a row names another state. In the fourth
// row, `goTo(second)` empties the fields, `write(own)` fills them for the second text, and the
// arrival of the first video brings `paid` back, even after a restart. Where `from` has no video
// yet, a corrected text takes everything along, cover words included.
test.each<[string, steps: Step[], left: Partial<WorkflowState>, from?: WorkflowState]>([
  ['come back with their text', [goTo(second), restart, goTo(first)], paid],
  ['are empty for a new text', [goTo(second), restart, arrive(second)], none],
  ['stay when their video arrives', [goTo(second), write(own), restart, goTo(second), arrive(second)], own],
  ['leave those of the last video alone', [goTo(second), write(own), arrive(second), restart, arrive(first)], paid],
  ['… also before their video is there', [goTo(second), write(own), goTo(first)], paid],
  ['… and wait for it', [goTo(second), write(own), goTo(first), restart, arrive(second)], own],
  ['are not for a third text', [goTo(second), write(own), goTo(third)], none],
  ['come along to a corrected text before the first video', [goTo(corrected), arrive(corrected)], paid, waiting],
  ['… and back, if they were written there', [goTo(corrected), write(own), goTo(first)], own, untitled],
  ['… which may get its own', [goTo(corrected), write(own), goTo(first)], paid, waiting],
  ['… and to the first text', [goTo(first)], paid, { ...waiting, copy: '' }],
  ['… but not to another one', [goTo(second)], none, waiting],
  ['stay for a corrected word, but not those on the cover', [goTo(corrected), restart, arrive(corrected)], titled],
  ['… and return with the first text', [goTo(corrected), arrive(corrected), goTo(first)], paid],
  ['… but not after more than that', [goTo('价钱会慢慢忘记')], none],
  ['… and follow the text that they repeat', [goTo(corrected)], { title: `${corrected} #小店` }, repeating],
  ['wait for the first video, too', [goTo(second), write(own), restart, goTo(first), arrive(first)], paid, waiting],
  // There `copy` is the confirmed text, and what belonged to the last one is gone.
  ['stay in an older project whose video is being made', [write({ ...own, copy: second }), arrive(second)], own],
])('title and cover settings of a heartfelt text %s', (_, steps, left, from = made) => {
  expect(steps.reduce((state, step) => step(state), from)).toMatchObject(left)
})

test('a cover comes back with its video, also one that was finished after the next video', () => {
  // The cover job was started for the first film and is still pending when the second film
  // arrives.
  const next = arrive(second)({ ...made, pendingJobs: { cover: jobId('cover') } })
  expect(next.artifacts.cover).toEqual(coverOf(first))
  const newer = { ...coverOf(first), id: idOf('c3') }
  // The finished cover refers to `f1` while `f2` is shown, so it must be filed with the first
  // film, and survive a restart there.
  const settled = restart(settleJob(next, 'cover', jobId('cover'), newer))
  expect(arrive(first)(settled).artifacts.cover).toEqual(newer)
  const covered = { ...settled, artifacts: { ...settled.artifacts, cover: coverOf(second) } }
  const back = arrive(first)(covered)
  // Going back and forth gives each film its own cover: `c3` for the first, `c2` for the second.
  expect([back, arrive(second)(back)].map(({ artifacts }) => artifacts.cover)).toEqual([newer, coverOf(second)])
  expect(settled).toMatchObject({ ...none, pendingJobs: {} })
})
