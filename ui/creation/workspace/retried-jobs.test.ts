/*
 * Checks what becomes of a project's draft when a failed job has been ordered again under a new
 * id. The helper fills a workspace from stored records, opens it, reports the new job through
 * trackRetriedJob and hands back the draft found in storage afterwards. The tests then compare
 * that draft with the one they put in: a project that still wants the result must name the new
 * job, and another must keep what it had. Most cases run twice, with the project open and closed,
 * because the outcome must not depend on that.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { defaultHeartfeltOptions, heartfeltJobOptions } from '#common/heartfelt/options.ts'
import { catalog, formWith } from '../model/form/fixture.ts'
import { creationJobBody, voiceOverBody } from '../model/form/intents.ts'
import { basePrompt } from '../model/form/prompts.ts'
import { replaceMediaIds } from '../model/media/local-media.ts'
import { draftText, parseStoredDraft } from '../model/projects/drafts.ts'
import { orderOf, type RecognisedStep } from '../model/projects/recovery.ts'
import { storageKeys } from '../model/projects/storage.ts'
import { orderErrorOf } from '../model/requests/jobs.ts'
import { artifact, artifactId, fullState, idOf, projectOf } from '../model/workflow/fixture.ts'
import type { WorkflowState } from '../model/workflow/state.ts'
import { CloudFailure, user, workspaceWith } from './fixture.ts'
import { recoverHeartfeltIntent } from './heartfelt.ts'

/**
 * The job that failed, the id it gets when ordered again, an unrelated id (second project, foreign
 * clip or later job), and the cloud's id for the local avatar clip.
 */
const [failed, again, other, inCloud] = [idOf('b'), idOf('b1'), idOf('d7'), idOf('ac')]
const project = projectOf()

// Done after each test, so that a failed expectation can't leave the tests that follow with a
// faked clock.
afterEach(() => void vi.useRealTimers())

/**
 * The project's draft after its failed job was ordered again, while the project is open or closed. `trouble`: the cloud's
 * answer when it is asked for the project.
 */
async function retried(
  draft: PlainRecord,
  job: GenerationJob,
  open: boolean,
  more: Partial<CreationProject> = {},
  trouble?: Error,
) {
  const selected = open ? project.id : other
  // Undefined for the creative and heartfelt drafts, which have no workflow.
  let workflow = draft.workflow as WorkflowState
  const records = {
    [storageKeys.selectedProject(user)]: selected,
    [storageKeys.projectDraft(user, project.id)]: draftText(draft),
    [storageKeys.projectDraft(user, other)]: draftText({}),
  }
  const projects = [{ ...project, ...more }, projectOf({ id: other })]
  const { workspace, operations, read, map, fails } = workspaceWith(projects, {
    records,
    api: {
      catalog: async () => catalog,
      // Turns the cloud's clip id back into the one the draft uses; a snapshot that names the clip
      // by its cloud id could not match the draft otherwise.
      localizeMedia: async value => replaceMediaIds(value, new Map([[inCloud, artifactId('avatar')]])),
    },
    needs: {
      recoverHeartfeltIntent,
      // Plays the open project's workflow: a change, given as a patch or a function, goes into the
      // variable first and then through patchDraft, which stores the active draft.
      workflow: () => ({
        read: () => workflow,
        update(change) {
          workflow = typeof change === 'function' ? change(workflow) : { ...workflow, ...change }
          operations.patchDraft({ workflow })
        },
      }),
    },
  })
  await workspace.open()
  // Proves that the stored selection took effect, so that the open and closed cases really differ.
  expect(read().active?.id).toBe(selected)
  // Set only after opening, so that the trouble meets the retry and not the loading of the
  // workspace.
  fails.project = trouble
  await operations.trackRetriedJob(project.id, job, failed)
  // Read from storage and not from memory, since a closed project's draft can only be seen there.
  const stored = parseStoredDraft(map.get(storageKeys.projectDraft(user, project.id)) ?? null)
  return stored.state === 'read' ? stored.draft : {}
}

/**
 * Without video and cover, the state counts as one whose film and cover are still to be made.
 */
const { video: _, cover: __, ...made } = fullState().artifacts
const state = fullState({ styleEnabled: false, pip: false, pendingJobs: {}, artifacts: made })

// The failure may have left a message, or the failed id may still be pending because nobody
// noticed it yet.
test.each([
  ['effects', { effectsError: '生成失败，请重试' }],
  ['effects', { pendingJobs: { effects: failed }, effectsError: undefined }],
  ['avatar', { orderErrors: { avatar: '生成失败，请重试' } }],
  ['cover', { orderErrors: { cover: '生成失败，请重试' } }],
] as const)('a project waits for its %s that was ordered again, open or not: %j', async (step, more) => {
  const workflow: WorkflowState = { ...state, ...more }
  // The snapshot is derived from the very workflow under test, so the job fits the draft exactly.
  const job: GenerationJob = { id: again, kind: step, status: 'queued', snapshot: { ...orderOf(step, workflow) } }
  for (const open of [true, false]) {
    const draft = await retried({ workflow }, job, open)
    expect(draft.workflow).toMatchObject({ pendingJobs: { [step]: again } })
    expect(orderErrorOf(draft.workflow as WorkflowState, step)).toBeUndefined()
    const otherwise = { ...job, snapshot: { ...job.snapshot, reference_id: idOf('a9') } }
    // With only the clip's id changed, the draft must stay as it was. Even a changedAt, which
    // patchDraft adds to a changed draft, would break this equality.
    expect(await retried({ workflow }, otherwise, open)).toEqual(JSON.parse(draftText({ workflow })).draft)
  }
})

const film = { ...made, video: artifact('video', artifactId('video')) }
const changed = { colorGrade: '达芬奇模版12' }

// Here the draft holds no trace of the failure, so its settings decide. With another colour grade,
// a film that isn't stale means the job is ignored, while a stale film or none means it is
// awaited.
test.each<[string, RecognisedStep, Partial<WorkflowState>, isAwaited: boolean]>([
  ['a film, and would order the same again', 'effects', { artifacts: film }, true],
  ['a film that fits its settings', 'effects', { artifacts: film, ...changed }, false],
  ['an outdated film', 'effects', { artifacts: film, ...changed, videoStale: true }, true],
  ['an outdated film, and no sound', 'effects', { artifacts: film, videoStale: true, sourceMuted: true }, false],
  ['no film, and other settings', 'effects', changed, true],
  ['no film, and a setting that lacks its material', 'effects', { pip: true }, true],
  ['no film, and no sound', 'effects', { sourceMuted: true }, false],
  ['another clip', 'effects', { artifacts: { ...made, avatar: artifact('avatar', other) } }, false],
  ['the same cover settings', 'cover', {}, true],
  ['another title', 'cover', { title: '' }, false],
  ['other settings', 'avatar', { trimPauses: !state.trimPauses }, false],
])('a project with %s: its %s that was ordered again is awaited', async (_, step, now, isAwaited) => {
  // The clip was picked here, and has another id in the cloud.
  const snapshot = { ...orderOf(step, state), ...(step !== 'avatar' && { reference_id: inCloud }) }
  const job: GenerationJob = { id: again, kind: step, status: 'queued', snapshot }
  for (const open of [true, false]) {
    const { workflow } = await retried({ workflow: { ...state, ...now } }, job, open)
    const { title, pendingJobs } = workflow as WorkflowState
    // The title is compared too, as following a job must not alter it; an empty title stays empty
    // because ?? replaces only null and undefined.
    expect([title, pendingJobs]).toEqual([now.title ?? state.title, isAwaited ? { [step]: again } : {}])
  }
})

test('a project that does not wait for its job is read again once that has ended', async () => {
  vi.useFakeTimers()
  // The api returns this same object at each call, so setting its status below changes the next
  // answer.
  const job: GenerationJob = {
    id: again,
    kind: 'effects',
    status: 'running',
    snapshot: { ...orderOf('effects', state) },
  }
  const jobs = vi.fn(async () => job)
  const { workspace, operations, read, cloud } = workspaceWith([project, projectOf({ id: other })], {
    records: { [storageKeys.selectedProject(user)]: other, [storageKeys.projectDraft(user, other)]: draftText({}) },
    api: { job: jobs },
  })
  await workspace.open()
  await operations.trackRetriedJob(project.id, job, failed)
  await operations.selectProject(project.id)
  expect(read().active?.draft.workflow).toBeUndefined()

  const asset = { id: artifactId('video'), kind: 'video', name: '成片', created_at: 1 }
  // The result is in the cloud while the job still runs, so the empty outputs after five seconds
  // show that the project isn't read again before the job ends.
  cloud.set(project.id, { ...project, outputs: [{ role: 'video', source_revision: 2, job_id: again, asset }] })
  await vi.advanceTimersByTimeAsync(5000)
  expect(read().active?.outputs).toEqual([])
  job.status = 'succeeded'
  await vi.advanceTimersByTimeAsync(5000)
  expect(read().active?.outputs).toMatchObject([{ job_id: again }])
  // Forgets the earlier calls, so that the next minute shows whether asking stops once the job has
  // ended.
  jobs.mockClear()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(jobs).not.toHaveBeenCalled()
})

test("a project that can't be read at the moment waits for its job all the same", async () => {
  const job: GenerationJob = {
    id: again,
    kind: 'effects',
    status: 'queued',
    snapshot: { ...orderOf('effects', state) },
  }
  // A 503 leaves the stored draft to go by, and the job is noted there; a 404 makes the call
  // reject instead.
  const draft = await retried({ workflow: state }, job, false, {}, new CloudFailure(503))
  expect(draft.workflow).toMatchObject({ pendingJobs: { effects: again } })
  await expect(retried({ workflow: state }, job, false, {}, new CloudFailure(404))).rejects.toThrow()
})

const form = formWith({ intent: '一杯热茶' })
const [model] = catalog.models
// Also narrows the type: the destructured element may be undefined as far as the compiler knows.
if (!model) throw new Error('The catalogue has no models')
const creative = { ...project, mode: 'creative' as const }
const order = {
  key: 'k'.repeat(16),
  body: { ...creationJobBody(creative, form, model), expected_catalog_version: 7 },
  voiceInput: voiceOverBody(creative, form),
  jobId: failed,
}
/**
 * The prompt now starts with the base text, so it differs from the form the order was built from,
 * yet must count as the same request.
 */
const led = { ...form, prompt: basePrompt(form) + form.prompt }

test.each<[string, PlainRecord, boolean]>([
  ['has not seen the failure', { form, videoIntent: order }, true],
  ['shows the failure', { form, generationFailure: { code: 'X', jobId: failed, order } }, true],
  ['begins its prompt in another way since an update', { form: led, videoIntent: order }, true],
  ['asks for another video by now', { form: { ...form, ratio: '1:1' }, videoIntent: order }, false],
  ['has ordered another one since', { form, videoIntent: { ...order, jobId: idOf('b7') } }, false],
])('a video that was ordered again is awaited by a project that %s', async (_name, draft, awaits) => {
  // The empty snapshot says nothing of the request, so the draft's own order and its failed id
  // have to identify the job.
  const job: GenerationJob = { id: again, kind: 'video_generate', status: 'queued', snapshot: {} }
  for (const open of [true, false]) {
    const now = await retried(draft, job, open, { mode: 'creative' })
    const { videoIntent, generationFailure } = awaits ? { videoIntent: { ...order, jobId: again } } : draft
    // The round trip drops keys that are undefined, as storing does; toMatchObject would otherwise
    // compare them too.
    expect(now).toMatchObject(JSON.parse(JSON.stringify({ videoIntent })))
    expect(now.generationFailure).toEqual(generationFailure)
  }
})

test('a heartfelt video that was ordered again is awaited, unless another one was ordered since', async () => {
  const heartfelt = { ...defaultHeartfeltOptions(), text: '谢谢你', asset: { id: idOf('ab') } }
  const body = {
    project_id: project.id,
    reference_id: idOf('ab'),
    heartfelt_options: heartfeltJobOptions(heartfelt),
    mute_source: true,
  }
  // The job carries the same body as the intent, so the two runs below differ only in the job id
  // that the draft remembers.
  const job: GenerationJob = { id: again, kind: 'effects', status: 'queued', snapshot: body }
  for (const open of [true, false])
    for (const [jobId, followed] of [
      [failed, { jobId: again, terminal: false }],
      [other, { jobId: other, terminal: true }],
    ]) {
      // An intent that ended with the failed id takes the new one and is no longer terminal; one
      // that names another job keeps its id and stays ended.
      const draft = { heartfelt: { ...heartfelt, intent: { key: 'k', body, jobId, terminal: true } } }
      expect(await retried(draft, job, open, { mode: 'heartfelt' })).toMatchObject({ heartfelt: { intent: followed } })
    }
})
