/*
 * Runs the one-click video runner against a simulated cloud and disk under fake timers. A `World`
 * holds the jobs, titles and stored records and outlives the programs that `boot` starts on it, so
 * a second `boot` on the same world plays a restart. Tests replace single needs of the runner to
 * lose, refuse or delay answers, then compare the messages told, the status of the stored run and
 * above all `world.paid()`, which shows whether a step was ordered twice. Later tests add the
 * ledger of single steps, which shares the jobs of the same world.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SettingValues } from '#common/creation/default-settings.ts'
import type { GenerationJob, GenerationKind } from '#common/creation/jobs.ts'
import { Failure } from '#common/failure.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { avatarJobBody } from '../model/requests/bodies.ts'
import { layOver, type QuickVideoRun } from '../model/requests/quick-video-run.ts'
import { defaultVoiceDesign } from '../model/voice/design.ts'
import { commitWorkflow } from '../model/workflow/changes.ts'
import { fullState, idOf } from '../model/workflow/fixture.ts'
import { projectRef, type WorkflowState } from '../model/workflow/state.ts'
import { titleDraftOf } from '../model/workflow/title.ts'
import { createPendingGenerationLedger } from '../orders/ledger.ts'
import { boot, createWorld, defaults, endOfResults, music, readyState, voice, type World } from './quick-fixture.ts'
import { mayPayForVoice, type QuickVideoNeeds } from './quick-video.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * In alphabetical order, not in the order of making, because it is compared directly with
 * `world.paid()`. A kind that was paid for twice would appear twice there and break the equality.
 */
const everything = ['avatar', 'cover', 'effects', 'title', 'voice']
/**
 * One minute of fake time, which also lets pending promises run on. A poll every 3 seconds, like
 * that for the title, gets about 20 turns in it.
 */
const soon = () => vi.advanceTimersByTimeAsync(60_000)
const fail = (status: number, message = '连接中断', code?: string) => new Failure(message, { status, code })

/** Loses the answer to the orders of a step. */
const losing = (kind: GenerationKind, world: World): Partial<QuickVideoNeeds> => ({
  // The job is created before the error is thrown, so the cloud has it and counts it as paid while
  // the program knows nothing of it. Throwing first would play an order that never arrived.
  async create(body, key) {
    const job = world.create(body, key)
    if (body.kind === kind) throw fail(503)
    return job
  },
})

/** Starts a one-click video and waits until it has ended or stopped. */
async function make(world: World, needs: Partial<QuickVideoNeeds> = {}, mode: WorkflowState['effectsMode'] = 'custom') {
  const program = boot(world, needs)
  // The promise of the start is awaited only after the clock has moved: under fake timers a start
  // that waits for a timer would never settle by itself.
  const started = program.runner.start(mode)
  await soon()
  return { ...program, started: await started }
}

test.each([
  ['with the workflow as it was last', false],
  ['with the workflow from before the start', true],
])('killed at any step and started again %s, a video is finished and nothing is ordered twice', async (_, isOld) => {
  // Each round kills the program a half step later, in a new world, until one survives. As the
  // survivor must have `dieAt` above 40, at least the 79 points from 1 to 40 have been tried
  // before the loop ends.
  for (let dieAt = 1; ; dieAt += 0.5) {
    const world = createWorld()
    const before = world.disk.get('workflow') ?? ''
    const first = boot(world, { dieAt })
    void first.runner.start('auto')
    await soon()
    if (!first.isDead()) {
      expect(dieAt).toBeGreaterThan(40)
      expect(first.seen).toEqual(['/voice', '/avatar', '/effects', '/cover', '/cover', '/publish', 'complete', 'end'])
      break
    }
    // Puts back the workflow from before the start while the stored run stays as it is, so the
    // results have to come back from the run.
    if (isOld) world.disk.set('workflow', before)
    const second = boot(world)
    void second.runner.resume()
    await soon()
    // A program killed before it stored a run leaves nothing to resume, so only a new press can
    // make the video.
    if (!world.run()) {
      void second.runner.start('auto')
      await soon()
    }
    const { artifacts, title } = second.state()
    expect([dieAt, world.paid(), world.run().status, second.told]).toEqual([dieAt, everything, 'completed', []])
    // With the old workflow put back, results are expected only if the second program showed some
    // progress; a run that had nothing left to do lays nothing over it.
    if (!isOld || second.seen.length > 0)
      expect([Object.keys(artifacts).sort(), title]).toEqual([['audio', 'avatar', 'cover', 'video'], '厨房 #清洁'])
  }
})

test.each(['auto', 'custom'] as const)('an order whose answer is lost waits for the next press, %s', async mode => {
  for (const kind of ['voice', 'avatar', 'effects', 'cover'] as const) {
    // The stored run comes back with the members of its voice design in another order.
    const { delivery, ...design } = defaultVoiceDesign()
    const world = createWorld(readyState({ bgm: true }))
    const first = boot(world, losing(kind, world))
    first.change({ voiceDesign: { delivery, ...design } })
    void first.runner.start(mode)
    await soon()
    expect(first.told).toEqual(['任务提交结果尚未确认，重新打开一键配置可继续核对同一请求'])
    expect(world.run()).toMatchObject({ stage: kind, status: 'waiting' })

    // The same program is pressed again while it still loses answers, then disposed of before
    // another is booted, so that two runners don't work on one world. In the end each kind must
    // have been paid for once, however often its order was repeated.
    expect(await first.runner.start(mode)).toBe(true)
    await soon()
    first.runner.dispose()
    const second = await make(world, {}, mode)
    expect([second.started, world.paid(), world.run().status]).toEqual([true, everything, 'completed'])
  }
})

// In this test `create` never reaches `world.create`, so nothing is paid for. A refusal with 422
// as the first answer proves that there is no job, and the run fails.
test('a refusal ends the run, but not one of an order that was sent before', async () => {
  const world = createWorld()
  const refuse = async () => Promise.reject(fail(422, '文案有误'))
  const first = await make(world, { create: refuse })
  expect([first.told, world.run().status]).toEqual([['文案有误'], 'failed'])
  const { id } = world.run()

  // Here the first answer is lost, which starts a new run as the failed one is over. The 422 that
  // follows says nothing about the order sent before it, so the run has to stay waiting instead of
  // failing.
  await make(world, { create: async () => Promise.reject(fail(503)) })
  const second = await make(world, { create: refuse })
  expect([second.told.length, world.run().status]).toEqual([1, 'waiting'])
  expect(world.run().id).not.toBe(id)
  expect(world.paid()).toEqual([])
})

test.each([
  [
    'a change of account',
    fail(409, '…', 'AUTH_STATE_CHANGING'),
    '登录状态已变化，请重新登录原账号后继续核对同一请求',
    'waiting',
  ],
  ['a job that is gone', fail(404, '任务不存在'), '任务不存在', 'failed'],
  ['no answer at all', new Error('x'), '生成任务查询中断，请继续核对同一任务', 'waiting'],
])('while a job is followed, %s stops the run', async (_, error, message, status) => {
  // Only the reading of jobs is broken, so the voice is ordered and paid for and no later step is
  // reached. A 404 is final, as there is no job left to ask about; the other two leave the outcome
  // open and the run waiting.
  const world = createWorld()
  const { told } = await make(world, { job: async () => Promise.reject(error) })
  expect([told, world.run().status, world.paid()]).toEqual([[message], status, ['voice']])
})

test('a job that may have made something after all is asked about again, not paid for again', async () => {
  const world = createWorld()
  // The job says `failed`, but its error leaves open whether something was made. The run must not
  // take that for a failure, or the next start would order a second voice; the second program
  // reads the job normally and finishes with the first one.
  const unclear = async (id: string) =>
    ({ ...world.look(id), status: 'failed', error: 'PROVIDER_SUBMISSION_UNKNOWN' }) as const
  const { told } = await make(world, { job: unclear })
  expect([told, world.run().status]).toEqual([['生成回执待核验，请勿重复提交'], 'waiting'])
  await make(world)
  expect(world.paid()).toEqual(everything)
})

test('a cover that was made and lost on its way is fetched again', async () => {
  const world = createWorld()
  let isLost = true
  const { told, state } = await make(world, {
    // The cover job looks failed until `recoverPicture` has been called and clears the flag, so
    // the video can only end if the runner recovers the picture and then reads the same job again.
    // `world.paid()` shows a single cover.
    async job(id) {
      const job = world.look(id)
      return job.kind === 'cover' && isLost ? { ...job, status: 'failed', error: 'IMAGE_DOWNLOAD_FAILED' } : job
    },
    async recoverPicture() {
      isLost = false
    },
  })
  expect([told, state().artifacts.cover?.kind, world.paid()]).toEqual([[], 'cover', everything])
})

// The last column is what has been paid for after the press. A title written by hand takes `title`
// off that list, as the run then has no need to order one.
test.each<[string, (program: ReturnType<typeof boot>) => unknown, string[]]>([
  ['ordered a step', ({ runner }) => runner.giveWay(), everything],
  ['written a title', ({ change }) => change({ title: '自己写的' }), ['avatar', 'cover', 'effects', 'voice']],
])('a waiting run goes on only at a press once the user has %s', async (_, byHand, paid) => {
  const world = createWorld()
  const first = await make(world, { create: rejecting(503) })
  const { id } = world.run()
  await byHand(first)
  const second = boot(world)
  // Resuming alone must do nothing here: no page is shown, nothing is ordered and the title stays.
  // The press that follows goes on with the same run, hence the same id.
  void second.runner.resume()
  await soon()
  expect([second.seen, second.state().title, world.paid()]).toEqual([[], first.state().title, []])
  await make(world)
  expect([world.run().id, world.paid()]).toEqual([id, paid])
})

test('on a computer whose date is ahead, a video is finished and paid for once, too', async () => {
  // `endOfResults` is in seconds, so it is multiplied by 1000, and the 1 puts the clock a single
  // millisecond past it. `afterEach` brings back the real clock.
  vi.setSystemTime(endOfResults * 1000 + 1)
  const world = createWorld()
  const { told } = await make(world)
  expect([told, world.run().status, world.paid()]).toEqual([[], 'completed', everything])
})

test('trouble with the connection is waited out', async () => {
  const world = createWorld()
  // Taken from the end, so the reads fail with 408, 403, 500, 429 and 503 in turn before the sixth
  // gets an answer. None of them may be told to the user. A 403 that doesn't go away is told, as a
  // later test shows.
  const troubles = [503, 429, 500, 403, 408]
  const job = async (id: string) => {
    const status = troubles.pop()
    if (status) throw fail(status)
    return world.look(id)
  }
  const { told } = await make(world, { job })
  expect([told, world.run().status]).toEqual([[], 'completed'])
})

test('whoever edits the copy meanwhile keeps the edit and pays for nothing more', async () => {
  const world = createWorld()
  const { runner, told, change, state } = boot(world)
  void runner.start('custom')
  // Moves in steps of 100 ms to catch the moment when the digital human has been ordered but the
  // run is not over. The edit then no longer matches the input of the run, which has to stop
  // before effects, title and cover.
  while (!world.paid().includes('avatar')) await vi.advanceTimersByTimeAsync(100)
  change({ copy: '换一个话题。' })
  await soon()
  expect(told).toEqual(['当前文案或配置已变化，旧的一键流程已停止'])
  expect([world.run().status, world.paid(), state().copy]).toEqual(['failed', ['avatar', 'voice'], '换一个话题。'])
})

const recipe = 'purchased-cover-67-s02-v1'
/** A cover whose texts the cloud writes itself: it needs no title. */
const automaticCover: Partial<WorkflowState> = {
  coverRecipe: recipe,
  coverAutomatic: true,
  coverInputSchema: {
    id: recipe,
    name: '金字侧排',
    kind: 'static',
    source_mode: 'original-pixels',
    requires_foreground: false,
    definition_sha256: '5'.repeat(64),
    text_slots: [{ key: 'headline', label: '主标题', max_length: 10, multiline: false }],
  },
}
/**
 * Some `test.each` tables call this while the module is loading, so it has to stand above them.
 * The tests above use it only inside their callbacks, which run later.
 */
const rejecting =
  (...failure: Parameters<typeof fail>) =>
  async () =>
    Promise.reject(fail(...failure))

test.each<[string, Partial<WorkflowState>, object]>([
  ['a numbered style', { coverStyle: 14 }, { template: 14 }],
  ['a template', automaticCover, { cover_recipe: recipe }],
])('%s that is chosen while the video waits is the cover that it gets', async (_, chosen, ordered) => {
  for (const goOn of ['start', 'resume'] as const) {
    const world = createWorld()
    // No job can be read, so the run stops at the voice, long before the cover is ordered. The
    // choice made after that still has to reach the cover's request, whether the user presses
    // again or the program just resumes.
    const first = await make(world, { job: rejecting(0) })
    first.change(chosen)
    first.runner.dispose()
    const { runner, state } = boot(world)
    void (goOn === 'start' ? runner.start('custom') : runner.resume())
    await soon()
    expect([world.run().status, world.paid()]).toEqual(['completed', everything])
    expect(world.run().requests?.cover).toMatchObject(ordered)
    expect(state()).toMatchObject(chosen)
  }
})

test.each<[string, Partial<WorkflowState>]>([
  ['a numbered style', { coverStyle: 14 }],
  ['a template', automaticCover],
])('%s that is chosen once the cover is ordered stays chosen, and the video ends with its cover', async (_, chosen) => {
  for (const goOn of ['start', 'resume'] as const) {
    const world = createWorld()
    const { coverStyle } = readyState()
    // The cover exists in the cloud, but its answer was lost. The run must end with that cover
    // instead of paying for one in the new style, so the artifact carries the old `coverStyle`
    // while the workflow keeps the new choice.
    const first = await make(world, losing('cover', world))
    first.change(chosen)
    first.runner.dispose()
    const { runner, state, told } = boot(world)
    void (goOn === 'start' ? runner.start('custom') : runner.resume())
    await soon()
    expect([told, world.run().status, world.paid()]).toEqual([[], 'completed', everything])
    expect(state()).toMatchObject({ ...chosen, artifacts: { cover: { snapshot: { template: coverStyle } } } })
  }
})

/** The orders of single steps, in the same cloud. */
const stepsOf = (world: World) =>
  createPendingGenerationLedger({
    owner: 'u1',
    storage: memoryStorage(),
    snapshot: () => ({ generation: 1, user: { id: 'u1', phone_masked: '' }, reason: 'login' }),
    submitJob: async (body, key) => world.create(body, key),
    jobByKey: async key => world.jobs.get(key) ?? { status: 'unknown' },
    job: async id => world.look(id),
  })

/** Has the job that was ordered with this id end in another way. */
function endJob(world: World, id: string, end: Partial<GenerationJob>) {
  const { look } = world
  world.look = asked => {
    const job = look(asked)
    return asked === idOf(id) && job.status === 'succeeded' ? { ...job, ...end } : job
  }
  return {}
}

/** A project whose single voice was ordered and left: its job is the first one. */
async function leaveVoice() {
  const world = createWorld()
  const steps = stepsOf(world)
  const { voiceId, copy } = readyState()
  const body = { kind: 'voice', reference_id: voiceId, text: copy, speed: 1, emotion: '自然.mp3' } as const
  await steps.submit('voice', readyState(), false, () => body)
  return { world, steps, body, findPaid: steps.findPaid }
}

/** The connection of a whole video with the orders of single steps. */
const besides = (steps: ReturnType<typeof stepsOf>): Partial<QuickVideoNeeds> => ({
  findPaid: steps.findPaid,
  dropOrder: steps.settledMatching,
  keepOrder: (kind, order, state) => steps.keep(kind, order, state, false, () => order.body),
})

test.each<[string, 'this one' | 'a new one', Partial<WorkflowState>, Partial<GenerationJob>]>([
  ['was left', 'this one', {}, {}],
  ['was left with another text', 'a new one', { copy: '换一个话题。' }, {}],
  ['was left and fails', 'a new one', {}, { status: 'failed' }],
])('after a voice that %s, a video speaks with %s', async (_, spoken, settings, end) => {
  const { world, findPaid } = await leaveVoice()
  const offers: boolean[] = []
  const first = boot(world, {
    findPaid,
    // Only the left voice is given another end; for other ids the spread of `false` adds nothing.
    job: async id => ({ ...world.look(id), ...(id === idOf('e0') && end) }),
    offerToLeave: isNew => {
      offers.push(isNew)
      return () => {}
    },
  })
  first.change(settings)
  void first.runner.start('custom')
  await soon()
  const isPaidAgain = spoken === 'a new one'
  expect([first.told, world.run().status]).toEqual([[], 'completed'])
  expect(world.paid()).toEqual(isPaidAgain ? [...everything, 'voice'] : everything)
  // The artifact `f0` belongs to the left job `e0`, so this tells which of the two voices the
  // video really uses, besides how many were paid for.
  expect(first.state().artifacts.audio?.id === idOf('f0')).toBe(!isPaidAgain)
  // A voice that was waited for before can be left again soon.
  expect(offers[0]).toBe('copy' in settings)
})

test('as long as a voice that was left is not known to have failed, a video pays for no other', async () => {
  const { world, findPaid } = await leaveVoice()
  // While the lookup of the left voice fails, ordering another could pay twice, so the run waits.
  // As soon as the lookup answers, the left voice is used and `everything` holds a single voice.
  const first = await make(world, { findPaid: rejecting(503) })
  expect([first.told, world.run().status]).toEqual([['上次配音的结果尚未确认，重新打开一键配置可继续核对'], 'waiting'])
  await make(world, { findPaid })
  expect([world.run().status, world.paid()]).toEqual(['completed', everything])
})

// With 410 the file is gone for good, so a new voice is paid for; its file is answered with 410 as
// well, and the run gets no further than two voices. A 422 doesn't show that the file is gone, so
// nothing is ordered again.
test.each([
  [422, ['voice']],
  [410, ['voice', 'voice']],
])('a left voice whose file is answered with %i: paid are %j', async (status, paid) => {
  const { world, findPaid } = await leaveVoice()
  await make(world, { findPaid, media: rejecting(status) })
  expect(world.paid()).toEqual(paid)
})

test.each([
  ['still hangs', 'a new one', [...everything, 'voice']],
  ['is finished at last', 'it', everything],
])(
  'when a left voice that was waited for in vain for half an hour %s, a video speaks with %s',
  async (end, _, paid) => {
    const { world, steps } = await leaveVoice()
    let mayEnd = false
    const { look } = world
    world.look = id => ({ ...look(id), ...(id === idOf('e0') && !mayEnd && { status: 'running' }) })
    // Each round waits one minute in `make` and ten more here, so the rounds end after about 11,
    // 22 and 33 minutes. Only the third passes half an hour, which is why `mayPayForVoice` turns
    // true at `count === 2`.
    for (let count = 0; count < 3; count++) {
      const { runner } = await make(world, besides(steps))
      await vi.advanceTimersByTimeAsync(10 * 60_000)
      runner.leave()
      // Moving the clock by 0 ms lets the callbacks that `leave` has set off run before the stored
      // run is read.
      await vi.advanceTimersByTimeAsync(0)
      expect(mayPayForVoice(world.run())).toBe(count === 2)
    }
    expect(world.paid()).toEqual(['voice'])
    mayEnd = end !== 'still hangs'
    await make(world, besides(steps))
    expect([world.run().status, world.paid()]).toEqual(['completed', paid])
  },
)

test.each(['before', 'while'])(
  "the voice that replaces a left one which failed %s the video asked is found by the step's own button",
  async when => {
    const { world, steps, body } = await leaveVoice()
    endJob(world, 'e0', { status: 'failed' })
    // In this case the failure has been seen once before the video begins; in the other one the
    // video is the first to ask.
    if (when === 'before') world.look(idOf('e0'))
    // The replacing voice is created but its answer is lost, so the video stops there. The button
    // of the step must then get `e1`, the job the video has ordered, and not pay for a third
    // voice.
    const create: QuickVideoNeeds['create'] = async (...order) => {
      world.create(...order)
      throw fail(503)
    }
    await make(world, { ...besides(steps), create })
    const found = await steps.submit('voice', readyState(), false, () => body)
    expect([found?.jobId, world.paid()]).toEqual([idOf('e1'), ['voice', 'voice']])
  },
)

/**
 * Plays a request without any answer, so that only `leave` can end the wait for it.
 */
const never = () => new Promise<never>(() => {})
test.each<[string, string[], Partial<QuickVideoNeeds>, (program: ReturnType<typeof boot>) => unknown]>([
  ['the user no longer waits for', [], { job: never }, ({ runner }) => runner.leave()],
  ['the user leaves while its order is sent', [], { create: never }, ({ runner }) => runner.leave()],
  ['the cloud refuses to tell about', ['会员已到期'], { job: rejecting(403, '会员已到期') }, soon],
])('a video that %s goes on only at a press, and pays for nothing again', async (_, message, needs, leave) => {
  const world = createWorld()
  const steps = stepsOf(world)
  const first = boot(world, { ...needs, keepOrder: besides(steps).keepOrder })
  void first.runner.start('custom')
  await soon()
  await leave(first)
  await vi.advanceTimersByTimeAsync(0)
  expect([first.told, first.seen, world.run().status]).toEqual([message, ['/voice', 'end'], 'waiting'])
  first.runner.dispose()
  // The step's own button finds the order, too; a wake from sleep leaves it to the video.
  expect(await steps.findLost('voice', first.state)).toBeUndefined()
  const body = { kind: 'voice', reference_id: voice.id, text: 'x', speed: 1, emotion: 'x' } as const
  await steps.submit('voice', first.state(), false, () => body)
  expect([...world.jobs.keys()]).toEqual([`${world.run().id}-voice`])

  const offers: boolean[] = []
  const second = boot(world, { offerToLeave: isNew => () => void offers.push(isNew) })
  void second.runner.resume()
  await soon()
  expect([second.seen, world.paid()]).toEqual([[], ['voice']])
  void second.runner.start('custom')
  await soon()
  expect([world.run().status, world.paid()]).toEqual(['completed', everything])
  // The first offer is `false` because the voice had been ordered by the earlier program; what
  // comes after it is ordered anew.
  expect(offers).toEqual([false, true, true, true, true, true])
})

test('the digital human of a video that waits is paid for once, also by its own button after an edit of the text', async () => {
  const world = createWorld()
  const steps = stepsOf(world)
  // The voice is `e0` and the digital human `e1`, whose answer is lost. The edited copy alters the
  // body of the single step, but the kept order has to be found all the same, or the digital human
  // would be paid for twice.
  const { change, state } = await make(world, { ...besides(steps), ...losing('avatar', world) })
  change({ copy: '换一个话题。' })
  const found = await steps.submit('avatar', state(), false, () => ({
    ...projectRef(state()),
    ...avatarJobBody(state()),
  }))
  expect([found?.jobId, world.paid()]).toEqual([idOf('e1'), ['avatar', 'voice']])
})

test("a title that the user no longer waits for is left to the title's own button", async () => {
  const keepTitle = vi.fn(async () => {})
  // The request for the title never ends, so the run is still in that step when it is left. The
  // key must end in `-title`, as `makeTitle` builds it from the id of the run, for the title's
  // button to ask for the same request.
  const { runner, state } = await make(createWorld(), { title: never, keepTitle })
  runner.leave()
  await vi.advanceTimersByTimeAsync(0)
  expect(keepTitle).toHaveBeenCalledWith(expect.stringMatching(/-title$/), titleDraftOf(state()))
})

/** Refuses the orders of a step. */
const refusing =
  (kind: GenerationKind, status: number) =>
  (world: World): Partial<QuickVideoNeeds> => ({
    create: async (body, key) => (body.kind === kind ? rejecting(status)() : world.create(body, key)),
  })

type Program = ReturnType<typeof boot>
// The last column holds what is paid for on top of one full video. A digital human refused with
// 402 cost nothing, so the list is empty; one that was ordered and then failed is paid for twice,
// giving `avatar` once more. A 409 on the effects makes both voice and digital human be ordered
// again.
test.each<[string, (world: World) => Partial<QuickVideoNeeds>, (world: World, program: Program) => unknown, string[]]>([
  ['whose digital human was refused', refusing('avatar', 402), () => {}, []],
  ['whose digital human has failed', world => endJob(world, 'e1', { status: 'failed' }), () => {}, ['avatar']],
  [
    'that failed before its user looked at an emotion with a degree',
    refusing('effects', 402),
    (_, { change }) => {
      const { delivery, ...design } = defaultVoiceDesign()
      change({ voiceDesign: { ...design, delivery: { ...delivery, degree: 'strong' } } })
    },
    [],
  ],
  [
    'whose effects were refused, and whose digital human is gone since',
    refusing('effects', 402),
    world => endJob(world, 'e1', { artifact_id: undefined }),
    ['avatar'],
  ],
  ['whose template has changed', refusing('effects', 409), () => {}, ['avatar', 'voice']],
  ['that went on by hand', refusing('avatar', 402), (_, { runner }) => runner.giveWay(), ['voice']],
  [
    'that failed in an earlier version, which stored no `outdated`',
    refusing('avatar', 402),
    ({ disk, run }) => {
      const [key = ''] = [...disk.keys()].filter(key => key !== 'workflow')
      // `JSON.stringify` leaves out members that are undefined, so the stored run really lacks
      // `outdated`.
      disk.set(key, JSON.stringify({ ...run(), outdated: undefined }))
    },
    ['voice'],
  ],
  ['that is complete', () => ({}), () => {}, everything],
])('after a video %s, the next start pays again only for what is missing', async (_, trouble, meanwhile, again) => {
  const world = createWorld()
  const first = await make(world, trouble(world))
  const { id } = world.run()
  await meanwhile(world, first)
  const { told, state } = await make(world)
  expect([told, world.run().status, world.paid()]).toEqual([[], 'completed', [...everything, ...again].sort()])
  expect(Object.keys(state().artifacts).sort()).toEqual(['audio', 'avatar', 'cover', 'video'])
  // Results are taken over, but the run itself is a new one with its own id and therefore its own
  // keys.
  expect(world.run().id).not.toBe(id)
})

test('a program that is closed right after the next start goes on past what had failed, too', async () => {
  const world = createWorld()
  await make(world, endJob(world, 'e1', { status: 'failed' }))
  const second = boot(world)
  // The start settles before the video is made, and disposing of the runner right away leaves only
  // what has been stored by then. The third program merely resumes and must still order the failed
  // digital human again.
  expect(await second.runner.start('custom')).toBe(true)
  second.runner.dispose()
  const third = boot(world)
  void third.runner.resume()
  await soon()
  expect([third.told, world.run().status, world.paid()]).toEqual([[], 'completed', [...everything, 'avatar'].sort()])
})

// In the second case the title is written while another copy is in place, and then the copy is
// changed back. That title doesn't belong to the text of the video, so a new one is ordered and
// `titles.size` is 1, not 0.
test.each<[string, Partial<WorkflowState>[], string]>([
  ['a title of its text', [{ title: '自己写的' }], '自己写的'],
  [
    'a title of another text',
    [{ copy: '换一个话题。' }, { title: '自己写的' }, { copy: readyState().copy }],
    '厨房 #清洁',
  ],
])('a video that goes on after a failure and finds %s has the right one', async (_, changes, title) => {
  for (const mode of ['auto', 'custom'] as const) {
    const world = createWorld(readyState({ voiceDesign: defaultVoiceDesign() }))
    const { change } = await make(world, refusing('avatar', 402)(world), mode)
    for (const each of changes) change(each)
    const { told, state } = await make(world, {}, mode)
    expect([told, state().title, world.titles.size]).toEqual([[], title, title === '自己写的' ? 0 : 1])
  }
})

// The third column lists what is paid for a second time. New music needs new effects, and its
// volume of 10 is ordered as 0.1. A new cover costs nothing extra, as the first run failed before
// it ordered one.
test.each<[string, Partial<SettingValues>, string[], object]>([
  ['nothing', {}, [], {}],
  ['the music', { music: { id: music.id, volume: 10 } }, ['effects'], { effects: { bgm_volume: 0.1 } }],
  ['the cover', { cover: 'style-14' }, [], { cover: { template: 14 } }],
])(
  'when %s has changed in the default settings since a video failed, its next start follows them',
  async (_, changed, again, ordered) => {
    const world = createWorld()
    // The cover needs a title.
    await make(world, { title: rejecting(422), titleRequest: rejecting(404) }, 'auto')
    expect([world.run().status, world.paid()]).toEqual(['failed', ['avatar', 'effects', 'voice']])
    const settings = { ...defaults.settings, ...changed }
    const { told } = await make(world, { defaultSettings: async () => ({ ...defaults, settings }) }, 'auto')
    expect([told, world.run().status, world.paid()]).toEqual([[], 'completed', [...everything, ...again].sort()])
    expect(world.run().requests).toMatchObject(ordered)
  },
)

// Differs from the same refusal in a `custom` video, where voice and digital human are paid for
// again: here the totals must be those of a single video.
test('effects that are refused as out of date cost the next "全自动" neither voice nor digital human', async () => {
  const world = createWorld()
  await make(world, refusing('effects', 409)(world), 'auto')
  const { told } = await make(world, {}, 'auto')
  expect([told, world.run().status, world.paid()]).toEqual([[], 'completed', everything])
})

// Each row takes another way through `makeTitle`: a refusal with nothing to find gives the message
// of the refusal, a lookup that says `failed` without a message gives the general sentence, and a
// blank text followed by `succeeded` without a result gives the third.
test.each<[string, QuickVideoNeeds['title'], QuickVideoNeeds['titleRequest'], string]>([
  ['refused', rejecting(422, '标题内容有误'), rejecting(404), '标题内容有误'],
  ['failed', rejecting(503), async () => ({ status: 'failed' }), '标题生成失败'],
  ['empty', async () => ({ text: ' ' }), async () => ({ status: 'succeeded' }), '标题生成没有返回可用文字'],
])(
  'a title that is %s is told and passed over, as long as there is a cover',
  async (_, title, titleRequest, message) => {
    const world = createWorld(readyState(automaticCover))
    const { told, state } = await make(world, { title, titleRequest })
    expect([told, world.run().status]).toEqual([[message], 'completed'])
    expect(state()).toMatchObject({ title: '', artifacts: { cover: { kind: 'cover' } } })

    // A numbered cover needs a title, so the same trouble ends this run with a second message,
    // whereas the automatic cover above is made with an empty title.
    const numbered = createWorld()
    const second = await make(numbered, { title, titleRequest })
    expect([second.told, numbered.run().status]).toEqual([[message, '封面标题须为1至120字（不含话题）'], 'failed'])
  },
)

// The project still holds contents, a brief and a photo from an earlier cover. The request must
// turn `cover_automatic` on, take the text of this copy and leave the old photo out.
test("the cover says what this video says, not what was chosen for the project's last one", async () => {
  const last = {
    coverAutomatic: false,
    coverContent: { headline: '面包' },
    coverBrief: '面包',
    coverPhotoJobId: idOf('f'),
  }
  const world = createWorld(readyState({ ...automaticCover, ...last }))
  await make(world)
  const { cover } = world.run().requests ?? {}
  expect(cover).toMatchObject({ cover_automatic: true, text: readyState().copy })
  expect(cover).not.toHaveProperty('cover_photo_job_id')
})

test('what is typed while the run is being stored stays', async () => {
  const world = createWorld()
  const program = boot(world, {
    async save(run) {
      // The edit falls into the storing of the run, just before the digital human would be
      // ordered. The runner therefore has to compare the workflow again after the save: the edit
      // stays and only the voice is paid for.
      if (run.stage === 'avatar') program.change({ copy: '换一个话题。' })
      world.disk.set('run', JSON.stringify(run))
    },
  })
  void program.runner.start('custom')
  await soon()
  expect([program.state().copy, world.paid()]).toEqual(['换一个话题。', ['voice']])
})

test('results come back to a workflow that has lost them all', () => {
  const { artifacts, title } = fullState()
  const run = { input: readyState(), artifacts, title } as QuickVideoRun
  let state = readyState()
  // Every change gets the state that the one before has committed, so a result that takes more
  // than one update is judged as a whole.
  layOver(change => {
    state = commitWorkflow(state, change(state))
  }, run)
  expect(state).toMatchObject({ artifacts, title, videoStale: false })
})

test('a title that nobody can tell about yet waits with the video that is made', async () => {
  const world = createWorld()
  const title: QuickVideoNeeds['title'] = async (_, __, key) => {
    // The request is noted under its key before the answer is lost. With the lookup failing too,
    // nobody can tell whether a title exists, so the run waits with the finished video but without
    // a cover.
    world.titles.add(key)
    throw fail(503)
  }
  const first = await make(world, { title, titleRequest: rejecting(503) })
  expect(first.told).toEqual(['标题请求结果尚未确认，重新打开一键配置可继续核对同一请求'])
  expect(Object.keys(first.state().artifacts).sort()).toEqual(['audio', 'avatar', 'video'])
  // Two lookups find the request pending and the third ends it, about 6 seconds after the first.
  // The text is in each answer, but it counts only once the status is `succeeded`.
  const answers = ['pending', 'pending', 'succeeded']
  const titleRequest = async () => ({ status: answers.shift() ?? '', result: { text: '厨房' } })
  const second = await make(world, { title, titleRequest })
  expect([second.state().title, world.run().status, world.paid()]).toEqual(['厨房', 'completed', everything])
})

test('the settings are checked before anything is paid for', async () => {
  const cases: [Partial<WorkflowState>, string][] = [
    [{ copy: ' ' }, '请先填写文案'],
    [{ avatarMode: 'image' }, '图片数字人请先完成配音，再到数字人页面生成'],
    [{ speechProfile: 'klingon' }, '已保存的方言或语种无法识别，请重新选择。'],
    [{ packagingTemplate: 'morvia-news-1' }, '当前服务尚未提供可用的网感包装模板'],
    [{ voiceId: 'gone' }, '请选择仍可用的音色'],
    [{ avatarId: 'gone' }, '请选择当前模式下仍可用的数字人形象'],
    [{ bgm: true, bgmId: 'gone' }, '请选择仍可用的背景音乐'],
    [{ effectStyle: '没有的风格' }, '请选择已生成的风格包装'],
    [{ coverStyle: 1 }, '所选封面尚未接通，请选择已接通的模板'],
    [{ pendingJobs: { voice: 'x' } }, '请等待当前生成任务完成'],
  ]
  // Each row spoils one setting of a project that is otherwise ready. The start must give `false`
  // with that one message, order nothing and leave the copy as it was.
  for (const [more, message] of cases) {
    const world = createWorld(readyState(more))
    const { started, told, state } = await make(world)
    expect([started, told, world.paid()]).toEqual([false, [message], []])
    expect(state().copy).toBe(readyState(more).copy)
  }
})

test('a cover is paid for only with pictures that are still in the library, also after its video has waited', async () => {
  const { coverInputSchema: schema } = automaticCover
  const slots = ['logo', 'photo'].map(key => ({ key, label: key, optional: false }))
  const chosen = {
    ...automaticCover,
    coverInputSchema: schema && { ...schema, image_slots: slots },
    coverImageAssets: { logo: idOf('a1'), photo: voice.id },
  }
  const withLogo = (asset_id: string): Partial<QuickVideoNeeds> => {
    const asset = { id: asset_id, kind: 'brand_image' }
    const logo = { id: idOf('b1'), asset_id, name: '标志', category: 'logo', revision: 1, asset } as const
    return { brandAssets: async () => ({ items: [logo] }) }
  }
  const [logo, another] = [withLogo(idOf('a1')), withLogo(idOf('a2'))]
  const gone = ['所选图片已不可用，请在封面设置中重新选择']

  // The choice is `a1`. While the library offers only `a2`, the start ends before any payment.
  // After a run that failed at the effects, the check has to stop the next start again, with
  // nothing paid beyond voice and digital human, until `a1` is back.
  const world = createWorld(readyState(chosen))
  expect([(await make(world, another)).told, world.paid()]).toEqual([gone, []])
  await make(world, { ...logo, ...refusing('effects', 402)(world) })
  expect([(await make(world, another)).told, world.paid()]).toEqual([gone, ['avatar', 'voice']])
  await make(world, logo)
  expect([world.run().status, world.paid()]).toEqual(['completed', everything])

  // One that waits without an order takes the picture that is chosen meanwhile.
  const waiting = createWorld(readyState(chosen))
  await make(waiting, { ...logo, findPaid: rejecting(503) })
  // The message comes from the first press, when `a1` is still chosen. After the change to `a2`
  // the second press of the same program goes through without another message.
  const { told, change, runner } = await make(waiting, another)
  change({ coverImageAssets: { logo: idOf('a2'), photo: voice.id } })
  void runner.start('custom')
  await soon()
  expect([told, waiting.run().status, waiting.paid()]).toEqual([gone, 'completed', everything])
})

test.each([
  ['a chosen cover', true, 14],
  ['the default cover where none was chosen', false, 12],
])("the user's own effects stay, with %s, which the cover page leaves alone", async (_, isChosen, coverStyle) => {
  // Style 14 is chosen in both cases, but it counts only if `coverDefaultsApplied` is set;
  // otherwise the run puts in 12. The flag is true afterwards in either case.
  const world = createWorld(readyState({ bgm: true, coverStyle: 14, coverDefaultsApplied: isChosen }))
  const { state } = await make(world)
  expect(state()).toMatchObject({ effectsMode: 'custom', bgmId: music.id, coverStyle, coverDefaultsApplied: true })
  expect(state().styleEnabled).toBe(true)
  expect(world.run().requests?.avatar).toMatchObject({ trim_pauses: true, beauty: false })
})

test('another kind of effects is another video', async () => {
  const world = createWorld()
  await make(world, { create: rejecting(503) })
  const { id } = world.run()
  // The waiting run was begun as `custom`, so a press for `auto` can't go on with it and gets a
  // new id.
  await make(world, {}, 'auto')
  expect(world.run().id).not.toBe(id)
  expect(world.run()).toMatchObject({ status: 'completed', input: { effectsMode: 'auto', coverStyle: 12 } })
})

test('another own style of the same name is another video', async () => {
  // The name is the same in both and only `customStyleId` differs, so a comparison by name alone
  // would go on with the effects of the wrong style.
  const own = (start: string) => ({ effectStyle: '我的', customStyleId: idOf(start) })
  const world = createWorld(readyState(own('8')))
  const { change } = await make(world, refusing('effects', 402)(world))
  change(own('9'))
  await make(world)
  expect(world.run()).toMatchObject({ status: 'completed', requests: { effects: { custom_style_id: idOf('9') } } })
})

test('a waiting video goes on once an edit of its copy is taken back', async () => {
  const world = createWorld()
  const { change } = await make(world, { job: rejecting(0) })
  const { id } = world.run()
  // The copy is changed and then restored before the next press. The run compares equal again, so
  // it keeps its id and the voice that was already paid for.
  for (const copy of ['换一个话题。', readyState().copy]) change({ copy })
  await make(world)
  expect([world.run().id, world.paid()]).toEqual([id, everything])
})

// Saving has to come before the first order: an order without a stored run could not be found
// again after a restart. So a save that fails must stop the start with nothing paid.
test("what can't be stored is not ordered", async () => {
  const world = createWorld()
  const { started, told } = await make(world, { save: rejecting(0) })
  expect([started, told, world.paid()]).toEqual([false, ['一键进度无法保存，请检查本地存储后继续核对同一请求'], []])
})
