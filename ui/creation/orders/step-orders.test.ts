/*
 * Runs the orders of single steps against a cloud, a workflow and storages that live in memory,
 * from the press of a button until the result is in the project. A test orders through a page,
 * makes the fake cloud refuse, hang or lose its answer, moves the fake clock on, and compares the
 * pending jobs with what was sent. Pages can be ended and started again over the same jobs and
 * storages, which is how crashes and reopened projects are played. The common thread is that a
 * paid job is neither ordered twice nor lost, and that a late result doesn't push out newer work.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GenerationJob, GenerationKind, GenerationRequest } from '#common/creation/jobs.ts'
import { toastStore } from '#ui/kit/notices/toasts.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { orderErrorOf } from '../model/requests/jobs.ts'
import { commitWorkflow, editCopy } from '../model/workflow/changes.ts'
import { artifact, artifactId, fullState, idOf, projectOf } from '../model/workflow/fixture.ts'
import { normalizeWorkflowState } from '../model/workflow/normalize.ts'
import { resultKinds, signedInWorkflowState, type WorkflowState } from '../model/workflow/state.ts'
import { createTaskLock } from '../model/workflow/task-lock.ts'
import { titleDraftOf } from '../model/workflow/title.ts'
import type { Workflow } from '../workspace/workflow/workflow-store.ts'
import { shownProgress } from './state.ts'
import { createGeneration } from './step-orders.ts'

// Polls and waiting limits run on this clock, so they only happen when a test advances it, and
// half an hour of waiting takes no real time.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The toast store is shared by the whole module, so this reads the newest toast, whichever page or
 * step has raised it.
 */
const said = () => toastStore.read().at(-1)?.text
/**
 * Status 503 stands for an answer that leaves the outcome open, while 402 is a plain refusal. The
 * message repeats the status, so tests can recognise it in toasts and labels.
 */
const failure = (status: number) => Object.assign(new Error(`status ${status}`), { status })
const plain: Partial<WorkflowState> = {
  avatarMode: 'video',
  pendingJobs: {},
  effectsMode: 'custom',
  styleEnabled: false,
  pip: false,
  bgm: false,
  coverRecipe: '',
  videoStale: false,
}

/**
 * Everything declared here outlives a single page: jobs, storages and the workflow stay when a
 * page ends, so a later `start` meets them as a real restart would. The members of `cloud` are
 * read at the time of each call, which lets a test replace them halfway.
 */
function setUp(more: Partial<WorkflowState> = {}) {
  const storages = { steps: memoryStorage(), titles: memoryStorage(), previews: memoryStorage() }
  const jobs = new Map<string, GenerationJob>()
  // Counts requests, also those that fail or repeat a key. `jobs.size` counts the jobs that came
  // of them, so the two can differ.
  const sent: GenerationRequest[] = []
  const cloud = {
    /** The status with which every question about a job is refused. */
    trouble: 0,
    // The key makes an order idempotent: a repeated key gets the job it already has. Ids follow
    // the number of jobs, so the first is `e0` and the second `e1`, which the tests rely on.
    create: async (body: GenerationRequest, key: string): Promise<GenerationJob> => {
      const id = idOf(`e${jobs.size}`)
      const job = jobs.get(key) ?? ({ id, kind: body.kind, status: 'running', snapshot: body } as const)
      jobs.set(key, job)
      return job
    },
    call: async (_: string): Promise<unknown> => ({ catalog_version: 7 }),
    search: Promise.resolve(),
    /** What the look for a job by its key waits for. */
    lookup: Promise.resolve(),
    assets: [{ id: idOf('5'), kind: 'music', name: '晨光', created_at: 1 }],
    /** The ids of what was picked on this machine as a video's own sound. */
    ownSounds: [] as string[],
    title: '',
    history: [] as { content: string }[],
  }
  const shown: string[] = []
  let state = fullState({ ...plain, ...more })
  const original = { id: idOf('a0'), kind: 'video', name: '原片', created_at: 1 }
  const active = projectOf({ outputs: [{ role: 'source', source_revision: 1, asset: original }] })
  const draft = {}
  /** The stored workflow, which a restart after a crash begins with. */
  let onDisk = state
  // Only a flush reaches the disk. What is changed after the last one is gone when `restart` is
  // called without a state, just as after a kill.
  const flush = async () => {
    onDisk = state
  }

  /** Opens the page with the current workflow. */
  function start() {
    const lock = createTaskLock(() => {})
    const workflow = {
      hydrated: true,
      read: () => state,
      // Each change goes through `commitWorkflow`, which may drop pending jobs or artifacts that
      // no longer fit, and is then reported to the orders. Without `watch` they would go on with
      // outdated settings.
      update(change) {
        state = commitWorkflow(state, typeof change === 'function' ? change(state) : { ...state, ...change })
        orders.watch(state)
      },
      searched: () => cloud.search,
      captureTitleDraft: () => titleDraftOf(state),
      // Writes the title directly, without `commitWorkflow` or `watch`, and always reports that it
      // was applied.
      applyTitle(_, title) {
        state = { ...state, title }
        return true
      },
      acquireTextTask: lock.acquire,
      isTextTaskBusy: lock.isBusy,
    } as Partial<Workflow> as Workflow
    const orders = createGeneration({
      // The user id has to agree with the scope `ann:<project>` that is opened below.
      snapshot: () => ({ generation: 1, user: { id: 'ann', phone_masked: '' }, reason: 'login' }),
      storage: { steps: () => storages.steps, titles: () => storages.titles, previews: () => storages.previews },
      workflow: () => workflow,
      workspace: () => ({
        loading: false,
        active,
        flush,
        refresh: async () => active,
        patchDraft: patch => Object.assign(draft, patch),
      }),
      speech: () => ({ ownerId: 'ann', phase: 'unavailable' }),
      // Recorded before the cloud is asked, so an order counts as sent even if its answer is an
      // error.
      create(body, key) {
        sent.push(body)
        return cloud.create(body, key)
      },
      // A key without a job is answered with `unknown` and not with an error, which tells an order
      // that never arrived from a failed lookup. The wait on `cloud.lookup` lets a test hold the
      // answer back.
      async jobByKey(key) {
        await cloud.lookup
        return jobs.get(key) ?? { status: 'unknown' }
      },
      // With `trouble` set, even an existing job can't be asked about. It is reset to 0 to let the
      // polls through again.
      async job(id) {
        if (cloud.trouble) throw failure(cloud.trouble)
        const job = [...jobs.values()].find(job => job.id === id)
        if (!job) throw failure(404)
        return job
      },
      media: async id => ({ asset: { id, kind: 'video', name: '成品', created_at: 1 }, url: 'x' }),
      call: ((_: string, path: string) => cloud.call(path)) as never,
      assets: async () => cloud.assets,
      // Visits each value of the copy and prefixes the ids listed in `ownSounds` with `local-`.
      // That altered id is the only sign by which a sound picked on this machine can be told from
      // the music of the account.
      localizeMedia: async value =>
        JSON.parse(JSON.stringify(value), (_, id) => (cloud.ownSounds.includes(id) ? `local-${id}` : id)),
      copyHistory: async () => ({ items: cloud.history }),
      saveCopyHistory: async content => void cloud.history.push({ content }),
      generate: async () => ({ id: idOf('1'), kind: 'title', provider: 'qwen', text: cloud.title }),
      lookup: async () => undefined,
      show: path => void shown.push(path),
      assetsChanged: () => {},
      // Always draws the first candidate, so a test can predict the chosen track.
      random: () => 0,
    })
    const end = orders.open(`ann:${state.projectId}`)
    // The orders learn the initial workflow this way. Later changes reach them through `update`.
    orders.watch(state)
    return { workflow, end, wake: orders.wake, ...orders.generation }
  }
  /** Ends the last job, and waits until the page has polled it. */
  async function finish(end: Partial<GenerationJob> = { status: 'succeeded', artifact_id: idOf('ab') }) {
    // Replacing the value of an existing key keeps its place in the map, so the last entry is the
    // job that was created last. With `{}` the job stays as it is and only three seconds pass,
    // enough for the page to poll.
    const [key, job] = [...jobs].at(-1) ?? []
    if (key && job) jobs.set(key, { ...job, ...end })
    await vi.advanceTimersByTimeAsync(3000)
  }
  /** Restarts the program with the stored workflow, or with `from`. */
  function restart(page: { end(): void }, from = onDisk) {
    // The old page has to end first, or both would follow the same job and write the same state.
    page.end()
    state = from
    return start()
  }
  return { cloud, jobs, sent, shown, storages, draft, start, restart, finish, state: () => state }
}

test.each<[GenerationKind, string, string]>([
  ['voice', 'audio', '生成完成'],
  ['avatar', 'avatar', '生成完成，可在我的作品中查看和下载'],
  ['effects', 'video', '生成完成，可在我的作品中查看和下载'],
  ['cover', 'cover', '生成成功，封面可在我的作品中下载'],
])('%s: ordered once, and its result taken over', async (kind, result, sentence) => {
  const { sent, start, finish, state, draft } = setUp()
  const page = start()
  // Both presses start before either has an answer. The second is refused, not queued, so it
  // resolves to false.
  const [first, second] = await Promise.all([page.generate(kind), page.generate(kind)])
  // The elements are evaluated from left to right: the number of sent orders is read before the
  // third press, which is refused because the job is now pending.
  expect([first, second, sent.length, await page.generate(kind)]).toEqual([true, false, 1, false])
  // Of the originals, those that are made from now on aren't passed over.
  expect(draft).toEqual(kind === 'effects' || kind === 'cover' ? { newestOriginal: idOf('a0') } : {})
  await finish()
  expect([state().artifacts[result as 'audio']?.id, state().pendingJobs, said()]).toEqual([idOf('ab'), {}, sentence])
  expect(page.hasPendingOriginal(kind, state())).toBe(false)
  page.end()
})

// The change of colour takes the job out of `pendingJobs` but not out of the storage. The job then
// succeeds with nobody waiting, and the old video stays. Only when the colour is set back does the
// stored order match the settings again, and the press with `retry` fetches its result instead of
// sending a second order.
test('a result whose settings have changed is kept back, and found again without another order', async () => {
  const { sent, start, finish, state, shown } = setUp()
  const before = start()
  await before.generate('effects')
  before.workflow.update({ colorGrade: '达芬奇模版12' })
  expect(state().pendingJobs.effects).toBeUndefined()
  await finish()
  expect(state().artifacts.video?.id).toBe(artifactId('video'))
  before.end()

  const after = start()
  expect(after.hasPendingOriginal('effects', state())).toBe(false)
  after.workflow.update({ colorGrade: fullState().colorGrade })
  expect(after.hasPendingOriginal('effects', state())).toBe(true)
  await after.generate('effects', { retry: true })
  await finish({})
  expect([state().artifacts.video?.id, sent.length, shown]).toEqual([idOf('ab'), 1, ['/effects']])
  after.end()
})

test.each([
  ['effects', 'video'],
  ['cover', 'cover'],
] as const)('%s: a press while the paid result is still looked for waits, and pays for nothing', async (kind, role) => {
  const { cloud, sent, start, state } = setUp({ artifacts: { ...fullState().artifacts, [role]: undefined } })
  const page = start()
  let end = () => {}
  // The search for results is still open when the button is pressed. The update below plays the
  // result that it finds, and must come before `end()`, since the press looks at the project again
  // once the search is over.
  cloud.search = new Promise(resolve => {
    end = resolve
  })
  const pressed = page.generate(kind)
  page.workflow.update(state => ({ ...state, artifacts: { ...state.artifacts, [role]: artifact(role, idOf('ab')) } }))
  end()
  expect([await pressed, sent, state().artifacts[role]?.id]).toEqual([true, [], idOf('ab')])

  // If the search finds nothing or hangs, the step is ordered.
  page.workflow.update(state => ({ ...state, artifacts: { ...state.artifacts, [role]: undefined } }))
  // A promise that never settles plays a search that hangs. The press gives up on it within the
  // ten seconds that are advanced below, so the button can't be blocked for good.
  cloud.search = new Promise(() => {})
  const again = page.generate(kind)
  await vi.advanceTimersByTimeAsync(10_000)
  expect([await again, sent.length]).toEqual([true, 1])
  page.end()
})

test('a page that is started again goes on following what was ordered, also while the cloud is away', async () => {
  const { cloud, sent, start, finish, state } = setUp()
  const before = start()
  await before.generate('avatar')
  before.end()
  const after = start()
  // Without a status in the change the job keeps running and only its progress is replaced.
  await finish({ progress: { stage: 'processing', percent: 40, label: '正在生成口型' } })
  const label = () => shownProgress(after.store.read(), state())?.progress?.label
  expect(label()).toBe('正在生成口型')
  cloud.trouble = 503
  // The job succeeds here, but the refused poll hides it: the label shows the error until
  // `trouble` is cleared, and the pending job must survive that.
  await finish()
  expect(label()).toBe('status 503')
  cloud.trouble = 0
  await finish()
  expect([state().artifacts.avatar?.id, sent.length]).toEqual([idOf('ab'), 1])
  after.end()
})

// Two moments of a crash are played. The first restart shows that the edited copy was flushed
// along with the order, or its settings would no longer match it. The second shows that the result
// was flushed as well, because by then there is no open order left that could bring it back.
test('a kill takes neither the settings of an open order nor a result whose order is forgotten', async () => {
  const { cloud, start, restart, finish, state } = setUp()
  const { create } = cloud
  const first = start()
  first.workflow.update({ copy: '刚写的' })
  // The job is created and paid for, but the page only sees a 503. This lost answer recurs in the
  // tests below, which keep the original `create` to put it back afterwards.
  cloud.create = (body, key) => create(body, key).then(() => Promise.reject(failure(503)))
  await first.generate('voice')
  const second = restart(first)
  expect(second.hasPendingOriginal('voice', state())).toBe(true)
  cloud.create = create
  await second.generate('voice')
  await finish()
  restart(second).end()
  expect(state().artifacts.audio?.id).toBe(idOf('ab'))
})

test.each<[GenerationKind, { remix?: boolean }]>([
  ['voice', {}],
  ['avatar', {}],
  ['effects', {}],
  ['effects', { remix: true }],
  ['cover', {}],
])('%s %o: an order that the computer slept through is gone on with, and not made again', async (kind, options) => {
  const { cloud, sent, start, finish, state } = setUp()
  const { create } = cloud
  const page = start()
  // The cloud has the job at once, but the answer takes two seconds and is an error. The wake
  // after one second therefore falls in the middle of the submission, and both must settle on `e0`
  // without a second request.
  cloud.create = async (body, key) => {
    await create(body, key)
    await new Promise(resolve => setTimeout(resolve, 2000))
    throw failure(503)
  }
  const ordered = page.generate(kind, options)
  await vi.advanceTimersByTimeAsync(1000)
  const woken = page.wake()
  await vi.advanceTimersByTimeAsync(1000)
  await Promise.all([ordered, woken])
  expect(state().pendingJobs[kind]).toBe(idOf('e0'))
  await finish()
  expect([state().pendingJobs[kind], sent.length]).toEqual([undefined, 1])
  page.end()
})

test('a copy that is dubbed again stands once in the history', async () => {
  const { cloud, sent, start, finish, state } = setUp()
  const page = start()
  // A new speed makes a new voice from the same text. The fake history stores whatever it is
  // given, so the single entry proves that the page itself compares the text with the history
  // first.
  for (const speed of [1, 1.2]) {
    page.workflow.update({ speed })
    await page.generate('voice')
    await finish()
  }
  expect([sent.length, cloud.history]).toEqual([2, [{ content: state().copy }]])
  page.end()
})

test('waking up orders nothing that has not arrived', async () => {
  const { cloud, sent, start, state } = setUp()
  const page = start()
  // Unlike a lost answer, no job is created here, so the lookup by key says `unknown`. A wake may
  // ask about the order but must not send it again: that would cost money without a press.
  cloud.create = async () => Promise.reject(failure(503))
  await page.generate('voice')
  await page.wake()
  expect([state().pendingJobs.voice, sent.length]).toEqual([undefined, 1])
  page.end()
})

const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)

test.each<[GenerationKind, { remix?: boolean }]>([
  ['voice', {}],
  ['avatar', {}],
  ['effects', {}],
  ['effects', { remix: true }],
  ['cover', {}],
  ['outfit', {}],
])('%s %o: a job that never ends can be left, and is found again by its button, unpaid', async (kind, options) => {
  const photoEditDrafts = { outfit: { mode: 'text', text: '西装' } } as const
  // The three cases differ in what the storage knows about the pending job: the same order, an
  // earlier one that has failed, or nothing. The case name is part of some assertions, so that a
  // failure tells which round it was.
  for (const stored of ['as ordered', 'as its failed predecessor', 'nowhere']) {
    const { jobs, sent, storages, start, restart, finish, state } = setUp({ avatarMode: 'image', photoEditDrafts })
    const isLeavable = (page: ReturnType<typeof start>) => page.store.read().leavable.includes(kind)
    const first = start()
    await first.generate(kind, options)
    // A job that was ordered just now can be left after a time between 29 and 31 minutes.
    await minutes(29)
    expect(isLeavable(first)).toBe(false)
    await minutes(2)
    expect(isLeavable(first)).toBe(true)

    // The job may have been ordered again in "我的作品", or on another computer.
    let id = idOf('e0')
    if (stored === 'as its failed predecessor') {
      const [job] = jobs.values()
      if (!job) throw new Error('Nothing was ordered')
      id = idOf('e9')
      // The repeated job is added last, so `finish` will end this one. The first entry keeps its
      // place and is only marked as failed.
      jobs.set('again', { ...job, id })
      jobs.set([...jobs.keys()][0] ?? '', { ...job, status: 'failed' })
    }
    if (stored === 'nowhere') storages.steps.entries.clear()
    const page = restart(first, { ...state(), pendingJobs: { [kind]: id } })
    // After the restart the page can't tell that the job is new, so the offer comes much sooner:
    // not yet after 0.9 minutes, but after 1.1.
    await minutes(0.9)
    expect(isLeavable(page)).toBe(false)
    await minutes(0.2)
    expect(isLeavable(page)).toBe(true)
    await page.leave(kind)
    expect([state().pendingJobs, isLeavable(page), shownProgress(page.store.read(), state())]).toEqual([
      {},
      false,
      undefined,
    ])
    // An hour later the job is still running in the cloud. Leaving must hold, so nothing may put
    // it back into `pendingJobs` without a press.
    await minutes(60)
    expect([stored, state().pendingJobs]).toEqual([stored, {}])

    // A remix is pressed without `retry` and must still find its job. In each case the pending id
    // is the left job's and the count of sent orders stays at 1.
    await page.generate(kind, { retry: !options.remix, ...options })
    expect([stored, state().pendingJobs, sent.length]).toEqual([stored, { [kind]: id }, 1])
    await minutes(1.1)
    expect(isLeavable(page)).toBe(true)
    await finish()
    expect([state().pendingJobs, sent.length]).toEqual([{}, 1])
    page.end()
  }
})

const template = { schema: 'morvia.template-package', schema_version: 1, template_id: 'other' }

// The job `e9` wasn't ordered by this page, and its snapshot doesn't agree with the project.
// Leaving it must not store it as the answer to the project's settings, or the next press would
// fetch a film that differs from what is on the screen.
test.each<[string, Partial<WorkflowState>, snapshot: object]>([
  ['with a template, and the project has none', {}, { standard_package: { manifest: template } }],
  ['and the project lacks a setting', { pip: true }, {}],
])('a film that was ordered again %s can be left, and the next order is no other one', async (_, more, snapshot) => {
  const { jobs, sent, start, state } = setUp({ ...more, pendingJobs: { effects: idOf('e9') } })
  const kind = 'standard_package' in snapshot ? 'standard_packaging' : 'effects'
  jobs.set('again', { id: idOf('e9'), kind, status: 'running', snapshot: { ...snapshot } })
  const page = start()
  // Advances no time, but lets the promises that are already settled run on, so the page has seen
  // the job before it is left.
  await vi.advanceTimersByTimeAsync(0)
  expect([await page.leave('effects'), state().pendingJobs]).toEqual([true, {}])
  page.workflow.update({ pip: false })
  await page.generate('effects', { retry: true })
  // The map already held one job, so the new order gets `e1`.
  expect([sent.length, state().pendingJobs]).toEqual([1, { effects: idOf('e1') }])
  page.end()
})

test.each<GenerationKind>(['voice', 'cover'])(
  '%s: a left job that has ended since is offered at a wake and when the project is opened',
  async kind => {
    // The cover starts with the digital human alone, and the voice with no artifacts at all, so
    // neither has an earlier result of its own that could be mistaken for the left one.
    const { avatar } = fullState().artifacts
    const { start, restart, finish, state } = setUp({ artifacts: kind === 'cover' ? { avatar } : {} })
    const page = start()
    await page.generate(kind)
    await page.leave(kind)
    await page.wake()
    // The job is still running at the first wake, so there is nothing to offer yet.
    expect(page.store.read().made).toEqual([])
    await finish()
    await page.wake()
    expect(page.store.read().made).toEqual([kind])

    const later = restart(page, state())
    await finish({})
    expect(later.store.read().made).toEqual([kind])
    // The press takes the finished result over, which also clears the offer. The restart after it
    // checks that the order was forgotten on the disk too, and isn't offered again.
    await later.generate(kind)
    await finish({})
    expect([state().pendingJobs, later.store.read().made]).toEqual([{}, []])
    const last = restart(later)
    await finish({})
    expect(last.store.read().made).toEqual([])
    last.end()
  },
)

test('a voice that was left is found again after an edit of the copy that was taken back', async () => {
  const { sent, start, finish, state } = setUp()
  const page = start()
  page.workflow.update(state => editCopy(state, `${state.copy}！`))
  await page.generate('voice')
  await page.leave('voice')
  const { copy } = state()
  // Changes the copy and restores it. The stored order is found by its settings, so the edit in
  // between must leave no trace that prevents the match.
  for (const text of [`${copy}a`, copy]) page.workflow.update(state => editCopy(state, text))
  await page.generate('voice', { retry: true })
  await finish()
  expect([state().artifacts.audio?.id, sent.length]).toEqual([idOf('ab'), 1])
  page.end()
})

test.each<[string, (state: WorkflowState) => WorkflowState]>([
  ['text', state => editCopy(state, `${state.copy}快来！`)],
  ['speaker', state => ({ ...state, voiceId: idOf('c9') })],
])('a lost voice takes no digital human out of the project that was made since with another %s', async (_, change) => {
  const { cloud, start, finish, state } = setUp({ artifacts: {} })
  const { create } = cloud
  const page = start()
  const { copy, voiceId } = state()
  cloud.create = (body, key) => create(body, key).then(() => Promise.reject(failure(503)))
  await page.generate('voice')
  cloud.create = create
  page.workflow.update(change)
  await page.generate('voice')
  await finish()
  await page.generate('avatar')
  // Going back to the old text and speaker makes the lost voice match again. Following it would
  // remove the digital human, so a wake leaves it alone, first while that job runs and then when
  // its result is there. The button still offers the lost voice.
  for (const _ of ['still being made', 'made']) {
    page.workflow.update(state => editCopy({ ...state, voiceId }, copy))
    await page.wake()
    expect([state().pendingJobs.voice, page.hasPendingOriginal('voice', state())]).toEqual([undefined, true])
    await finish()
  }
  expect(state().artifacts.avatar?.id).toBe(idOf('ab'))
  page.end()
})

test.each<[GenerationKind, Partial<WorkflowState>, GenerationKind]>([
  ['effects', { colorGrade: '达芬奇模版12' }, 'effects'],
  ['cover', { coverStyle: 3 }, 'cover'],
  ['avatar', { trimPauses: false }, 'avatar'],
  ['voice', { voiceId: idOf('c9') }, 'voice'],
  // Their results would take these out of the project.
  ['effects', {}, 'cover'],
  ['outfit', {}, 'avatar'],
])('a lost order (%s %o) replaces no %s that was made since, until it is asked for', async (kind, other, made) => {
  const { cloud, jobs, start, restart, finish, state } = setUp({
    avatarMode: 'image',
    photoEditDrafts: { outfit: { mode: 'text', text: '西装' } },
  })
  const { create } = cloud
  const page = start()
  const before = state()
  cloud.create = (body, key) => create(body, key).then(() => Promise.reject(failure(503)))
  await page.generate(kind)
  cloud.create = create
  page.workflow.update(other)
  await page.generate(made)
  await finish()
  // Sets just the changed settings back to their values from before, so the lost order matches
  // again. In the rows without a change this does nothing, as the newer result there belongs to
  // another step.
  page.workflow.update(Object.fromEntries(Object.keys(other).map(name => [name, before[name as 'copy']])))
  await page.wake()
  const later = restart(page, state())
  await later.wake()
  expect([state().pendingJobs, state().artifacts[resultKinds[made]]?.id]).toEqual([{}, idOf('ab')])
  expect(later.hasPendingOriginal(kind, state())).toBe(true)
  await later.generate(kind, { retry: true })
  // The press with `retry` follows the lost job `e0`. Two jobs in all means that no third one was
  // ordered.
  expect([state().pendingJobs[kind], jobs.size]).toEqual([idOf('e0'), 2])
  later.end()
})

test('a lost first voice is followed after a restart, although the project has an edited photo', async () => {
  const { cloud, start, restart, state } = setUp({
    avatarMode: 'image',
    title: '',
    artifacts: { outfit: fullState().artifacts.outfit },
  })
  const { create } = cloud
  const page = start()
  // Nothing in this project was made from a voice, so following the lost one replaces no later
  // work and a wake may do it unasked.
  cloud.create = (body, key) => create(body, key).then(() => Promise.reject(failure(503)))
  await page.generate('voice')
  const later = restart(page)
  await later.wake()
  expect(state().pendingJobs.voice).toBe(idOf('e0'))
  later.end()
})

/** A page that has lost the answer to its order of this step, and whose wake still asks for it until `answer` is called. */
async function askingFor(kind: GenerationKind, more: Partial<WorkflowState>) {
  const { cloud, start, state } = setUp(more)
  const { create } = cloud
  const page = start()
  cloud.create = (body, key) => create(body, key).then(() => Promise.reject(failure(503)))
  await page.generate(kind)
  cloud.create = create
  let answer = () => {}
  // Set only after the order has failed, so that the wake is what hangs on the lookup. Advancing
  // by 0 below lets it get that far before the test goes on.
  cloud.lookup = new Promise(resolve => {
    answer = resolve
  })
  const woken = page.wake()
  await vi.advanceTimersByTimeAsync(0)
  return {
    page,
    state,
    // Hands back the promise of the wake, so that awaiting `answer()` also waits for what the wake
    // does with the reply.
    answer() {
      answer()
      return woken
    },
  }
}

test('a voice that is ordered while a wake still asks for a lost one is the one that is waited for', async () => {
  const { page, state, answer } = await askingFor('voice', { artifacts: {}, title: '' })
  page.workflow.update({ voiceId: idOf('c9') })
  // The new order becomes `e1` while the wake still asks about `e0`. The late answer must not
  // overwrite a pending job that the user ordered in the meantime.
  await page.generate('voice')
  await answer()
  expect(state().pendingJobs.voice).toBe(idOf('e1'))
  page.end()
})

test.each<[GenerationKind, string]>([
  ['voice', 'a wake'],
  ['outfit', 'a wake'],
  ['avatar', 'a wake'],
  ['avatar', 'its project'],
  ['effects', 'its project'],
  ['cover', 'its project'],
])('%s: a press on the lookup orders nothing if %s has just brought the result', async (kind, by) => {
  const { cloud, jobs, start, state } = setUp({
    avatarMode: 'image',
    photoEditDrafts: { outfit: { mode: 'text', text: '西装' } },
  })
  const { create } = cloud
  // The job has already succeeded when the answer is lost, so a single lookup brings the result.
  cloud.create = async (body, key) => {
    jobs.set(key, { ...(await create(body, key)), status: 'succeeded', artifact_id: idOf('ab') })
    throw failure(503)
  }
  const page = start()
  await page.generate(kind)
  cloud.create = create
  expect(page.hasPendingOriginal(kind, state())).toBe(true)
  if (by === 'a wake') await page.wake()
  else {
    const result = resultKinds[kind]
    page.workflow.update({ artifacts: { ...state().artifacts, [result]: artifact(result, idOf('ab')) } })
  }
  await vi.advanceTimersByTimeAsync(0)
  expect([state().pendingJobs, page.hasPendingOriginal(kind, state())]).toEqual([{}, false])

  // The user may have aimed at the lookup button just as the result came in, so the first press
  // counts as done and orders nothing. Two seconds later the same press is a deliberate new order,
  // and a second job appears.
  const press = () => page.generate(kind, { retry: true })
  expect([await press(), jobs.size]).toEqual([true, 1])
  await vi.advanceTimersByTimeAsync(2000)
  expect([await press(), jobs.size]).toEqual([true, 2])
  page.end()
})

test('a title that is typed while a wake still asks for a lost film stays, and the film can be asked for', async () => {
  const { page, state, answer } = await askingFor('effects', { title: '' })
  page.workflow.update({ title: '我刚写的标题' })
  // The answer has to be judged by the workflow as it is now, not as it was when the wake asked.
  // The film isn't followed, because that could cost the typed title, but it remains available to
  // a press.
  await answer()
  expect([state().title, state().pendingJobs]).toEqual(['我刚写的标题', {}])
  expect(page.hasPendingOriginal('effects', state())).toBe(true)
  page.end()
})

test.each<[GenerationKind, string]>([
  ['avatar', 'at once'],
  ['effects', 'once it is taken back'],
])('%s: a lost order is followed %s if the colour grade is changed while a wake still asks', async (kind, when) => {
  const { page, state, answer } = await askingFor(kind, { title: '' })
  const { colorGrade } = state()
  page.workflow.update({ colorGrade: '达芬奇模版12' })
  await answer()
  // The colour grade is no part of an avatar order, so that job is followed as soon as the answer
  // comes. For the effects it matters: the order matches only after the colour is restored, and it
  // then takes another wake to pick it up.
  if (when !== 'at once') {
    expect(state().pendingJobs).toEqual({})
    page.workflow.update({ colorGrade })
    await page.wake()
  }
  expect(state().pendingJobs).toEqual({ [kind]: idOf('e0') })
  page.end()
})

test.each([
  ['the typed title, also after a second generated one', '面包 13800000000', '面包 13800000000'],
  ['without a typed one, the generated one before', '', '第一个'],
])('a generated title can be taken back until it is changed: %s', async (_, typed, former) => {
  const { cloud, start, state } = setUp({ title: typed })
  const page = start()
  async function offerAfter(text: string) {
    cloud.title = text
    page.generateTitle()
    // `generateTitle` returns no promise, so the test lets its pending work run before it reads
    // the title.
    await vi.advanceTimersByTimeAsync(0)
    expect([state().title, said()]).toEqual([text, '标题已生成'])
    return toastStore.read().at(-1)?.action
  }
  const isOffered = () => toastStore.read().some(({ text }) => text === '标题已生成')
  // With an empty title there is nothing to restore, so the first toast has no action.
  expect((await offerAfter('第一个'))?.label).toBe(typed ? '恢复原标题' : undefined)
  const offer = await offerAfter('第二个')
  // Undoing the second title leads to the typed one where there was one, skipping the first
  // generated title. Otherwise it leads to that first title.
  offer?.run()
  expect([state().title, isOffered()]).toEqual([former, false])

  const late = await offerAfter('第三个')
  page.workflow.update({ title: '第三个，改过' })
  // The action was taken from the toast before the edit. Running it afterwards must not overwrite
  // what the user has typed since.
  late?.run()
  expect([state().title, isOffered()]).toEqual(['第三个，改过', false])
  page.end()
})

test('a refusal to tell about a job frees the window once it lasts, and its order stays', async () => {
  const { cloud, sent, start, finish, state } = setUp()
  const page = start()
  await page.generate('avatar')
  // Each refusal lasts 0.9 minutes, with a spell of working polls between them. The job stays
  // pending, so the refusals don't add up: only the last one, extended to 1.1 minutes, is long
  // enough to stop the waiting.
  for (const trouble of [403, 0, 403]) {
    expect(state().pendingJobs.avatar).toBe(idOf('e0'))
    cloud.trouble = trouble
    await minutes(0.9)
  }
  await minutes(0.2)
  expect([said(), state().pendingJobs, page.hasPendingOriginal('avatar', state())]).toEqual(['status 403', {}, true])
  cloud.trouble = 0
  await page.generate('avatar', { retry: true })
  await finish()
  expect([state().artifacts.avatar?.id, sent.length]).toEqual([idOf('ab'), 1])
  page.end()
})

test("a one-click video's job is offered by its step until the workflow shows the result", async () => {
  const { cloud, start, finish, state } = setUp()
  const page = start()
  const { voiceId, copy } = state()
  const body = { kind: 'voice', reference_id: voiceId, text: copy, speed: 1, emotion: '自然.mp3' } as const
  // Asks the cloud directly, as a one-click video does, so the order doesn't show up in `sent`.
  const { id } = await cloud.create(body, 'quick')
  await page.keepOrder('voice', { key: `${idOf('1')}-voice`, jobId: id, body }, state())
  expect(page.hasPendingOriginal('voice', state())).toBe(true)
  // The job has ended, but the order may only be forgotten once the workflow holds the artifact,
  // which the next line adds.
  await finish()
  page.workflow.update({ artifacts: { ...state().artifacts, audio: artifact('audio', idOf('ab')) } })
  await finish({})
  expect(page.hasPendingOriginal('voice', state())).toBe(false)
  page.end()
})

test("a one-click video's order without an answer leaves the paid job of the same step where its button finds it", async () => {
  const { jobs, sent, start, state } = setUp()
  const page = start()
  await page.generate('voice')
  await page.leave('voice')
  const [body] = sent
  if (!body) throw new Error('Nothing was ordered')
  // This order has the same body but no job id. Storing it must not displace the order whose job
  // is known, or the next press would pay again: the expected outcome is `e0` and a single job.
  await page.keepOrder('voice', { key: `${idOf('1')}-voice`, body }, state())
  await page.generate('voice', { retry: true })
  expect([state().pendingJobs.voice, jobs.size]).toEqual([idOf('e0'), 1])
  page.end()
})

test('a voice that was left is no longer offered once a one-click video has spoken the same', async () => {
  const { sent, start, finish, state } = setUp()
  const page = start()
  await page.generate('voice')
  await page.leave('voice')
  expect(page.hasPendingOriginal('voice', state())).toBe(true)
  // The artifact has another id than the left job would have, but it carries the same order body.
  // For a voice that is enough to make the left one superfluous.
  page.workflow.update({ artifacts: { ...state().artifacts, audio: artifact('audio', idOf('ac'), sent[0]) } })
  await finish({})
  expect(page.hasPendingOriginal('voice', state())).toBe(false)
  page.end()
})

test.each<[GenerationKind, 'avatar' | 'video' | 'cover']>([
  ['avatar', 'avatar'],
  ['effects', 'video'],
  ['cover', 'cover'],
])('an open %s order is ended by its own result from the project, not by the one before', async (kind, result) => {
  const { cloud, sent, start, restart, finish, state } = setUp()
  const { create } = cloud
  // Lets the project show a result made from the same order body but with the id of choice: `ac`
  // is another result, `ab` the one that the lost job will have.
  const showing = (id: string) => ({
    ...state(),
    artifacts: { ...state().artifacts, [result]: artifact(result, id, sent[0]) },
  })
  const first = start()
  cloud.create = (body, key) => create(body, key).then(() => Promise.reject(failure(503)))
  await first.generate(kind)
  const second = restart(first, showing(idOf('ac')))
  // An unrelated change, made only so that the orders look at the workflow again while it shows
  // the other result.
  second.workflow.update({ voiceSearch: '小满' })
  await finish()
  expect(second.hasPendingOriginal(kind, state())).toBe(true)
  const third = restart(second, showing(idOf('ab')))
  await finish({})
  expect(third.hasPendingOriginal(kind, state())).toBe(false)
  third.end()
})

test('a job that may have made something stays to be asked about; one that failed does not', async () => {
  const { sent, start, finish, state } = setUp()
  const page = start()
  await page.generate('effects')
  // The provider may have made something, so the order is kept, no failure is noted in the
  // project, and the next press asks about the same job instead of paying for a new one.
  await finish({ status: 'failed', error: 'PROVIDER_SUBMISSION_UNKNOWN' })
  expect([said(), state().effectsError, state().pendingJobs]).toEqual(['生成回执待核验，请勿重复提交', undefined, {}])
  expect(page.hasPendingOriginal('effects', state())).toBe(true)
  await page.generate('effects', { retry: true })
  await finish({})
  expect([sent.length, said()]).toEqual([1, '生成回执待核验，请勿重复提交'])

  await page.generate('cover')
  await finish({ status: 'failed', error: 'NO_TIMED_SPEECH' })
  expect([said(), page.hasPendingOriginal('cover', state())]).toEqual([expect.stringContaining('未识别到'), false])
  await page.generate('cover', { retry: true })
  // One order for the effects and two for the cover: a definite failure removes the stored order,
  // so even a press with `retry` orders anew.
  expect(sent).toHaveLength(3)
  page.end()
})

test.each<GenerationKind>(['voice', 'avatar', 'effects', 'cover', 'outfit'])(
  '%s: why an order has failed stays with the project until the next one',
  async kind => {
    // Takes the state through JSON and the normalizer, as loading a stored project would. An error
    // that the normalizer dropped would be missing after the restart.
    const stored = (state: WorkflowState) =>
      normalizeWorkflowState(signedInWorkflowState, JSON.parse(JSON.stringify(state)))
    const { cloud, start, restart, finish, state } = setUp({
      avatarMode: 'image',
      effectsError: undefined,
      photoEditDrafts: { outfit: { mode: 'text', text: '西装' } },
    })
    const { create } = cloud
    const first = start()
    await first.generate(kind, { retry: true })
    await finish({ status: 'failed' })
    const second = restart(first, stored(state()))
    expect(orderErrorOf(state(), kind)).toBe('生成失败，请重试')

    // A refusal creates no job, and its message replaces the earlier failure.
    cloud.create = () => Promise.reject(failure(402))
    await second.generate(kind, { retry: true })
    expect(orderErrorOf(state(), kind)).toBe('status 402')

    // An unclear answer doesn't count as a failure.
    cloud.create = (body, key) => create(body, key).then(() => Promise.reject(failure(503)))
    await second.generate(kind, { retry: true })
    expect([orderErrorOf(state(), kind), second.hasPendingOriginal(kind, state())]).toEqual([undefined, true])
    second.end()
  },
)

test('neither a lost connection nor an ended sign-in stays as the failure of an order', async () => {
  const { cloud, sent, start, state } = setUp({ avatarMode: 'image' })
  const page = start()
  for (const status of [0, 401, 503]) {
    // The request for the catalog version fails, which comes before the order itself, so nothing
    // is sent. The user is told in a toast, but the project keeps no failure, since none of these
    // says anything about the order.
    cloud.call = () => Promise.reject(failure(status))
    await page.generate('avatar')
    expect([said(), orderErrorOf(state(), 'avatar'), sent]).toEqual([`status ${status}`, undefined, []])
  }
  page.end()
})

test('what is changed while the price is asked for is not ordered', async () => {
  const { cloud, sent, start } = setUp({ avatarMode: 'image' })
  const page = start()
  // The change arrives while the press is waiting for the catalog version. The order would no
  // longer be what was confirmed, so it is given up, and `isOrdering` must fall back to false or
  // the step would stay blocked.
  cloud.call = async () => {
    page.workflow.update({ avatarPrompt: '微笑' })
    return { catalog_version: 7 }
  }
  expect([await page.generate('avatar'), sent.length, page.isOrdering()]).toEqual([false, 0, false])
  cloud.call = async () => ({ catalog_version: 7 })
  expect([await page.generate('avatar'), sent[0]]).toMatchObject([true, { expected_catalog_version: 7 }])
  page.end()
})

test('no film is ordered of a digital human that the search has replaced', async () => {
  const { sent, start } = setUp({ artifacts: { ...fullState().artifacts, video: undefined } })
  const page = start()
  const pressed = page.generate('effects')
  const avatar = artifact('avatar', idOf('ac'))
  // Runs while the press is still waiting for the search. The film would be made from another
  // digital human than the one on the screen, so the user has to confirm with a new press.
  page.workflow.update(state => ({ ...state, artifacts: { ...state.artifacts, avatar } }))
  expect([await pressed, sent, page.isOrdering()]).toEqual([false, [], false])
  expect(said()).toBe('原片已更新，请确认后再生成')
  page.end()
})

test('music that nobody chose is drawn before the effects are ordered', async () => {
  const { cloud, sent, start, state } = setUp({ bgm: true, bgmId: undefined })
  const { assets } = cloud
  const page = start()
  cloud.assets = []
  expect(await page.generate('effects')).toBe(false)
  expect([said(), state().effectsError]).toEqual(Array(2).fill('暂无可用背景音乐，请先上传或选择曲目'))
  // Stands first in the list, and the fake draw takes the first candidate. That the track with id
  // 5 is chosen therefore proves that the own sound was sorted out before the draw.
  const speech = { id: idOf('6'), kind: 'music', name: '店主口播', created_at: 2 }
  cloud.ownSounds = [speech.id]
  cloud.assets = [speech, ...assets]
  await page.generate('effects')
  expect([sent[0]?.bgm_id, state().bgmTrack, state().pendingJobs.effects]).toEqual([idOf('5'), '晨光', idOf('e0')])
  page.end()
})

test('nothing is ordered beside a whole video, or for another project', async () => {
  // The workflow has a project id that differs from the one the workspace has open, as in the
  // middle of a switch.
  const { sent, start } = setUp({ projectId: idOf('99') })
  const page = start()
  await page.generate('avatar')
  expect(said()).toBe('数字人项目正在切换，请稍后重试')
  page.setQuick({ busy: true, stage: 'voice', message: '' })
  expect([await page.generate('voice'), sent.length]).toEqual([false, 0])
  page.end()
  // A page that has ended refuses orders, even though its functions can still be called.
  expect(await page.generate('cover')).toBe(false)
})

test('a cover is the chosen one once it is ordered, and is not asked about when the workflow shows it', async () => {
  const { cloud, start, state, sent } = setUp({ coverDefaultsApplied: false, title: '' })
  const page = start()
  cloud.create = () => Promise.reject(failure(503))
  // Without a title there is no order, and the account's default cover may still come.
  expect([await page.generate('cover'), state().coverDefaultsApplied]).toEqual([false, false])
  page.workflow.update({ title: '厨房' })
  // The order fails, yet the flag is set: from the moment of ordering the cover counts as chosen,
  // and a default that arrives later must not replace it.
  expect([await page.generate('cover'), state().coverDefaultsApplied]).toEqual([false, true])
  expect([page.hasPendingOriginal('cover', state()), said()]).toEqual([true, '生成失败'])
  // The refused press without a title sent nothing, so `sent[0]` is the order with the title. A
  // cover that carries this body settles the open question, although the cloud never created a job
  // for it.
  page.workflow.update({ artifacts: { ...state().artifacts, cover: artifact('cover', idOf('ac'), sent[0]) } })
  expect(page.hasPendingOriginal('cover', state())).toBe(false)
  page.end()
})
