/*
 * Runs the video form's controller against an in-memory cloud and project, and checks that
 * interrupted, lost or refused orders lead neither to a second paid job nor to a lost result.
 * `createWorld` holds what outlasts a screen, and `open` builds a controller over it, so a test
 * that opens one world twice plays a restart. Between the two only the flushed draft and the jobs
 * carry over; the running draft and the `told` log belong to one screen. Time is faked, so polling
 * and patience limits pass only when a test advances the clock. The later tests cover the form
 * itself: uploads, prompts, voice-overs and the paragraph that leads a prompt.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { Failure } from '#common/failure.ts'
import { catalog, formWith, picture, referenceVideo } from '../model/form/fixture.ts'
import { type CreationForm, creationFormDefaults } from '../model/form/form.ts'
import { videoIntentOf } from '../model/form/intents.ts'
import { usedAudio } from '../model/form/models.ts'
import { basePrompt, promptFingerprint, removeMaterial } from '../model/form/prompts.ts'
import { stripMediaUrls } from '../model/projects/storage.ts'
import { idOf } from '../model/workflow/fixture.ts'
import type { CreationGenerationNeeds } from './form-context.ts'
import { createCreationGeneration } from './video-form.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
/**
 * Orders are polled every 3 seconds, so these 30 seconds give a followed job several looks and let
 * pending promises settle.
 */
const soon = () => vi.advanceTimersByTimeAsync(30_000)
const fail = (status: number, message = '连接中断') => new Failure(message, { status })

const readyForm = (more: Partial<CreationForm> = {}) => {
  const form = formWith({ intent: '一杯热茶', ...more })
  // The fingerprint is taken after `more` is merged in. Taken earlier, it would not cover those
  // settings, and the form would be refused as changed since its prompt was written.
  return { ...form, promptFrom: promptFingerprint(form) }
}

/** The state that survives a crash: the project with its draft, and a cloud that deduplicates requests by key. */
function createWorld(mode: CreationMode = 'creative', form = readyForm()) {
  const project: CreationProject = {
    id: idOf('d'),
    mode,
    name: '',
    version: 1,
    source: null,
    source_revision: 0,
    outputs: [],
    draft: { form },
  }
  const jobs = new Map<string, GenerationJob>()
  const order = (kind: string, key: string): GenerationJob => {
    // A known key gives back its existing job, so sending an order again under the same key adds
    // nothing. Ids count up from `e0`, which lets tests name a job before it exists.
    const job = jobs.get(key) ?? { id: idOf(`e${jobs.size}`), kind, status: 'queued', snapshot: {} }
    jobs.set(key, job)
    return job
  }
  const change = (id: string, more: Partial<GenerationJob>) => {
    // Setting a key that the map already has keeps its position and adds no entry, so changing the
    // map inside this loop is harmless.
    for (const [key, job] of jobs) if (job.id === id) jobs.set(key, { ...job, ...more })
  }
  // One kind for each distinct key, in the order in which the jobs were first placed. Two entries
  // of the same kind mean that the user would pay twice.
  return { project, jobs, order, change, paid: () => [...jobs.values()].map(({ kind }) => kind) }
}

type Calls = Partial<CreationGenerationNeeds['cloud'] & CreationGenerationNeeds['api']>

/** Opens the project's screen. The program crashes at the external call number `dieAt`. */
function open(world: ReturnType<typeof createWorld>, calls: Calls = {}, dieAt = Number.POSITIVE_INFINITY) {
  const { project, jobs } = world
  const told: string[] = []
  // Counts the calls made through `outside`. A whole `dieAt` such as 3 stops call 3 before its
  // work is done; 3.5 lets the work happen and loses the answer. The second case is the dangerous
  // one: the cloud has the order, but the program doesn't know.
  let steps = 0
  const outside =
    <Input extends unknown[], Answer>(work: (...input: Input) => Answer | Promise<Answer>) =>
    async (...input: Input): Promise<Answer> => {
      steps++
      // A promise that stays pending stands for the crash. A rejection would run the controller's
      // `catch` and `finally` blocks, which a dead program doesn't get to do.
      if (steps === dieAt) return new Promise(() => {})
      const answer = await work(...input)
      return steps + 0.5 === dieAt ? new Promise(() => {}) : answer
    }
  const lookUp = (id: string) => {
    const job = [...jobs.values()].find(job => job.id === id)
    if (!job) throw fail(404, '任务不存在')
    return job
  }
  // This is the draft in memory. It reaches `project.draft` only through `flush`, so whatever
  // wasn't flushed is missing when the world is opened again.
  let draft = project.draft
  const controller = createCreationGeneration({
    snapshot: () => ({ generation: 1, user: { id: 'u1', phone_masked: '' }, reason: 'login' }),
    project: () => ({ ...project, draft }),
    mode: () => project.mode,
    catalog: () => catalog,
    workspace: {
      patchDraft(patch: PlainRecord) {
        draft = { ...draft, ...patch }
      },
      flush: outside(() => {
        project.draft = stripMediaUrls(draft)
        return project
      }),
      refresh: outside(() => project),
      // Busy changes, notices and navigation share one log, so a test can check their order, for
      // example that the screen is free before it navigates.
      setBusy: busy => void told.push(busy ? 'busy' : 'free'),
    },
    cloud: {
      create: outside(calls.create ?? ((body, key) => world.order(body.kind, key))),
      job: outside(calls.job ?? lookUp),
      jobByKey: outside(calls.jobByKey ?? (key => jobs.get(key) ?? { status: 'unknown' })),
      media: outside(
        calls.media ?? (id => ({ asset: { id, kind: 'audio', name: '', created_at: 0, duration: 4 }, url: 'blob:x' })),
      ),
      textRequest: outside(calls.textRequest ?? (() => Promise.reject(fail(404)))),
    },
    api: {
      quote: outside(calls.quote ?? (() => ({ catalog_version: 7 }))),
      generate: outside(calls.generate ?? ((_, key) => world.order('video_generate', key))),
      prompt: outside(calls.prompt ?? (() => ({ text: '热气升起的茶杯' }))),
      // Not counted as a step, and it fails with its own message. A test that expects another
      // sentence thereby shows that the file was turned down before this call.
      upload: () => Promise.reject(new Error('x')),
    },
    notices: { error: text => told.push(text), info: text => told.push(text), success: text => told.push(text) },
    navigate: path => void told.push(path),
    saved: () => {},
    // Each new order gets a fresh key. If a restart forgot the stored order, a second job would
    // show up in `paid`.
    uuid: () => crypto.randomUUID(),
    page: new EventTarget(),
  })
  // `controller.open()` runs right here, so an order in the stored draft is already being looked
  // up when the test gets its controller.
  return { controller, told, close: controller.open(), draft: () => draft, isDead: () => steps + 0.5 >= dieAt }
}

/** A fake of the cloud's `job` that reports every job of this kind as finished. */
const finishing = (world: ReturnType<typeof createWorld>, kind: string) => async (id: string) => {
  const job = [...world.jobs.values()].find(job => job.id === id)
  if (!job) throw fail(404, '任务不存在')
  // Only the answer says "succeeded"; the job in the world stays queued. The artifact's id follows
  // from the job's, so job `e0` yields `f0`.
  return job.kind === kind ? { ...job, status: 'succeeded' as const, artifact_id: id.replace('e', 'f') } : job
}

const product = readyForm({ refs: [picture('p', 'product')], duration: 15, resolution: '720P' })
/**
 * With a template voice and no audio yet, the order has two paid parts: first the voice-over, then
 * the video that uses it.
 */
const spoken = readyForm({ voiceMode: 'template', voiceId: idOf('c'), speechText: '来一杯热茶' })

test('whenever the program ends, the next press goes on with the same voice-over and the same video', async () => {
  // Each round starts with a new world and crashes half a step later: 1, 1.5, 2 and so on, until a
  // run gets through without reaching its crash.
  for (let dieAt = 1; ; dieAt += 0.5) {
    const world = createWorld('creative', spoken)
    const first = open(world, { job: finishing(world, 'voice') }, dieAt)
    // Not awaited, because after the crash this promise stays pending for good.
    void first.controller.generate()
    await soon()
    if (!first.isDead()) {
      // Guards against a loop that tests next to nothing. With ten outside calls, `dieAt` 10.5
      // still hits the last answer and 11 is the first value to get through, so passing means at
      // least ten calls were interrupted.
      expect(dieAt).toBeGreaterThan(10)
      expect(first.told).toEqual(['busy', 'free', '任务已加入队列，可在我的作品查看进度', '/my-videos'])
      break
    }
    const second = open(world, { job: finishing(world, 'voice') })
    void second.controller.generate()
    await soon()
    // `dieAt` is on both sides so that a failure names the crash point. Sorting puts the video
    // before the voice-over, although the voice-over is ordered first.
    expect([dieAt, world.paid().sort()]).toEqual([dieAt, ['video_generate', 'voice']])
    // The voice-over is the world's first job, `e0`, so its sound is `f0`. The catalogue version
    // from the quote is stored with the order, and a resumed order isn't quoted again.
    expect(second.draft().videoIntent).toMatchObject({ body: { expected_catalog_version: 7, audio_id: idOf('f0') } })
  }
})

test('a product video goes on by itself when its page is opened, up to the result', async () => {
  const world = createWorld('product_oral', product)
  const first = open(world)
  await first.controller.generate()
  first.close()
  const progress = { stage: 'generating', percent: 40, label: '正在生成画面' }
  world.change(idOf('e0'), { status: 'running', progress })
  const second = open(world)
  await soon()
  expect(second.controller.state.read()).toMatchObject({ running: true, status: '正在生成画面', progress })
  world.change(idOf('e0'), { status: 'succeeded', artifact_id: idOf('f0') })
  await soon()
  // The second screen logs no "busy": resuming a product video doesn't hold the workspace, as the
  // user hasn't pressed anything.
  expect([first.told, second.told]).toEqual([
    ['busy', 'free', '/creation-result'],
    ['视频已生成，已加入我的作品', '/creation-result'],
  ])
  expect(second.draft()).toMatchObject({ videoIntent: undefined, selectedOutputId: idOf('f0') })
  expect(world.paid()).toHaveLength(1)
})

test('a prompt that came before the models is meant for the one that is filled in', async () => {
  const topic = { ...creationFormDefaults(), intent: '一杯热茶', prompt: '一杯热茶' }
  // `typed` has a fingerprint that matches its form, so `takeModels` renews it along with the
  // filled-in model settings. `stale` changes the style afterwards, so its old fingerprint stays
  // and the order is refused.
  const typed = { ...topic, promptFrom: promptFingerprint(topic) }
  const stale = { ...typed, style: '水墨意境' }
  const refusals = await Promise.all(
    [topic, typed, stale].map(async form => {
      const { controller, told } = open(createWorld('creative', form))
      controller.takeModels()
      await controller.generate()
      // "busy" comes first only if the form passed validation, since the workspace is held after
      // that check. A refused form logs its problem instead.
      return told[0]
    }),
  )
  expect(refusals).toEqual(['busy', 'busy', '需求或设置已变化，请重新优化或确认使用当前提示词'])
})

test.each([
  [409, '设置有变化', false],
  [422, '内容有误', false],
  [429, '请求太多', true],
  [503, '连接中断', true],
])('an order refused with %i: %s', async (status, message, staysOpen) => {
  const world = createWorld()
  const { controller, told, draft } = open(world, { generate: () => Promise.reject(fail(status, message)) })
  await controller.generate()
  // After 409 or 422 the order is dropped from the draft, so the next press starts a new one.
  // After 429 or 503 it stays, and the next press goes on under the same key.
  expect([told, Boolean(draft().videoIntent)]).toEqual([['busy', message, 'free'], staysOpen])
  expect(controller.state.read()).toMatchObject({ status: message, running: false })
})

test('an order whose answer was lost is looked up before anything is sent again', async () => {
  const world = createWorld()
  // The job is placed and then the call fails, as when the connection breaks after the cloud has
  // accepted the order.
  const generate = vi.fn((_: unknown, key: string) => {
    world.order('video_generate', key)
    return Promise.reject(fail(503))
  })
  const { controller, told } = open(world, { generate, jobByKey: () => Promise.reject(fail(503)) })
  await controller.generate()
  await controller.generate()
  // The second press has a stored order, so it asks by key first. That lookup fails too, and with
  // the outcome unknown nothing is sent: `generate` has run once by the end.
  expect(told).toEqual(['busy', '连接中断', 'free', 'busy', '原请求结果尚未确认，请稍后查询', 'free'])
  const second = open(world, { generate })
  await second.controller.queryOriginal()
  expect([generate.mock.calls.length, second.controller.state.read().status]).toEqual([
    1,
    '任务已提交，可在我的作品查看进度',
  ])
})

test('an order that the computer slept through is gone on with once it has failed, and nothing is ordered', async () => {
  const world = createWorld()
  const generate = vi.fn(async (_: unknown, key: string) => {
    world.order('video_generate', key)
    return Promise.reject(fail(503))
  })
  const { controller, draft } = open(world, { generate })
  // `generate` sets `running` before its first await, so `wake` starts while the order is under
  // way, waits for it to end and only then reads the stored order.
  await Promise.all([controller.generate(), controller.wake()])
  expect([draft().videoIntent, generate.mock.calls.length]).toMatchObject([{ jobId: idOf('e0') }, 1])
})

test('a voice-over keeps the screen that orders its video, but not for ever, and is gone on with at the next press', async () => {
  const world = createWorld('creative', spoken)
  // The first screen orders the voice-over and waits about 10 minutes for it. The second finds
  // `voiceJobId` in the draft and waits about 1 minute. Each is checked 6 seconds before its
  // limit, still busy, and 24 seconds after it, released.
  for (const minutes of [10, 1]) {
    const { controller, told, close } = open(world)
    void controller.generate()
    await vi.advanceTimersByTimeAsync((minutes - 0.1) * 60_000)
    expect(told).toEqual(['busy'])
    await soon()
    expect([told, world.paid()]).toEqual([['busy', 'free'], ['voice']])
    close()
  }
  const { controller } = open(world, { job: finishing(world, 'voice') })
  await controller.generate()
  expect(world.paid()).toEqual(['voice', 'video_generate'])
})

test('a voice-over that has expired makes room for another order', async () => {
  const world = createWorld('creative', spoken)
  const media = () => Promise.reject(fail(410, '素材已过期'))
  const { controller, told, draft } = open(world, { job: finishing(world, 'voice'), media })
  await controller.generate()
  // Without its sound the stored order could not be completed, so it is removed. The next press
  // gets a new key and with it a new voice-over.
  expect([told, draft().videoIntent]).toEqual([['busy', '素材已过期', 'free'], undefined])
})

test('nothing is ordered for a screen that has gone while the cloud was asked', async () => {
  const world = createWorld()
  // Leaves an order in the draft that the cloud hasn't received, so the next screen has to ask for
  // it by key.
  await open(world, { generate: () => Promise.reject(fail(503)) }).controller.generate()
  const { controller, close } = open(world, {
    async jobByKey() {
      // `close` has its value by now, because opening a creative project whose order has no job id
      // doesn't call `jobByKey`. After it, the controller sees no account, and the "unknown"
      // answer doesn't lead to sending.
      close()
      return { status: 'unknown' }
    },
  })
  await controller.generate()
  expect(world.paid()).toEqual([])
})

test('a screen that has gone holds no other project back', async () => {
  const { controller, told, close } = open(createWorld())
  close()
  await expect(controller.upload('photo', { size: 1, type: 'image/png' } as File)).rejects.toThrow()
  // A hold taken after `close` would log "busy" with nothing left to release it, and `close`
  // itself logs "free" only if something was held.
  expect(told).toEqual([])
})

test('the order of a product video that never reached the cloud is sent when the user asks about it, once', async () => {
  const world = createWorld('product_oral', product)
  // Fails without placing a job, unlike a lost answer: here the cloud knows nothing of the key.
  const first = open(world, { generate: () => Promise.reject(fail(503)) })
  await first.controller.generate()
  first.close()
  const second = open(world, { job: finishing(world, 'video_generate') })
  await soon()
  expect(second.controller.state.read().status).toBe('提交结果待确认，点击生成按钮可核对原请求')
  expect(world.paid()).toHaveLength(0)
  // The query first sends the stored order under its old key, then follows the job to its result.
  // Following needs the clock to advance, so awaiting it here would hang.
  void second.controller.queryOriginal()
  await soon()
  expect([world.paid().length, second.draft().selectedOutputId]).toEqual([1, idOf('f0')])
})

test('a press on the lookup orders nothing if the opening of the page has just brought the video', async () => {
  const world = createWorld()
  await open(world).controller.generate()
  world.change(idOf('e0'), { status: 'succeeded', artifact_id: idOf('f0') })
  const { controller, draft } = open(world)
  // Advancing by 0 settles the opening's lookup without moving the clock, so the press below comes
  // at the very moment the video was found. Two seconds later a press counts as a wish for another
  // video.
  await vi.advanceTimersByTimeAsync(0)
  expect(draft()).toMatchObject({ videoIntent: undefined, selectedOutputId: idOf('f0') })
  await controller.generate()
  expect(world.paid()).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(2000)
  await controller.generate()
  expect(world.paid()).toHaveLength(2)
})

test('a job that is gone ends the order, and is called a failure only where there is no video of it', async () => {
  for (const isThere of [false, true]) {
    const world = createWorld()
    await open(world).controller.generate()
    const [{ id = '' } = {}] = world.jobs.values()
    // Empties the count as well, so the single paid job at the end is the new order.
    world.jobs.clear()
    const asset = { id: idOf('f'), kind: 'video', name: '', created_at: 0 }
    // An output with the job's id proves that the video was made, although the job itself can no
    // longer be read.
    world.project.outputs = isThere ? [{ role: 'source', source_revision: 0, job_id: id, asset }] : []
    const { controller, told, draft } = open(world, { job: () => Promise.reject(fail(410)) })
    await controller.generate()
    expect(told).toEqual(isThere ? ['busy', 'free'] : ['busy', '生成失败，可调整后重新生成', 'free'])
    expect(draft().videoIntent).toBeUndefined()
    await controller.generate()
    expect(world.paid()).toHaveLength(1)
  }
})

const unknown = '原任务的结果还不能确认，请稍后再核对；制作其他视频请新建项目'
test.each<[CreationMode, string, string, staysOpen: boolean]>([
  ['product_oral', 'PROVIDER_SUBMISSION_UNKNOWN', unknown, true],
  ['creative', 'PROVIDER_SUBMISSION_UNKNOWN', unknown, true],
  ['creative', 'INPUT_EXPIRED', '素材已过期，请重新上传后创作', false],
])('opening a %s page tells how its job has ended: %s', async (mode, error, message, staysOpen) => {
  const world = createWorld(mode, mode === 'creative' ? readyForm() : product)
  await open(world).controller.generate()
  const [job] = world.jobs.values()
  const { controller, draft } = open(world, {
    job: async () => ({ ...(job as GenerationJob), status: 'failed', error }),
  })
  await soon()
  expect([controller.state.read().status, Boolean(draft().videoIntent)]).toEqual([message, staysOpen])
  // The failure keeps the whole order, including its job id, after `videoIntent` is gone. With an
  // unknown outcome the order itself stays open instead, as its video may have been paid for.
  const failure = { code: error, jobId: job?.id, order: { jobId: job?.id } }
  if (staysOpen) expect(draft().generationFailure).toBeUndefined()
  else expect(draft().generationFailure).toMatchObject(failure)
})

test('an order that is no longer followed is never sent again, and is taken up once its job has a result', async () => {
  const world = createWorld()
  await open(world).controller.generate()
  // Written straight into the stored draft, so the next screen opens with an order marked
  // `terminal`.
  world.project.draft.videoIntent = { ...videoIntentOf(world.project), terminal: true }
  const { controller, draft } = open(world)
  await controller.generate()
  expect(controller.state.read().status).toBe('请到我的作品查看任务状态；失败后可重试')
  await controller.queryOriginal()
  expect(controller.state.read().status).toBe('原任务尚未完成，请到我的作品查看状态')
  world.change(idOf('e0'), { status: 'succeeded', artifact_id: idOf('f0') })
  // Now that the job has succeeded, the query clears `terminal` before it resumes; `generate`
  // would otherwise stop at that mark.
  await controller.queryOriginal()
  expect([draft().selectedOutputId, draft().videoIntent, world.paid().length]).toEqual([idOf('f0'), undefined, 1])
})

test.each([
  ['photo', 10 * 1024 ** 2 + 1, 'image/png', '参考图片不得超过10MB'],
  ['reference_image', 1, 'image/webp', '请选择 JPG 或 PNG 图片'],
  ['reference_video', 256 * 1024 ** 2 + 1, 'video/mp4', '素材不得超过256MB'],
] as const)('a %s of %i bytes as %s is not taken in', async (kind, size, type, sentence) => {
  // Only `size` and `type` are read before a file is turned down, so a bare object will do. The
  // sizes are one byte over their limits, and the 1-byte WebP passes the size check to fail on its
  // type.
  await expect(open(createWorld()).controller.upload(kind, { size, type } as File)).rejects.toThrow(sentence)
})

test('a prompt whose answer was lost is found again, and taken over only for the form that it was written for', async () => {
  const world = createWorld('creative', formWith({ intent: '一杯热茶', prompt: '' }))
  const lost = open(world, { prompt: () => Promise.reject(fail(503)) })
  await lost.controller.optimize()
  const prompt = vi.fn()
  const found = { status: 'succeeded', result: { id: '', kind: 'prompt', text: '热气升起的茶杯' } }
  const { controller, told } = open(world, { prompt, textRequest: async () => found })
  // The form now differs from the one that the lost request was made for. Its text is still
  // fetched and kept as a candidate, but can't be accepted until the style is set back below.
  controller.update({ style: '胶片' })
  await controller.optimize()
  expect(prompt).not.toHaveBeenCalled()
  expect(controller.state.read().candidate).toBe('热气升起的茶杯')
  controller.acceptCandidate()
  expect(told).toEqual([
    ...['busy', '需求已经变化，原请求的结果已保留，请重新优化当前需求', 'free'],
    '需求或参数已变化，请重新优化，或手动编辑当前提示词',
  ])
  controller.update({ style: '遵循需求' })
  controller.acceptCandidate()
  expect(controller.state.read()).toMatchObject({ candidate: '', form: { prompt: '热气升起的茶杯' } })
})

test('a change of the form takes along what hangs on it', () => {
  const [a, b] = [picture('a', 'product'), picture('b', 'person')]
  const refs = [a, b]
  const omni = open(createWorld('omni', formWith({ refs, prompt: '图片2拿着图片1', omniPromptInitialized: true })))
  const removed = removeMaterial(omni.controller.state.read().form, 'a')
  // With `a` gone, `b` moves up from picture 2 to picture 1. The mention of `a` becomes a marker,
  // since keeping its number would make it point at `b`.
  expect(omni.controller.update({ ...removed }).prompt).toBe('图片1拿着[已移除素材]')
})

test('a voice-over takes the place of no sound of the user, and neither is lost by a look at the other', async () => {
  const recording = { id: idOf('a'), name: '录音.wav' }
  const world = createWorld('creative', { ...spoken, audioAsset: recording })
  await open(world, { job: finishing(world, 'voice') }).controller.generate()
  const { controller } = open(world)
  // The steps build on each other. A voice-over counts only while its voice and text match the
  // form, so changing the text hides `f0` and restoring it brings `f0` back without a new order.
  // The recording is used only in upload mode.
  const steps: [Partial<CreationForm>, ordered?: string][] = [
    [{}, idOf('f0')],
    [{ speechText: '来两杯' }],
    [{ speechText: spoken.speechText }, idOf('f0')],
    [{ voiceId: idOf('b') }],
    [{ voiceMode: 'mute' }],
    [{ voiceMode: 'upload' }, recording.id],
    [{ voiceMode: 'template', voiceId: spoken.voiceId }, idOf('f0')],
  ]
  expect(steps.map(([change]) => usedAudio(controller.update(change))?.id)).toEqual(steps.map(([, id]) => id))
})

test("a replica's prompt begins with what the reference video is for, also in an older draft", () => {
  const video = referenceVideo()
  // This prompt opens with the paragraph for the default purpose, while the stored form says
  // "feature". `takeModels` has to replace that paragraph and leave the user's line after it.
  const older = basePrompt(formWith({ video })).concat('\n桌上放可颂')
  const stored = formWith({ video, videoPurpose: 'feature', modelId: 'kling_omni', prompt: older })
  const { controller } = open(createWorld('omni', { ...stored, omniPromptInitialized: true }))
  controller.takeModels()
  const begins = (change: Partial<CreationForm>) => controller.update(change).prompt.slice(0, 12)
  expect([
    begins({}),
    begins({ videoPurpose: 'base' }),
    begins({ videoPurpose: 'feature' }),
    // This model offers no choice.
    begins({ modelId: 'seedance' }),
    begins({ modelId: 'kling_omni' }),
    begins({ video: null }),
    begins({ video }),
  ]).toEqual([
    '参考视频只提供动作、节奏',
    '以参考视频为基础，保留原',
    '参考视频只提供动作、节奏',
    '以参考视频为基础，保留原',
    '参考视频只提供动作、节奏',
    '根据提供的素材生成自然连',
    '参考视频只提供动作、节奏',
  ])
  // The user's own line has survived every exchange of the first paragraph.
  expect(controller.state.read().form.prompt).toMatch(/\n桌上放可颂$/)
  // Once the user has rewritten the first paragraph, it is their text, and a change of purpose
  // leaves it alone.
  controller.update({ prompt: '参考视频只提供节奏。' })
  expect(controller.update({ videoPurpose: 'base' }).prompt).toBe('参考视频只提供节奏。')
})
