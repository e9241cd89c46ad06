/*
 * Runs `createHeartfeltJob` against a fake cloud, workspace and draft, and checks what is ordered,
 * stored, told and published. A test calls `bench()`, sets flags on the returned object to lose an
 * answer, change the job's status or leave the screen, then presses `submit` and moves the fake
 * clock. The flags, the draft and the list of orders are shared by the fakes' callbacks, so a job
 * made later by `open()` goes on from what an earlier one left. Keys are counted: `a1` is the
 * first one handed out, and its job has the id `idOf('a1')`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { defaultHeartfeltOptions, type HeartfeltJobBody, type HeartfeltOptions } from '#common/heartfelt/options.ts'
import { idOf, projectOf } from '#ui/creation/model/workflow/fixture.ts'
import { signedInWorkflowState } from '#ui/creation/model/workflow/state.ts'
import { currentHeartfeltOutput } from '#ui/creation/workspace/heartfelt.ts'
import type { HeartfeltDraft } from '../use-heartfelt-draft.ts'
import { createHeartfeltJob } from './job.ts'

const clip = { id: idOf('ab'), kind: 'live_video', name: '门店.mp4', created_at: 1, duration: 12 }

/** The job of an open project, with a fake cloud that makes one video for each key. */
function bench() {
  // The clip starts with a `local-` id, so the first upload gives it another one and the draft's
  // orders and films must follow that change.
  let latest: HeartfeltOptions = {
    ...defaultHeartfeltOptions(),
    text: '谢谢你\n又来了',
    confirmedText: '谢谢你\n又来了',
    asset: { ...clip, id: `local-${idOf('1')}` },
    musicId: idOf('c'),
  }
  const draft: HeartfeltDraft = {
    projectId: idOf('d0'),
    read: () => latest,
    // Replaces `latest` instead of changing it in place. Settings that were read at the press
    // therefore stay as they were when a test saves others during the upload.
    save: change => {
      latest = typeof change === 'function' ? change(latest) : { ...latest, ...change }
    },
  }
  const state = {
    draft,
    isShown: true,
    stored: [] as unknown[],
    said: [] as string[],
    /** What the user is told on other screens about an order without a video. */
    failures: [] as string[],
    workflow: signedInWorkflowState,
    orders: [] as { key: string; body: HeartfeltJobBody; stored: unknown }[],
    trouble: undefined as Error | undefined,
    jobStatus: 'succeeded' as GenerationJob['status'],
    followers: new Set<string>(),
    // Read at the moment of access. `Object.assign` at the end writes onto this same object, so
    // the getter survives there, but a rest copy of the bench would freeze its value.
    get following() {
      return this.followers.size > 0
    },
    /** What happens while the clip is uploaded. */
    whileUploading: () => {},
    /** Orders have reached the cloud although their answers were lost. */
    arrived: false,
    /** The user leaves the screen while the order is being sent. */
    leaves: false,
    /** The clip's id in the cloud. */
    uploaded: clip.id,
    /** Grows with every change of the project's clip. */
    revision: 1,
  }
  // Shared by the jobs of one bench, so a second visit can't hand out `a1` again: a repeated key
  // in `orders` means that an order was resumed.
  let keys = 0
  const snapshot = () => ({ ...state.orders.at(-1)?.body })
  const answer = (id: string): GenerationJob => ({
    id,
    kind: 'effects',
    status: state.jobStatus,
    artifact_id: idOf('f1'),
    snapshot: snapshot(),
  })
  // Built anew for each call, so that a test which raises `revision` changes the next order's
  // `source_revision`.
  const project = () => projectOf({ mode: 'heartfelt', source_revision: state.revision })
  const needs: Parameters<typeof createHeartfeltJob>[0] = {
    draft,
    workspace: {
      openProject: project,
      confirm: async () => project(),
      // Cloned, because the list must show the intent as it was at each flush.
      flush: async () => void state.stored.push(structuredClone(latest.intent)),
      refresh: async () => {},
      setFollowing: (by, following) => void (following ? state.followers.add(by) : state.followers.delete(by)),
    },
    cloud: {
      async uploadLocal() {
        state.whileUploading()
        return { reference_id: state.uploaded }
      },
      async order(body, key) {
        // The order is noted before the lost answer is thrown: the cloud has received it, only its
        // caller doesn't know. `stored` is what the last flush had written by then, which shows
        // whether the intent was safe before the order left.
        state.orders.push({ key, body, stored: state.stored.at(-1) })
        const { trouble } = state
        // Trouble hits one order only; the next press gets its answer unless the test sets it
        // again.
        state.trouble = undefined
        if (state.leaves) state.isShown = false
        if (trouble) throw trouble
        return answer(idOf(key))
      },
      job: async id => answer(id),
      // With `arrived` set, any key that is asked for has a job, so tests set it only when the key
      // in question should be found.
      jobByKey: async key => (state.arrived ? answer(idOf(key)) : { status: 'unknown' }),
      media: async id => ({ asset: { ...clip, id }, url: 'https://films.test/1' }),
    },
    updateWorkflow: change => Object.assign(state, { workflow: change(state.workflow) }),
    isStill: () => state.isShown,
    sayDone: sentence => state.said.push(sentence),
    sayFailed: reason => state.failures.push(reason),
    uuid: () => `a${++keys}`,
  }
  // Another call stands for the next visit to the screen: the new job knows only what the draft
  // holds. `submit` passes the draft as the layout too, since it has `x`, `y` and `scale`.
  const open = () => {
    const job = createHeartfeltJob(needs)
    return { ...job, submit: () => job.submit(latest) }
  }
  return Object.assign(state, { job: open(), open })
}

beforeEach(() => void vi.useFakeTimers())
/**
 * Long enough for the first look at a job and the promises behind it, far shorter than the 1800 ms
 * between two polls. A job that is still running needs a longer advance.
 */
const settled = () => vi.advanceTimersByTimeAsync(10)

test('two quick presses send one order, whose intent is stored before it leaves', async () => {
  // The rest copy is taken once. `state.said` still works because it is the same array, but flags
  // set on this copy wouldn't reach the fakes.
  const { job, orders, draft, ...state } = bench()
  // The second call returns at once, because the first sets `submitting` before its first `await`.
  await Promise.all([job.submit(), job.submit()])
  await settled()
  expect(orders).toHaveLength(1)
  const [{ key, body, stored } = {}] = orders
  // The intent is flushed twice, before and after the upload. The last flush must hold the body
  // exactly as sent, with the clip's id in the cloud.
  expect(stored).toMatchObject({ key, body })
  expect(body).toMatchObject({ reference_id: clip.id, mute_source: true, bgm_id: idOf('c'), bgm_volume: 0.35 })
  expect(draft.read()).toMatchObject({
    asset: { id: clip.id },
    intent: { terminal: true },
    output: { jobId: idOf('a1') },
  })
  expect(state.said).toEqual(['走心视频已生成，可直接下载'])
})

test('what was there at the press is ordered, and no other project can be opened before it is sent', async () => {
  const state = bench()
  const { job, draft, orders } = state
  const held: boolean[] = []
  state.whileUploading = () => {
    held.push(state.following)
    // Saved in the middle of the upload. The order was built from the settings read at the press,
    // so neither this text nor this volume may get into it.
    draft.save({ text: '谢谢', confirmedText: '', volume: 0.5, x: 0.1 })
  }
  await job.submit()
  expect(orders[0]?.body).toMatchObject({ heartfelt_options: { text: '谢谢你\n又来了', x: 0.5 }, bgm_volume: 0.35 })
  await settled()
  expect(draft.read()).toMatchObject({ text: '谢谢', output: { jobId: idOf('a1') } })
  const restored = { text: '谢谢你\n又来了', volume: 0.35, x: 0.5 }
  // Setting the old values again must find the film, since its fingerprint was taken from the
  // settings at the press and not from those at the end of the job.
  expect(currentHeartfeltOutput({ ...draft.read(), ...restored })?.jobId).toBe(idOf('a1'))

  state.whileUploading = () => {
    held.push(state.following)
    throw new Error('本地素材不可用，请重新选择')
  }
  await job.submit()
  // The project is held during both uploads and released afterwards, even when the upload throws.
  expect([held, state.following]).toEqual([[true, true], false])
})

test('an order that ends with the program or the session during its upload waits for the next press', async () => {
  const state = bench()
  const { job, draft, orders } = state
  const { asset } = draft.read()
  state.whileUploading = () => {
    // The first flush comes before the upload, so the stored body still names the local clip.
    expect(state.stored.at(-1)).toMatchObject({ key: 'a1', body: { reference_id: asset?.id } })
    expect(job.isUnsent()).toBe(true)
    state.isShown = false
  }
  await job.submit()
  // The check after the upload throws because the screen is gone, so nothing reaches
  // `cloud.order`, and `isUnsent` is reset on the way out.
  expect([orders, job.isUnsent()]).toEqual([[], false])

  Object.assign(state, { isShown: true, whileUploading: () => {} })
  const later = state.open()
  // The stored intent has neither a job nor an end, which is how a new visit recognises an
  // unsettled order.
  expect(later.store.read().error).toBe('提交失败，保留原请求后可重试')
  await later.submit()
  await settled()
  // The settings are unchanged, so the stored key is used again; only the clip's id in the body is
  // new.
  expect(orders).toMatchObject([{ key: 'a1', body: { reference_id: clip.id } }])
  expect(currentHeartfeltOutput(draft.read())?.jobId).toBe(idOf('a1'))
})

test('a video whose answer was lost is found although its clip is gone, here and in the cloud', async () => {
  const state = bench()
  state.trouble = new Error('云端连接中断')
  await state.job.submit()
  state.arrived = true
  // Proves the order of steps: a known key is looked up before the upload. If the upload came
  // first, this error would keep the user from a video that exists.
  state.whileUploading = () => {
    throw new Error('本地素材不可用，请重新选择')
  }
  await state.open().submit()
  await settled()
  expect([state.draft.read().output?.jobId, state.orders.length]).toEqual([idOf('a1'), 1])
})

test('after a lost answer the same settings are the same order, and others are a new one', async () => {
  const state = bench()
  const { job, orders, draft } = state
  for (const change of [{}, {}, { volume: 0.5 }]) {
    draft.save(change)
    state.trouble = new Error('云端连接中断')
    await job.submit()
    expect(job.store.read()).toMatchObject({ error: '云端连接中断', status: '' })
    expect(state.following).toBe(false)
  }
  // The second press finds the open order of the same settings and sends it again as `a1`, since
  // the cloud doesn't know the key. Volume 0.5 makes another body and gets `a2`.
  expect(orders.map(({ key }) => key)).toEqual(['a1', 'a1', 'a2'])
  // The next visit to the screen shows the error again.
  const later = state.open()
  expect(later.store.read().error).toBe('提交失败，保留原请求后可重试')
  await later.submit()
  expect(orders.at(-1)?.key).toBe('a2')
  // The intent has its job's id now, so a further visit has nothing to report.
  expect(state.open().store.read().error).toBe('')
})

test('the job of an order whose answer got lost is found without another order, if there is one', async () => {
  const state = bench()
  state.trouble = new Error('云端连接中断')
  await state.job.submit()
  await state.job.findLost()
  // The cloud answers `unknown`, so the intent stays open and can be looked up again.
  expect(state.draft.read().intent?.jobId).toBeUndefined()
  state.arrived = true
  await state.job.findLost()
  await settled()
  expect([state.draft.read().output?.jobId, state.orders.length]).toEqual([idOf('a1'), 1])
  // A press that was on its way to ask for it orders nothing.
  await state.job.submit()
  expect(state.orders).toHaveLength(1)
  // The pause after a find is over by now. The found order has ended too, so this press is a new
  // one under a new key.
  await vi.advanceTimersByTimeAsync(2000)
  await state.job.submit()
  expect(state.orders).toHaveLength(2)
})

test('an order whose answer was lost is resumed when its settings are set again, whatever was ordered since', async () => {
  const state = bench()
  const { job, draft, orders } = state
  for (const [volume, trouble] of [[0.5, 'lost'], [0.6, 'lost'], [0.7], [0.5], [0.6]] as const) {
    draft.save({ volume })
    // The revision differs at each press, which must not keep two orders of the same settings from
    // being recognised as one.
    state.revision++
    state.trouble = trouble && new Error('云端连接中断')
    // The first order has arrived, the second hasn't.
    state.arrived = volume === 0.5
    await job.submit()
    await settled()
  }
  // Volumes 0.5, 0.6 and 0.7 are ordered as `a1`, `a2` and `a3`. The second 0.5 finds the job of
  // `a1` by its key and orders nothing; the second 0.6 finds none and sends `a2` again.
  expect(orders.map(({ key }) => key)).toEqual(['a1', 'a2', 'a3', 'a2'])
  expect(draft.read()).toMatchObject({ output: { jobId: idOf('a2') }, openIntents: [] })
  // Newest first: `a3` was replaced by `a1`, and `a1` by `a2`.
  expect(draft.read().earlierOutputs?.map(({ jobId }) => jobId)).toEqual([idOf('a1'), idOf('a3')])
})

test('an order whose answer was lost is resumed although its clip had to be uploaded again', async () => {
  const state = bench()
  const { job, draft, orders } = state
  for (const [volume, trouble] of [[0.5, 'lost'], [0.6, 'lost'], [0.5], [0.6]] as const) {
    draft.save({ volume })
    state.trouble = trouble && new Error('云端连接中断')
    if (!trouble) Object.assign(state, { uploaded: idOf('ac'), arrived: true })
    await job.submit()
    await settled()
  }
  // Both repeated presses get their job by its key, so the list doesn't grow.
  expect(orders.map(({ key }) => key)).toEqual(['a1', 'a2'])
  expect(draft.read()).toMatchObject({ output: { jobId: idOf('a2') }, earlierOutputs: [{ jobId: idOf('a1') }] })
})

test('settings that are set again find the video that was paid for them', async () => {
  const state = bench()
  const { job, draft } = state
  for (const volume of [0.5, 0.6]) {
    draft.save({ volume })
    // The cloud has deleted the clip after the first video, and it was uploaded again.
    if (volume === 0.6) state.uploaded = idOf('ac')
    await job.submit()
    await settled()
  }
  // Tries a volume without saving it. The film of 0.5 is found only because its fingerprint was
  // rewritten from the old clip id to the new one when the clip was uploaded for 0.6.
  const found = (volume: number) => currentHeartfeltOutput({ ...draft.read(), volume })?.jobId
  expect([0.5, 0.6, 0.7].map(found)).toEqual([idOf('a1'), idOf('a2'), undefined])
})

test('a result that comes for changed settings is kept and told, and not published', async () => {
  const state = bench()
  state.jobStatus = 'running'
  await state.job.submit()
  state.draft.save({ text: '换了一篇' })
  state.jobStatus = 'succeeded'
  // Passes the 1800 ms poll, which now sees the job succeed while the draft already has another
  // text.
  await vi.advanceTimersByTimeAsync(2000)
  expect(state.draft.read().output).toMatchObject({ assetId: idOf('f1') })
  expect([state.workflow.artifacts.video, state.following]).toEqual([undefined, false])
  expect(state.said).toEqual(['走心视频已生成，可在我的作品中下载'])
})

test('a title that was written since the press is published with the video, and an earlier one isn’t', async () => {
  const state = bench()
  await state.job.submit()
  await settled()
  for (const [text, title] of [['慢一点', '新标题'], ['再慢一点']] as const) {
    state.draft.save({ text, confirmedText: text })
    state.whileUploading = () => {
      // Written during the upload, after the job has put the pressed text into the workflow, so it
      // belongs to the new text and must survive. The second round writes none, and the title of
      // the first must be gone.
      if (title) state.workflow = { ...state.workflow, title }
    }
    await state.job.submit()
    await settled()
    expect(state.workflow).toMatchObject({ copy: text, title: title ?? '' })
  }
})

test('a job that ends after its screen was closed changes neither draft nor project', async () => {
  const state = bench()
  state.jobStatus = 'running'
  await state.job.submit()
  state.isShown = false
  state.jobStatus = 'succeeded'
  // The poll still runs, but its handlers drop what they hear once `isStill` is false.
  await vi.advanceTimersByTimeAsync(2000)
  expect([state.draft.read().output, state.workflow.artifacts.video, state.said]).toEqual([undefined, undefined, []])
})

test('a screen that is left while its order is on the way leaves the job to the next one', async () => {
  const state = bench()
  state.leaves = true
  await state.job.submit()
  // The job's id is stored before the check for a closed screen throws. Otherwise a paid job would
  // be known only by its key.
  expect(state.draft.read().intent).toMatchObject({ key: 'a1', jobId: idOf('a1') })
  expect(state.draft.read().output).toBeUndefined()
})

test('a failed job ends its order: the next press pays for a new one', async () => {
  const state = bench()
  state.jobStatus = 'failed'
  await state.job.submit()
  await settled()
  // The reason is both told to a user elsewhere and kept in the store for this screen.
  expect(state.failures).toEqual([state.job.store.read().error])
  expect(state.failures).toEqual(['生成失败，请重试'])
  await state.job.submit()
  // A failed job marks its intent as terminal, and terminal intents don't lend their key to a
  // later order.
  expect(state.orders.map(({ key }) => key)).toEqual(['a1', 'a2'])
})
