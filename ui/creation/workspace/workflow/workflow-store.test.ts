/*
 * Drives the workflow store through its operations, with the bridge, the cloud and the storage
 * replaced by fakes, and checks the resulting state and what was written. A workflow without a
 * project loads its draft through the bridge and syncs the voice settings; one with a project
 * saves through `saveDraft` and searches the cloud for results that its state lacks.
 * `workflowWith` opens the store at once, so loads and searches are already under way when a test
 * makes its first change. Tests then wait with `tick`, or move the clock where a retry needs time,
 * before they look at what came back.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { storageKeys } from '../../model/projects/storage.ts'
import { coverJobBody, effectsJobBody } from '../../model/requests/bodies.ts'
import { settleJob } from '../../model/requests/jobs.ts'
import { editCopy, replaceCopy } from '../../model/workflow/changes.ts'
import { artifact, artifactId, fullState, idOf, projectOf } from '../../model/workflow/fixture.ts'
import { copyOfVideo } from '../../model/workflow/narration.ts'
import type { WorkflowState } from '../../model/workflow/state.ts'
import { storageWith, user } from '../fixture.ts'
import { createWorkflowStore, type WorkflowNeeds } from './workflow-store.ts'

vi.spyOn(console, 'warn').mockImplementation(() => {})
afterEach(() => void vi.useRealTimers())

/**
 * Resolves after the promise callbacks queued so far and those they queue in turn, so a chain of
 * fakes that answer at once has finished. Fake timers replace `setImmediate` too, which is why
 * tests that use them advance the clock instead.
 */
const tick = () => new Promise(resolve => setImmediate(resolve))

/**
 * `more` replaces whole needs, not single fields of them: a test that passes `cloud` has to supply
 * all of its functions.
 */
function workflowWith(project: CreationProject | null, more: Partial<WorkflowNeeds> = {}, records = {}) {
  const { storage, map } = storageWith(records)
  const drafts: WorkflowState[] = []
  const failures: string[] = []
  const workflow = createWorkflowStore({
    userId: user,
    project,
    storage,
    isDesktop: true,
    saveDraft: state => void drafts.push(state),
    bridge: () => ({}),
    cloud: {
      job: async () => Promise.reject(new Error('offline')),
      media: async () => Promise.reject(new Error('offline')),
      localizeMedia: async value => value,
      staticCoverTemplates: async () => [],
    },
    refreshProject: async () => {},
    voice: { draft: async () => ({ version: 0 }), saveDraft: async () => ({ version: 1 }) },
    sayFailed: sentence => void failures.push(sentence),
    ...more,
  })
  workflow.open()
  return { workflow, ...workflow.operations, drafts, failures, map }
}

const projectWith = (state: WorkflowState, more: Partial<CreationProject> = {}) =>
  projectOf({ ...more, draft: { workflow: state } })

function desktopDraft(stored: object | null) {
  const written: object[] = []
  const failing = { read: true, write: false }
  const bridge = {
    readWorkflowDraft: vi.fn(async () => {
      if (failing.read) throw new Error('EIO')
      return stored as Record<string, unknown> | null
    }),
    writeWorkflowDraft: async (_: string, state: object) => {
      // The write takes a turn of the event loop, in which further changes can pile up behind it.
      await tick()
      if (failing.write) throw new Error('ENOSPC')
      written.push(state)
    },
  }
  return { written, failing, bridge: () => bridge }
}

test('a draft that can’t be read is not written over until the user changes something', async () => {
  const { written, bridge } = desktopDraft({ copy: '好稿' })
  const voice = { draft: async () => ({ version: 3, text: '云端的稿' }), saveDraft: vi.fn() }
  // The mark has the cloud's version, 3. If it were still there after the failed load, `start`
  // would take the empty settings for local edits to that version and push them over '云端的稿'.
  const mark = { [storageKeys.voiceSync(user)]: '{"version":3,"fingerprint":"x"}' }
  const { workflow, read, update } = workflowWith(null, { bridge, voice }, mark)
  await tick()
  // The account's voice settings are loaded, not overwritten. Loading them doesn't count as a change by the user.
  expect(read().copy).toBe('云端的稿')
  await workflow.saveBeforeUpdate()
  expect(written).toEqual([])
  update({ speed: 1.2 })
  await workflow.saveBeforeUpdate()
  expect(written).toEqual([expect.objectContaining({ speed: 1.2 })])
  workflow.close()
})

test('when the failure has passed by then, the change is laid over the draft', async () => {
  const { written, failing, bridge } = desktopDraft({ copy: '好稿', voiceId: 'v', speed: 0.9 })
  const { workflow, update } = workflowWith(null, { bridge })
  await tick()
  failing.read = false
  // The speed differs from the untouched state, so `takeStored` lays 1.2 over the stored 0.9,
  // while the copy and the voice come from the stored draft.
  update({ speed: 1.2 })
  await workflow.saveBeforeUpdate()
  expect(written).toEqual([expect.objectContaining({ copy: '好稿', voiceId: 'v', speed: 1.2 })])
  workflow.close()
})

test('only the newest state is written, and a save that fails refuses the update', async () => {
  const { written, failing, bridge } = desktopDraft(null)
  failing.read = false
  const { workflow, update } = workflowWith(null, { bridge })
  // The draft is still loading here, so this change stays in the state for now. `takeStored` finds
  // it when the load ends, and the first write starts.
  update({ copy: '先写的' })
  await tick()
  // That write is still waiting for its tick, so three changes come during it and just the last,
  // '三', is written next.
  for (const copy of ['一', '二', '三']) update({ copy })
  await workflow.saveBeforeUpdate()
  expect(written.map(state => (state as WorkflowState).copy)).toEqual(['先写的', '三'])

  failing.write = true
  update({ copy: '四' })
  await expect(workflow.saveBeforeUpdate()).rejects.toThrow('ENOSPC')
  workflow.close()
})

test('every change of a project reaches its draft without addresses; a text under way refuses the update', async () => {
  const { workflow, update, setArtifact, acquireTextTask, drafts } = workflowWith(projectWith(fullState()))
  setArtifact('cover', { ...artifact('cover', idOf('9')), dataUrl: 'https://signed' })
  // A changed style counts as the user's choice, so `update` sets `coverDefaultsApplied` itself.
  // Further down the flag changes along with the style and is therefore taken as given.
  update({ coverStyle: 12 })
  expect(drafts.at(-1)).toMatchObject({
    coverStyle: 12,
    coverDefaultsApplied: true,
    artifacts: { cover: { id: idOf('9') } },
  })
  expect(JSON.stringify(drafts)).not.toContain('signed')
  // An earlier text's cover settings, which were never chosen, come back as such.
  update({ coverStyle: 10, coverDefaultsApplied: false })
  expect(drafts.at(-1)).toMatchObject({ coverStyle: 10, coverDefaultsApplied: false })

  const release = acquireTextTask()
  expect(acquireTextTask()).toBeUndefined()
  await expect(workflow.saveBeforeUpdate()).rejects.toThrow('请等待当前文案生成完成')
  release?.()
  await workflow.saveBeforeUpdate()

  // After closing, `publish` returns before it touches the state or the draft, so a late result
  // adds no entry.
  workflow.close()
  const count = drafts.length
  update({ copy: '迟到的结果' })
  expect(drafts.length).toBe(count)
})

test('a stored state of a deleted project is left alone', () => {
  const records = { [storageKeys.deletedWork(user, idOf('d'))]: '1' }
  const { read } = workflowWith(projectWith(fullState({ projectId: idOf('d') })), {}, records)
  expect(read()).toMatchObject({ copy: '', projectId: projectOf().id })
})

const lost = fullState({ pendingJobs: {}, styleEnabled: false })
const { video: _, cover: __, ...unfinished } = lost.artifacts
const [asset, job] = [{ id: idOf('e2'), kind: 'video', name: '成片', created_at: 1 }, idOf('e1')]
const output = { role: 'video', source_revision: 2, job_id: job, asset }

test.each<[string, object, boolean]>([
  ['with the materials of this machine', {}, true],
  ['not with other music', { bgm_volume: 0.5 }, false],
])('a finished video that the workflow lost is taken back: %s', async (_name, other, back) => {
  // The workflow names the material by its id on this machine, the finished job by its id in the
  // cloud. The two requests agree only after `localizeMedia` has put the local id in place of the
  // other.
  const local = `local-${idOf('7')}`
  const pipConfig = {
    sourceId: artifactId('avatar'),
    timelineId: 't',
    expiresAt: 1,
    segments: [],
    bindings: [{ asset_id: local, name: '新品', segments: [1] }],
  }
  const state: WorkflowState = { ...lost, artifacts: unfinished, pip: true, pipConfig }
  const request = effectsJobBody(state, false, 0)
  const snapshot = {
    ...request,
    ...other,
    pip: { timeline_id: 't', bindings: [{ asset_id: idOf('8'), segments: [1] }] },
  }
  const made: GenerationJob = { id: job, kind: 'effects', status: 'succeeded', artifact_id: asset.id, snapshot }
  const cloud: WorkflowNeeds['cloud'] = {
    job: async () => made,
    media: async () => ({ asset, url: 'https://signed' }),
    staticCoverTemplates: async () => [],
    localizeMedia: async value => JSON.parse(JSON.stringify(value ?? null).replaceAll(idOf('8'), local)),
  }
  const { read } = workflowWith(projectWith(state, { outputs: [output] }), { cloud })
  await tick()
  expect(read().artifacts.video?.id).toBe(back ? asset.id : undefined)
})

/** A cloud that has the finished video, ordered with this request. */
const cloudWith = (snapshot: GenerationJob['snapshot']): WorkflowNeeds['cloud'] => ({
  job: async () => ({ id: job, kind: 'effects', status: 'succeeded', artifact_id: asset.id, snapshot }),
  media: async () => ({ asset, url: 'https://signed' }),
  localizeMedia: async value => value,
  staticCoverTemplates: async () => [],
})

test('a film that was made since the project was opened is found again, too, after the network has failed', async () => {
  vi.useFakeTimers()
  const project = projectWith({ ...lost, artifacts: unfinished })
  const cloud = cloudWith(effectsJobBody(lost))
  // `followProject` is assigned by the destructuring below, so this body must not run earlier. The
  // first call rejects without reaching it; the second hands the store a project that lists the
  // film.
  const refreshProject = vi.fn(async () => followProject({ ...project, outputs: [output] }))
  refreshProject.mockRejectedValueOnce(new Error('offline'))
  const { read, setArtifact, followProject } = workflowWith(project, { cloud, refreshProject })
  setArtifact('video', artifact('video', asset.id))
  // The film isn't among the project's outputs, so the store asks for the project again. One
  // failure and one retry fit into these ten seconds, and no third call follows the success.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(refreshProject).toHaveBeenCalledTimes(2)
  // A new person was ordered, which drops the film, and has failed.
  setArtifact('video')
  await vi.advanceTimersByTimeAsync(0)
  expect(read().artifacts.video?.id).toBe(asset.id)
})

test('a digital human that the user no longer waited for is known by its dubbing, not by the next text', async () => {
  // The copy has moved on to '明天有蛋糕。', so it would give the wrong words for the film. The job's
  // `audio_id` points to this dubbing, whose text is what the digital human says.
  const audio = artifact('audio', artifactId('audio'), { text: '今天有新茶。' })
  const state = fullState({ copy: '明天有蛋糕。', artifacts: { audio }, pendingJobs: {}, sourceRevision: 1 })
  const source = { id: artifactId('avatar'), kind: 'avatar', name: '', created_at: 1 }
  const outputs = [{ role: 'source', source_revision: 2, job_id: job, asset: source }]
  const { read } = workflowWith(projectWith(state, { source, outputs }), { cloud: cloudWith({ audio_id: audio.id }) })
  await tick()
  expect(copyOfVideo(read())).toBe('今天有新茶。')
})

test('a source from another computer has its newest film and cover, whatever their settings', async () => {
  vi.useFakeTimers()
  const there = fullState({ creationMode: 'creative', coverStyle: 12, title: '新茶上市 #茶' })
  const [first, second] = [artifactId('source'), idOf('f9')]
  const film = { ...effectsJobBody({ ...there, pip: false, styleEnabled: false }), bgm_id: idOf('c'), bgm_volume: 0.7 }
  const design = { version: 1, style: 2, edits: {}, photo: {} }
  const ofSecond = { ...coverJobBody(there), reference_id: second, cover_recipe: 'recipe' }
  // Results 1 to 3 belong to the first source, 4 to 6 to the second. Number 2 refers to film 1
  // instead of the source, so it belongs to the first by way of that film, and is newer. Number 6
  // is the newest cover of the second, but 5 lists it as a candidate, so 5 is the one to show.
  const made: [role: 'video' | 'cover', snapshot: GenerationJob['snapshot']][] = [
    ['video', film],
    ['video', { ...film, remix: true, reference_id: idOf('1') }],
    ['cover', coverJobBody(there)],
    ['video', { ...film, reference_id: second }],
    // An order of several covers, the first of which is shown.
    ['cover', { ...ofSecond, cover_document: design, cover_candidate_jobs: [{ job_id: idOf('6') }] }],
    ['cover', { ...ofSecond, cover_document: { ...design, style: 3 } }],
  ]
  /** Results and their jobs have the same ids, in the order of their making. */
  const outputs = made.map(([role], at) => {
    const id = idOf(String(at + 1))
    return { role, source_revision: 2, job_id: id, asset: { id, kind: role, name: '', created_at: at } }
  })
  const assetOf = (id: string) => outputs[Number(id[0]) - 1]?.asset ?? asset
  const job = vi.fn(
    async (id: string): Promise<GenerationJob> => ({
      id,
      kind: assetOf(id).kind === 'cover' ? 'cover' : 'effects',
      status: 'succeeded',
      artifact_id: id,
      snapshot: made[Number(id[0]) - 1]?.[1] ?? {},
    }),
  )
  const offline = () => job.mockRejectedValueOnce(new Error('offline')).mockRejectedValueOnce(new Error('offline'))
  const cloud = { ...cloudWith({}), job, media: async (id: string) => ({ asset: assetOf(id), url: 'https://signed' }) }
  // Both sources share one list of outputs, so their results are told apart by the references in
  // the jobs' orders. A new revision or source id changes the binding, which makes `followProject`
  // check whether to merge.
  const projectAt = (source_revision: number, id: string) =>
    projectOf({ mode: 'creative', outputs, source_revision, source: { id, kind: 'video', name: '', created_at: 0 } })
  // The first two job lookups fail, so what is there after five seconds was found by a retry.
  offline()
  const { read, followProject } = workflowWith(projectAt(2, second), { cloud })
  await vi.advanceTimersByTimeAsync(5000)
  const music = { bgm: true, bgmId: idOf('c'), bgmVolume: 70 }
  const found = { artifacts: { video: { id: idOf('4') }, cover: { id: idOf('5') } }, coverDocument: design, ...music }
  expect(read()).toMatchObject(found)

  // The user looks at the other film, but returns before its results are found.
  offline()
  followProject(projectAt(3, first))
  await vi.advanceTimersByTimeAsync(0)
  // No time passes before the check, so the film, cover and music of the second source have to
  // come from what was kept of it, not from a new search.
  followProject(projectAt(4, second))
  expect(read()).toMatchObject(found)
  // The failed search must not count as done: on the return to the first source its results are
  // looked up again and found.
  followProject(projectAt(5, first))
  await vi.advanceTimersByTimeAsync(0)
  expect(read()).toMatchObject({
    artifacts: { video: { id: idOf('2') }, cover: { id: idOf('3') } },
    coverRecipe: '',
    coverStyle: 12,
    title: '新茶上市',
    unsought: [],
  })
})

test('a film with sound comes to a clip only while its sound is switched on, a silent one and a cover always', async () => {
  const clip = { id: idOf('f9'), kind: 'live_video', name: '', created_at: 0 }
  const cloud = (mute_source?: boolean) => cloudWith({ project_id: idOf('d0'), reference_id: clip.id, mute_source })
  const projectWhile = (keepSound: boolean, role = 'video') => {
    const outputs = [{ ...output, role, asset: { ...asset, kind: role } }]
    return projectOf({ mode: 'live', source: clip, source_revision: 2, outputs, draft: { keepSound } })
  }
  const sounding = workflowWith(projectWhile(false), { cloud: cloud() })
  const silent = workflowWith(projectWhile(false), { cloud: cloud(true) })
  const cover = workflowWith(projectWhile(false, 'cover'), { cloud: cloud() })
  await tick()
  const found = () => [sounding, silent, cover].map(({ read }) => Object.keys(read().artifacts))
  expect(found()).toEqual([['source'], ['source', 'video'], ['source', 'cover']])
  // `keepSound` is part of the binding, so the merge takes the new setting into the state, and the
  // search that follows now accepts the film.
  sounding.followProject(projectWhile(true))
  await tick()
  expect(sounding.read().artifacts.video?.id).toBe(asset.id)
})

test('a digital human from here that was packaged on another computer is so here, unless the user has begun to', async () => {
  const { artifacts, ...unpackaged } = fullState({ pendingJobs: { avatar: job } })
  const avatar = artifact('avatar', artifactId('avatar'))
  const filmed = settleJob({ ...unpackaged, artifacts: { audio: artifacts.audio } }, 'avatar', job, avatar)
  const cloud = cloudWith({ project_id: idOf('d0'), reference_id: avatar.id })
  const filmAfter = async (changes: Partial<WorkflowState>[]) => {
    // This first workflow has no outputs to find and serves to apply the changes. The second opens
    // with the state it leaves, as after a restart.
    const before = workflowWith(projectWith(filmed))
    for (const change of changes) before.update(change)
    const { read } = workflowWith(projectWith(before.read(), { outputs: [output] }), { cloud })
    await tick()
    return read().artifacts.video?.id
  }
  expect(await filmAfter([])).toBe(asset.id)
  // The packaging job has come and gone before the second workflow opens, so the fact that it was
  // begun has to survive in the state.
  expect(await filmAfter([{ pendingJobs: { effects: idOf('e') } }, { pendingJobs: {} }])).toBeUndefined()
})

test.each([
  ['its own words in place of those for the last film', {}, '换屏'],
  ['not those in place of what is written meanwhile', { coverContent: { headline: '修手机' } }, '修手机'],
])('the cover of a digital human from another computer has %s', async (_, written, headline) => {
  const source = { id: idOf('f9'), kind: 'avatar', name: '', created_at: 2 }
  const cover = { ...asset, kind: 'cover' }
  const snapshot = {
    project_id: idOf('d0'),
    reference_id: source.id,
    cover_recipe: 'recipe',
    cover_content: { headline: '换屏' },
  }
  const cloud: WorkflowNeeds['cloud'] = {
    ...cloudWith({}),
    job: async () => ({ id: job, kind: 'cover', status: 'succeeded', artifact_id: cover.id, snapshot }),
    media: async () => ({ asset: cover, url: 'https://signed' }),
  }
  const outputs = [{ ...output, role: 'cover', asset: cover }]
  const { read, update } = workflowWith(projectWith(fullState(), { source, source_revision: 3, outputs }), { cloud })
  // The cover's job is still being looked up, so these words are written between the start of the
  // search and its result.
  update(written)
  await tick()
  expect(read()).toMatchObject({ artifacts: { cover: { id: cover.id } }, coverContent: { headline } })
})

test('a search for a lost video brings nothing once the settings have changed', async () => {
  const state: WorkflowState = { ...lost, artifacts: unfinished }
  const media = vi.fn(async () => ({ asset, url: 'https://signed' }))
  const cloud = { ...cloudWith(effectsJobBody(state)), media }
  const { read, update } = workflowWith(projectWith(state, { outputs: [output] }), { cloud })
  // Grading is switched off while the job is being looked up. The order then no longer fits the
  // state, and the search ends before it asks for the media.
  update({ gradeEnabled: false })
  await tick()
  expect(read().artifacts.video).toBeUndefined()
  expect(media).not.toHaveBeenCalled()
})

test('a new copy asks before it costs something, and not for a copy that has moved on', async () => {
  const { workflow, read, update, captureCopyDraft, requestCopyReplacement, failures } = workflowWith(
    projectWith(fullState()),
  )
  const use = (text: string) => requestCopyReplacement(text, state => replaceCopy(state, text))
  const first = use('新的')
  // A second request takes the question over, so the first resolves to false without an answer
  // from the user.
  const second = use('更新的')
  expect(await first).toBe(false)
  expect(workflow.store.read().newCopy).toBe('更新的')
  workflow.answerCopyQuestion(true)
  expect(await second).toBe(true)
  expect(read()).toMatchObject({ copy: '更新的', title: '', pendingJobs: { outfit: expect.any(String) } })

  const baseline = captureCopyDraft()
  // The text ends as it began, '更新的', but `copyEpoch` has risen by two, so the baseline no longer
  // matches. Comparing the text alone would let the late result in.
  update(state => editCopy(state, '手改'))
  update(state => editCopy(state, '更新的'))
  expect(await requestCopyReplacement('迟到的', state => replaceCopy(state, '迟到的'), baseline)).toBe(false)
  expect(failures).toEqual(['当前文案已变化，生成结果已保留，请重新选择使用'])

  // Closing answers the open question with no, so its caller isn't left waiting. A later request
  // is refused without a question.
  const open = use('没人回答')
  workflow.close()
  expect(await open).toBe(false)
  expect(await use('项目已经换了')).toBe(false)
})

test('media are copied to this machine once, however often the state changes', async () => {
  const archiveProjectMedia = vi.fn(async (): Promise<{ url: string }> => Promise.reject(new Error('离线')))
  const state = fullState({ artifacts: { audio: artifact('audio', idOf('9')) }, voicePreview: undefined, avatarId: '' })
  const project = projectWith(state, { source: null })
  const { update, failures } = workflowWith(project, { bridge: () => ({ archiveProjectMedia }) })
  // Opening has already started the copy to this machine. It is still pending during both updates,
  // and they start no second one.
  update({ speed: 1.1 })
  update({ speed: 1.2 })
  await tick()
  expect(failures).toEqual(['部分工程媒体未能保存在本机，请检查网络后重新打开工程重试'])
  expect(archiveProjectMedia.mock.calls).toEqual([[{ ownerId: user, assetId: idOf('9'), kind: 'audio' }]])
})

test('a clip that was uploaded again keeps what was made of it, also when another clip came between', () => {
  const withClip = (id: string, source_revision: number) =>
    projectOf({ mode: 'live', source: { id: idOf(id), kind: 'video', name: id, created_at: 1 }, source_revision })
  // In the second round clip b arrives at revision 4, so the results of clip a are no longer the
  // current ones when the rename comes, and it has to reach them all the same.
  for (const between of [[], [withClip('b', 4)]]) {
    const { read, update, followProject, renameSource } = workflowWith(withClip('a', 3))
    const cover = artifact('cover', idOf('d'), { reference_id: idOf('a') })
    update(state => ({ ...state, artifacts: { ...state.artifacts, video: artifact('video', idOf('c')), cover } }))
    between.forEach(followProject)
    // The rename goes first, so that the results already belong to clip e when revision 5 brings
    // it and aren't taken for those of another source.
    renameSource(idOf('a'), idOf('e'))
    followProject(withClip('e', 5))
    expect(read()).toMatchObject({
      videoStale: false,
      artifacts: { source: { id: idOf('e') }, video: { id: idOf('c') } },
    })
    expect(read().artifacts.cover?.snapshot.reference_id).toBe(idOf('e'))
  }
})
