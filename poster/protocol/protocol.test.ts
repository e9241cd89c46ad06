/*
 * Runs planning, ordering and polling against a fake cloud held in memory, with fake timers in
 * place of waiting. A test presses the button with `generate`, bends single answers with
 * `trouble`, and reads the outcome from the shared `state`, from the recorded calls and from the
 * notices. Finished pictures need a fixed order of steps: `finish` changes just the jobs that
 * exist by then, and the page learns of it at the next poll. The cases circle around one rule: a
 * picture is neither ordered twice by accident nor taken from the user without his consent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Failure } from '#common/failure.ts'
import type { PosterNotice } from '#common/posters/frame.ts'
import type { PosterJob, PosterPlan } from '#common/posters/orders.ts'
import type { Api } from '../host.ts'
import type { Item, Layer, Result } from '../state/records.ts'
import { current, draft, markInputsChanged, planState, startState, state } from '../state/state.ts'
import { markCopied } from '../state/unsaved.ts'
import { mayClear } from './clearing.ts'
import { createJobs } from './jobs.ts'
import { createPlanning } from './planning.ts'
import { createGenerate, createSubmission } from './submission.ts'
import { previousVersion } from './versions.ts'

/**
 * The fields of a request that the fake service reads or that the tests compare; `body` names just
 * those parts of an order that matter here.
 */
type Call = {
  action: string
  key?: string
  job_id?: string
  asset_id?: string
  body?: { index: number; revision?: string; approved_prompt?: string }
}

/**
 * It has to begin with "data:image/", since `takePicture` throws for an answer without that
 * prefix.
 */
const picture = 'data:image/png;base64,AAAA'
const panel = {
  label: '主图',
  prompt: '把@图片 2放在桌上',
  headline: '',
  subtitle: '',
  headline_box: [0, 0, 1, 1],
  subtitle_box: [0, 0, 1, 1],
}
/**
 * Every item of such a plan is the same `panel` object. The plan has items and no questions, which
 * is what `accept` demands before it can be ordered.
 */
const planOf = (pictures: number) =>
  ({ id: 'plan', plan: { items: Array.from({ length: pictures }, () => panel) }, brief: {} }) as unknown as PosterPlan

/**
 * A plan for one picture, so a result made from it has one status where the usual plan of
 * `planOf(3)` gives three.
 */
const withCaption = (caption: string) => {
  const { id, plan } = planOf(1)
  return { id, plan: { ...plan, moments_copy: caption } }
}

/** The page's protocol over a fake service that keeps one job per idempotency key. */
function start() {
  // Keyed by idempotency key, so an order that is repeated under its key replaces its job instead
  // of adding one. Ids count the jobs: three first orders give job-0 to job-2, and a redo under a
  // new key becomes job-3.
  const jobs = new Map<string, PosterJob>()
  const calls: Call[] = []
  const notices: string[] = []
  /** Overrides the fake service's answer: an error that it returns is thrown. */
  let trouble: (call: Call) => unknown = () => undefined
  // Records each call before it can fail, so `calls` also holds requests that were refused or got
  // lost.
  const answer = async (call: Call) => {
    calls.push(call)
    // Looks a job up by its id if the call has one, else by its key. An unknown one is a 404,
    // which `query` takes as a sign that the order never arrived. Callers get a copy, so the
    // stored job can't be altered through the answer.
    const jobOf = () => {
      const found = call.job_id ? [...jobs.values()].find(({ id }) => id === call.job_id) : jobs.get(call.key ?? '')
      if (!found) throw new Failure('没有这个任务', { status: 404 })
      return { ...found }
    }
    // An order passes `trouble` twice. An error for "refuse" comes before the job is stored, so
    // the cloud has no trace of the order. An error for "generate" comes after that: the job
    // exists and just its answer is lost.
    if (call.action === 'generate') {
      const refusal = trouble({ ...call, action: 'refuse' })
      if (refusal) throw refusal
      jobs.set(call.key ?? '', { id: `job-${jobs.size}`, status: 'running' })
    }
    // Awaiting lets a test return a promise and so delay an answer. Any falsy value, such as the
    // `false` of an `&&` that doesn't match, leads to the usual answer below.
    const other = await trouble(call)
    if (other instanceof Error) throw other
    if (other) return other
    if (call.action === 'prepare') return planOf(3)
    if (call.action === 'image') return { dataUrl: picture }
    // Also reached by "plan_status" and "recover". A planning key is not among the jobs, so
    // looking up a plan gives a 404 unless the test answers it.
    return jobOf()
  }
  const page = {
    api: answer as unknown as Api,
    render: () => {},
    toast: (message: string) => void notices.push(message),
    // Keeps just the notices that the user would not already read on the page, next to the toasts.
    notify: ({ text, isShown }: PosterNotice) => void (isShown || notices.push(text)),
    closeDrawer: () => {},
    // The user agrees by default; `trouble` has to return exactly `false` for "ask" to decline.
    ask: async ({ title }: { title: string }) => (await trouble({ action: 'ask', key: title })) !== false,
    unreadDate: () => undefined,
    showAlert: () => {},
    // Gives a test the chance to change something while the fonts load. What `trouble` returns is
    // ignored here, even an error.
    warmFonts: async () => void (await trouble({ action: 'fonts' })),
  }
  const { queryJobs } = createJobs(page, () => [])
  const runPlan = createSubmission(page, () => [], queryJobs)
  const generate = createGenerate(page, createPlanning(page, runPlan), runPlan)
  return {
    generate,
    queryJobs,
    notices,
    calls,
    // Counts attempts, not jobs: refused orders and those sent again are included.
    ordered: () => calls.filter(({ action }) => action === 'generate'),
    statuses: () => current()?.items.map(({ status }) => status),
    trouble: (does: typeof trouble) => {
      trouble = does
    },
    // Orders sent after this call start as running again, so it has to be repeated for them before
    // the next poll.
    finish: () => {
      for (const [key, { id }] of jobs)
        jobs.set(key, { id, status: 'succeeded', artifact_id: `art-${id}`, receipt: { status: 'succeeded' } })
    },
    // The async variant also lets promises settle between timers, which the chain of requests
    // within a poll depends on.
    nextPoll: () => vi.advanceTimersByTimeAsync(4000),
  }
}

// `state` is one object shared by all modules, so it is refilled in place; a new object would not
// reach them.
beforeEach(() => {
  vi.useFakeTimers()
  Object.assign(state, startState(), { route: 'moments' })
  draft().name = '春茶'
})
afterEach(() => vi.useRealTimers())

test('a lost answer stops the orders after it, and its poster comes by looking its key up', async () => {
  const service = start()
  service.trouble(
    ({ action, body }) => action === 'generate' && body?.index === 1 && new Failure('云端连接中断', { status: 503 }),
  )
  await service.generate()
  // The second poster is running because the poll at the end of `generate` found its job by the
  // key. The third was held back when the answer was lost, and stands as failed without ever
  // having been sent.
  expect(service.statuses()).toEqual(['running', 'running', 'failed'])
  await service.generate(true)
  expect(service.notices).toEqual(['本次任务仍在处理中。'])

  service.finish()
  await service.nextPoll()
  expect(service.statuses()).toEqual(['ready', 'ready', 'failed'])
  // Still two: neither the rejected press nor the poll has sent the third order.
  expect(service.ordered()).toHaveLength(2)

  // Marks which posters the next retry concerns; without the third index there would be nothing to
  // tell it from the finished ones.
  planState().retryIndexes = [2]
  await service.generate(true, true)
  service.finish()
  await service.nextPoll()
  expect(service.statuses()).toEqual(['ready', 'ready', 'ready'])
  expect(service.ordered().map(({ body }) => body?.index)).toEqual([0, 1, 2])
})

test('the rest of a set is ordered although the cloud itself never learns what became of one', async () => {
  const service = start()
  const lost = new Failure('云端连接中断', { status: 503 })
  // Every status request fails too, so unlike in the test before, the lookup can't clear up what
  // became of the first order.
  service.trouble(({ action, body }) =>
    (action === 'generate' && body?.index === 0) || action === 'status' ? lost : 0,
  )
  await service.generate()
  const retry = async () => {
    planState().retryIndexes = [1, 2]
    await service.generate(true, true)
    return service.ordered().map(({ body }) => body?.index)
  }
  // As long as the outcome is merely unreachable, the retry is rejected with a notice and nothing
  // new goes out.
  expect(await retry()).toEqual([0])
  expect(service.notices).toEqual(['本次任务仍在处理中。'])

  // Here the cloud does answer, but its receipt is itself unknown. This is what `isUntraceable`
  // recognises, and it no longer blocks the other posters.
  const unknown = { id: 'job-0', status: 'failed', receipt: { status: 'unknown' } }
  // The first poster has no job id yet and is asked for by key. The later ones have ids of their
  // own and so get their real jobs.
  service.trouble(({ action, key, job_id }) => action === 'status' && (key || job_id === 'job-0') && unknown)
  await service.nextPoll()
  expect(service.statuses()).toEqual(['unknown', 'failed', 'failed'])
  // The untraceable poster itself can't be made again, since it may have been paid for; the count
  // of orders stays at one.
  await service.generate(true)
  expect(service.ordered()).toHaveLength(1)
  expect(await retry()).toEqual([0, 1, 2])
  service.finish()
  await service.nextPoll()
  expect(service.statuses()).toEqual(['unknown', 'ready', 'ready'])
})

test('an order that the cloud never saw goes out again, word by word and under its own key', async () => {
  const service = start()
  // The error has no status, so it doesn't count as a refusal: the poster becomes unknown,
  // although no job was stored.
  service.trouble(({ action, body }) => action === 'refuse' && body?.index === 0 && new Failure('请求超时'))
  await service.generate()
  await service.nextPoll()
  expect(service.statuses()).toEqual(['unknown', 'failed', 'failed'])
  service.trouble(() => undefined)
  // Changes the words after the press. The repeated order must still carry the body stored with
  // the item, because one idempotency key has to stand for one request.
  Object.assign(current()?.items[0]?.panel ?? {}, { headline: '另一句' })
  await service.nextPoll()
  expect(service.statuses()).toEqual(['running', 'failed', 'failed'])
  const [first, ...again] = service.ordered()
  // Keeps the loop below from passing on an empty list.
  expect(again.length).toBeGreaterThan(0)
  for (const order of again) expect(order).toEqual({ ...first, resend: true })
})

test('a remake whose second answer is lost gets its third poster, and a refusal says why there is none', async () => {
  const service = start()
  state.route = 'remake'
  state.assets.reference = { id: 'a', name: '', url: '' }
  // The second order arrives and loses its answer; the third is turned down before a job exists.
  // Unlike the moments above, the remake goes on to its third order after a lost answer.
  service.trouble(({ action, body }) => {
    if (action === 'generate' && body?.index === 1) return new Failure('云端连接中断', { status: 503 })
    if (action === 'refuse' && body?.index === 2) return new Failure('余额不足', { status: 402 })
  })
  await service.generate()
  expect(service.statuses()).toEqual(['running', 'running', 'failed'])
  expect(current()?.items[2]?.error).toBe('余额不足')
  expect(service.ordered().map(({ body }) => body?.index)).toEqual([0, 1, 2])
})

test('a lost order is not sent again once its scene was cleared', async () => {
  const service = start()
  service.trouble(({ action }) => action === 'refuse' && new Failure('请求超时'))
  await service.generate()
  // Counted after `generate`, whose own poll may already have sent the lost order again.
  const before = service.ordered().length
  // Clears the results while the status request is under way. The 404 that follows would cause
  // another order if `isWanted` didn't look at the results again at that moment.
  service.trouble(({ action }) => {
    if (action === 'status') state.results = {}
  })
  await service.nextPoll()
  expect(service.ordered()).toHaveLength(before)
})

test('a refused redo leaves the finished poster among the versions, and the next redo is ordered', async () => {
  const service = start()
  await service.generate()
  service.finish()
  await service.nextPoll()
  service.trouble(({ action }) => action === 'refuse' && new Failure('额度不足', { status: 422 }))
  await service.generate(true)
  await service.nextPoll()
  const item = current()?.items[0]
  // The finished picture has moved to `versions` before the new order was answered, so a refusal
  // doesn't cost the user his poster.
  expect(item).toMatchObject({ status: 'failed', error: '额度不足', versions: [{ status: 'ready', src: picture }] })
  // Two of three posters are ready and none is open, which `countStatus` calls partial.
  expect(current()?.status).toBe('partial')

  service.trouble(() => undefined)
  await service.generate(true)
  service.finish()
  await service.nextPoll()
  expect(service.statuses()).toEqual(['ready', 'ready', 'ready'])
  // Three first orders, the refused redo and the accepted one make five keys: a redo never reuses
  // the key of an earlier request.
  expect(new Set(service.ordered().map(({ key }) => key)).size).toBe(5)
})

// The two ways a change can fail: turned down before there is a job, or accepted and reported as
// failed by a later poll.
test.each<[string, (call: Call) => unknown]>([
  ['was refused', ({ action }) => action === 'refuse' && new Failure('余额不足', { status: 402 })],
  ['has failed', ({ action, job_id }) => action === 'status' && { id: job_id, status: 'failed', error: '生成失败' }],
])('a change that %s is ordered again as it was wished, and only for its own poster', async (_, does) => {
  const service = start()
  // Leaves the third poster failed from the start and without any wish, to be retried later beside
  // the first one.
  service.trouble(({ action, body }) => action === 'refuse' && body?.index === 2 && new Failure('', { status: 422 }))
  await service.generate()
  service.finish()
  await service.nextPoll()
  const before = service.ordered().length
  service.trouble(does)
  planState().revisionPrompt = '背景换成庭院'
  await service.generate(true)
  await service.nextPoll()
  expect(service.statuses()).toEqual(['failed', 'ready', 'failed'])

  service.trouble(() => undefined)
  planState().retryIndexes = [0, 2]
  await service.generate(true, true)
  const wishes = service.ordered().map(({ body }) => [body?.index, body?.revision])
  // The first line is the failed change, the other two are the retry. The wish goes along with its
  // own poster and doesn't spread to the third, whose revision is empty.
  expect(wishes.slice(before)).toEqual([
    [0, '背景换成庭院'],
    [0, '背景换成庭院'],
    [2, ''],
  ])
  service.finish()
  await service.nextPoll()
  expect(service.statuses()).toEqual(['ready', 'ready', 'ready'])
})

/** Shows the first poster's previous version. */
function turnBack(): Item {
  const items = current()?.items ?? []
  if (!items[0]) throw new Error('no item')
  // Exchanges the object in the list, so a reference to the item taken before this call no longer
  // points at the shown poster.
  items[0] = previousVersion(items[0])
  return items[0]
}
const lettering = (...texts: string[]) => texts.map(text => ({ id: 1, type: 'text', text }) as Layer)

test('the way back through the versions leads round, and each keeps what the user has put on it', async () => {
  const service = start()
  // The first call finds no result and makes new posters; later calls redo the selected one. The
  // texts are then put into the draft of the new version.
  const redo = async (...texts: string[]) => {
    await service.generate(current() !== undefined)
    service.finish()
    await service.nextPoll()
    Object.assign(current()?.items[0] ?? {}, { attachmentDraft: lettering(...texts) })
  }
  // Reads `attachments`, although `redo` writes `attachmentDraft`: the texts show up here only if
  // leaving a version has kept its draft.
  const look = ({ revision, attachments }: Item) => [
    revision,
    ...attachments.map(layer => 'text' in layer && layer.text),
  ]
  await redo('一')
  await redo('一', '二')
  expect([turnBack(), turnBack(), turnBack()].map(look)).toEqual([
    [1, '一'],
    [2, '一', '二'],
    [1, '一'],
  ])
  await redo('三')
  // The third version was made while the first was shown, so the way back leads to the first, then
  // the second, then round to the third.
  expect([turnBack(), turnBack(), turnBack()].map(look)).toEqual([
    [1, '一'],
    [2, '一', '二'],
    [3, '三'],
  ])
  for (let time = 0; time < 5; time++) await redo()
  // Five more redos make revision 8 the shown one. Of the seven before it the latest five are
  // kept, so 1 and 2 are dropped.
  expect(current()?.items[0]?.versions?.map(({ revision }) => revision)).toEqual([3, 4, 5, 6, 7])
})

test('a poster whose order got lost can be left for its earlier version, and is not ordered by coming back', async () => {
  const service = start()
  await service.generate()
  service.finish()
  await service.nextPoll()
  service.trouble(({ action }) => action === 'refuse' && new Failure('请求超时'))
  await service.generate(true)
  const before = service.ordered().length
  expect(turnBack().status).toBe('ready')
  expect(turnBack().status).toBe('unknown')
  await service.queryJobs()
  // The lookup gives a 404, as the order never arrived. The version brought back no longer carries
  // the session of its press, so `query` marks it as failed instead of sending it again.
  expect(service.statuses()).toEqual(['failed', 'ready', 'ready'])
  expect(service.ordered()).toHaveLength(before)
})

test('an answer about the former request is not taken for the new one', async () => {
  const service = start()
  await service.generate()
  service.finish()
  await service.nextPoll()
  const item = current()?.items[0]
  if (!item) throw new Error('no item')
  // The quality check is still open, so the job is polled again, and that answer arrives late.
  item.receipt = { status: 'succeeded', quality: { status: 'not_evaluated', user_note: '进行中' } }
  // A placeholder for the type checker; the promise below puts the real function here at once, as
  // its executor runs synchronously.
  let answerLate = (_: PosterJob) => {}
  const late = new Promise<PosterJob>(resolve => {
    answerLate = resolve
  })
  service.trouble(({ action }) => action === 'status' && late)
  // Not awaited on purpose. The status request has already received the pending promise when the
  // next line lifts the trouble, so this answer alone is late.
  const asked = service.queryJobs()
  service.trouble(() => undefined)
  await service.generate(true)
  answerLate({ id: 'job-0', status: 'succeeded', artifact_id: 'old', receipt: { status: 'succeeded' } })
  await asked
  // The redo has given the same item a new key, so `isStale` drops the answer about job-0 and the
  // item keeps its new job.
  expect(item).toMatchObject({ status: 'running', job_id: 'job-3' })
})

test('a finished poster stays although its check can not be asked for', async () => {
  const service = start()
  await service.generate()
  service.finish()
  await service.nextPoll()
  const item = current()?.items[0]
  // With an open quality check the poster isn't settled, so each round asks for its status again
  // and meets the error.
  if (item) item.receipt = { status: 'succeeded', quality: { status: 'not_evaluated', user_note: '进行中' } }
  service.trouble(({ action }) => action === 'status' && new Failure('云端连接中断', { status: 503 }))
  // One round more than the four failures that would end the attempts for a picture not yet
  // loaded.
  for (let time = 0; time < 5; time++) await service.queryJobs()
  expect(service.statuses()).toEqual(['ready', 'ready', 'ready'])
})

test('a poster that was brought back while others are made anew is not ordered', async () => {
  const service = start()
  service.trouble(({ action }) => action === 'refuse' && new Failure('额度不足', { status: 422 }))
  await service.generate()
  const before = service.ordered().length
  const items = current()?.items ?? []
  // While the first order is under way, the second poster is replaced by a finished version. Its
  // index is still in the list to retry, so its status has to be read right before sending.
  service.trouble(({ action, body }) => {
    if (action === 'generate' && body?.index === 0 && items[1])
      items[1] = { ...items[1], status: 'ready', src: picture }
  })
  planState().retryIndexes = [0, 1, 2]
  await service.generate(true, true)
  const again = service.ordered().slice(before)
  expect(again.map(({ body }) => body?.index)).toEqual([0, 2])
})

test('the rest of a remake is ordered in the same words when the user has left it', async () => {
  const service = start()
  Object.assign(state, { route: 'remake', capabilities: { enabled: true, modular_references: true } })
  state.assets.reference = { id: 'a', name: '', url: '' }
  // The user leaves with the first order. The other two must not be composed from the scene that
  // is shown by then.
  service.trouble(({ action }) => {
    if (action === 'generate') state.route = 'activity'
  })
  await service.generate()
  expect(service.ordered().map(({ body }) => body?.approved_prompt)).toEqual(Array(3).fill('把图2放在桌上'))
})

test('a finished poster whose picture can not be read is tried four times and never ordered again', async () => {
  const service = start()
  await service.generate()
  service.finish()
  service.trouble(({ action }) => action === 'image' && new Failure('下载失败', { status: 502 }))
  for (let poll = 0; poll < 6; poll++) await service.nextPoll()
  expect(service.statuses()).toEqual(['failed', 'failed', 'failed'])
  // Three posters with four attempts each. The last two of the six polls request nothing, since
  // `isSettled` gives up once the limit is reached.
  expect(service.calls.filter(({ action }) => action === 'image')).toHaveLength(12)
  // The posters read as failed, but their jobs have succeeded at the cloud. Ordering again would
  // make them a second time, so the press is rejected.
  await service.generate(true)
  expect(service.notices).toEqual(['本次任务仍在处理中。'])
  expect(service.ordered()).toHaveLength(3)
})

test('a paid picture that the cloud could not fetch is fetched again, and never ordered again', async () => {
  const service = start()
  await service.generate()
  const isUnfetched = ({ job_id }: Call) => job_id === 'job-1'
  // The job has failed while its receipt says succeeded: the picture was made, but the cloud
  // doesn't have it yet.
  const unfetched = { id: 'job-1', status: 'failed', error: '尚未取回', receipt: { status: 'succeeded' } }
  service.finish()
  service.trouble(call => call.action === 'status' && isUnfetched(call) && unfetched)
  for (let poll = 0; poll < 6; poll++) await service.nextPoll()
  expect(service.statuses()).toEqual(['ready', 'failed', 'ready'])
  // Each poll asks the cloud to fetch the picture and then counts as one failed attempt, so the
  // requests end after four.
  expect(service.calls.filter(({ action }) => action === 'recover')).toHaveLength(4)
  await service.generate(true)
  expect(service.notices).toEqual(['本次任务仍在处理中。'])

  // The user presses "重新载入图片".
  Object.assign(current()?.items[1] ?? {}, { status: 'loading', previewAttempts: 0 })
  // This poll still meets the unfetched job and uses up the first new attempt. The poster stays
  // loading, which schedules the poll that then finds the picture.
  await service.queryJobs()
  service.trouble(() => undefined)
  await service.nextPoll()
  expect(service.statuses()).toEqual(['ready', 'ready', 'ready'])
  expect(service.ordered()).toHaveLength(3)
})

/**
 * Each row gives the answer to "prepare", the error shown for it, and whether the outcome stays
 * open. An open outcome locks the button: the plan may still come, so another press must not
 * request a second one.
 */
const afterPlanning: [string, (call: Call) => unknown, string, boolean][] = [
  ['no answer', () => new Failure('请求超时'), '本次生成仍在处理中，请勿重复提交。', true],
  ['a refusal', () => new Failure('内容不合规', { status: 422 }), '内容不合规', false],
  ['another text meanwhile', () => void markInputsChanged(), '资料已变更，请重新生成。', false],
  [
    'a question',
    () => ({ id: 'p', plan: { items: [panel], questions: [{ required: true }] } }),
    '生成准备失败，请重试。',
    false,
  ],
]
test.each(afterPlanning)('planning that ends with %s orders nothing', async (_, does, error, isLocked) => {
  const service = start()
  service.trouble(call => call.action === 'prepare' && does(call))
  await service.generate()
  expect(planState().error).toBe(error)
  expect(state.step).toBe(1)
  service.trouble(() => undefined)
  await service.generate()
  // If locked, the second press sends nothing. Otherwise it plans anew, which makes two planning
  // requests, and orders the three posters.
  expect(service.ordered()).toHaveLength(isLocked ? 0 : 3)
  expect(service.calls.filter(({ action }) => action === 'prepare')).toHaveLength(isLocked ? 1 : 2)
})

const stillRunning = '本次生成仍在处理中，请勿重复提交。'
const notOrdered = '准备期间您转到了其他海报，这次没有生成，请重新生成。'

test.each([
  ['the pictures upload', 'resolve_local'],
  ['the posters are planned', 'prepare'],
  ['the fonts load', 'fonts'],
])('a user who turns to other posters while %s orders nothing there', async (_, step) => {
  const service = start()
  // The id has the form of a picture that exists only locally, which makes `uploadPictures` send
  // "resolve_local" before the planning.
  state.assets = { product: { id: `local-${'0'.repeat(32)}`, name: '', url: '' } }
  service.trouble(({ action }) => {
    if (action === step) state.route = 'activity'
    // An empty object is truthy and so counts as an answer; without it the fake service would look
    // for a job and throw a 404.
    return action === 'resolve_local' && {}
  })
  await service.generate()
  expect(service.ordered()).toEqual([])
  expect(service.notices).toEqual([notOrdered])
  // Read while the other scene is shown: the failure must not appear on its form. It is stored
  // with the scene it belongs to, as the lines below check.
  expect(planState().error).toBeUndefined()
  state.route = 'moments'
  expect(planState()).toMatchObject({ preparing: false, error: notOrdered })
})

type Lookup = { status: string; result?: PosterPlan } | Failure
const missing = new Failure('没有这次海报请求的记录', { status: 404 })
const planned = { status: 'succeeded', result: planOf(3) }

// Each row lists the answers to successive lookups. The first is used up within the press itself,
// the others by one poll each. A single 404 may mean a delayed request, so [missing, planned]
// still finds its plan, while [missing, missing] fails.
test.each<[string, Lookup[], orders: number, error: string, meanwhile?: () => void]>([
  ['is there', [planned], 3, ''],
  ['comes late', [missing, { status: 'running' }, new Failure('请求超时'), planned], 3, ''],
  ['fails', [{ status: 'running' }, { status: 'failed' }], 0, '生成准备失败，请重试。'],
  ['never reached the cloud', [missing, missing], 0, '生成准备失败，请重试。'],
  ['is for other inputs', [missing, planned], 0, '资料已变更，请重新生成。', markInputsChanged],
  ['comes while earlier posters are worked on', [missing, planned], 0, notOrdered, () => (state.step = 3)],
])('a plan whose answer was lost, and that %s', async (_, answers, orders, error, meanwhile) => {
  const service = start()
  // A copy, because the answers are taken out one by one.
  const left = [...answers]
  service.trouble(({ action }) => {
    if (action === 'prepare') return new Failure('云端连接中断', { status: 503 })
    return action === 'plan_status' && left.shift()
  })
  await service.generate()
  meanwhile?.()
  // As long as lookups are left, the form is locked and a press just gives a notice. Taking that
  // notice off the list leaves only those of the final outcome for the check below.
  while (left.length > 0) {
    expect(planState()).toMatchObject({ planUnknown: true, error: stillRunning })
    await service.generate()
    expect(service.notices.pop()).toBe(stillRunning)
    await service.nextPoll()
  }
  expect(planState()).toMatchObject({ planUnknown: false, error })
  // A failure needs a notice only if the user isn't at the form, which shows the error itself.
  expect(service.notices).toEqual(state.step === 1 || !error ? [] : [error])
  expect(service.ordered()).toHaveLength(orders)
  expect(service.calls.filter(({ action }) => action === 'prepare')).toHaveLength(1)
  // The pattern picks "prepare" and "plan_status". They have to share one key, or the lookup would
  // not find the request it is about.
  expect(new Set(service.calls.flatMap(({ action, key }) => (/^p/.test(action) ? key : []))).size).toBe(1)
})

test.each(['prepare', 'plan_status'])(
  'a plan that %s gives after an interrupted session waits for a press',
  async last => {
    const service = start()
    service.trouble(({ action }) => {
      // For "prepare" the session changes and the plan still arrives as usual; for "plan_status"
      // the first answer is lost and the change comes with the lookup.
      if (action === last) state.session += 1
      else if (action === 'prepare') return new Failure('请求超时')
      return action === 'plan_status' && planned
    })
    await service.generate()
    expect(service.ordered()).toEqual([])
    expect(state.step).toBe(1)
    expect(planState().error).toContain('请再次点击生成')
    await service.generate()
    expect(service.ordered()).toHaveLength(3)
    // The plan was kept as `freshPlan`, so the second press orders it without planning again.
    expect(service.calls.filter(({ action }) => action === 'prepare')).toHaveLength(1)
  },
)

test('after an interrupted session a remake is looked up, and its postponed pictures are not ordered', async () => {
  const service = start()
  state.route = 'remake'
  state.assets.reference = { id: 'a', name: '', url: '' }
  service.trouble(({ action }) => {
    if (action === 'generate') state.session += 1
    return action === 'generate' && new Failure('登录账号已变化')
  })
  await service.generate()
  service.finish()
  await service.nextPoll()
  // The first poster's job was stored before its answer got lost. Looking it up orders nothing and
  // so goes on in the new session, while the two postponed orders would need a new press.
  expect(service.statuses()).toEqual(['ready', 'failed', 'failed'])
  expect(service.ordered()).toHaveLength(1)
})

test('an order lost with the session waits for a press, which sends it once under its own key', async () => {
  const service = start()
  service.trouble(({ action }) => {
    if (action === 'refuse') state.session += 1
    return action === 'refuse' && new Failure('登录已失效', { status: 401 })
  })
  await service.generate()
  service.trouble(() => undefined)
  // The poll gets a 404 for the lost order, but the session is no longer that of the press. The
  // poster therefore fails with a request to press again, instead of being sent.
  await service.nextPoll()
  expect(service.ordered()).toHaveLength(1)
  expect(service.statuses()).toEqual(['failed', 'failed', 'failed'])
  expect(current()?.items[0]?.error).toContain('请再次点击生成')

  planState().retryIndexes = [0, 1, 2]
  await service.generate(true, true)
  const [first, again, ...others] = service.ordered()
  // The press sends the stored order under its old key and marks it as sent before; the two
  // posters that never went out follow as ordinary orders.
  expect(again).toEqual({ ...first, resend: true })
  expect(others.map(({ body }) => body?.index)).toEqual([1, 2])
  // The same poster made anew is another order.
  service.finish()
  await service.nextPoll()
  await service.generate(true)
  expect(service.ordered().at(-1)).toEqual({ ...first, key: expect.not.stringMatching(first?.key ?? '') })
})

test.each([
  ['stays when the user has changed it', '明天休息', '明天休息'],
  ['is written anew when he has copied what he has changed', '后天休息', '第二句', true],
  ['is written anew when he has emptied it', '', '第二句'],
  ['is written anew when he has left it as it was', undefined, '第二句'],
])('the caption of his moments %s', async (_, typed, then, isCopied = false) => {
  const service = start()
  for (const caption of ['第一句', '第二句']) {
    service.trouble(({ action }) => action === 'prepare' && withCaption(caption))
    markInputsChanged()
    await service.generate()
    service.finish()
    await service.nextPoll()
    // An empty string is a caption the user has emptied and must be kept as such, whereas
    // undefined leaves the planned one untouched.
    if (caption === '第一句') draft().copy = typed ?? draft().copy
    if (isCopied) markCopied(draft().copy)
  }
  expect(draft().copy).toBe(then)
})

test('posters with texts of the user’s own are replaced only if he agrees, and by nothing that comes later', async () => {
  const service = start()
  await service.generate()
  service.finish()
  await service.nextPoll()
  const first = current()
  // Stands for a user who works on his earlier posters while the next ones are planned. This text
  // came after `given` was recorded, so `isAwaited` rejects the new plan.
  const write = () => {
    state.step = 3
    Object.assign(first?.items[0] ?? {}, { attachmentDraft: [{ id: 1, type: 'text', text: '电话' }] })
    return withCaption('欢迎到店')
  }
  // Presses the button and returns how often the user was asked and whether the earlier posters
  // are still shown.
  const press = async (does: (call: Call) => unknown) => {
    markInputsChanged()
    const asked: unknown[] = []
    service.trouble(call => {
      if (call.action === 'ask') asked.push(call.key)
      return does(call)
    })
    await service.generate()
    return [asked.length, current() === first]
  }
  // The user adds a text while the next posters are prepared.
  expect(await press(({ action }) => action === 'prepare' && write())).toEqual([0, true])
  // The caption is still empty: a plan that isn't ordered must not write its caption either.
  expect([state.step, draft().copy, service.notices]).toEqual([3, '', [notOrdered]])
  // For "ask" the expression is `false`, which declines; for other requests it is undefined and
  // changes nothing.
  expect(await press(({ action }) => action !== 'ask' && undefined)).toEqual([1, true])
  expect(service.ordered()).toHaveLength(3)
  expect(await press(() => undefined)).toEqual([1, false])
})

test('posters that are all refused leave the earlier ones, and the next press orders them without another plan', async () => {
  const service = start()
  await service.generate()
  service.finish()
  await service.nextPoll()
  const first = current()
  markInputsChanged()
  service.trouble(({ action }) => {
    if (action === 'prepare') return withCaption('欢迎到店')
    return action === 'refuse' && new Failure('余额不足', { status: 402 })
  })
  await service.generate()
  // Since no order of the new set was accepted, neither the posters nor the caption of the earlier
  // result are replaced.
  expect([current() === first, draft().copy, service.notices]).toEqual([true, '', ['余额不足']])

  service.trouble(() => undefined)
  await service.generate()
  expect([service.statuses(), draft().copy]).toEqual([['running'], '欢迎到店'])
  // One request for the first posters and one for the refused set. The press after the refusal
  // reuses that plan, so its single poster is ordered without a third.
  expect(service.calls.filter(({ action }) => action === 'prepare')).toHaveLength(2)
})

test('a new creation asks for the posters, then for the caption', async () => {
  const poster = { key: 'own', baseLayers: [], attachments: lettering('电话') }
  draft().copy = '明天休息'
  const [answers, asked] = [[true, false], [] as string[]]
  // `push` returns the new length, which is above zero, so the title is recorded and the next
  // prepared answer decides.
  const ask = async ({ title }: { title: string }) => asked.push(title) > 0 && answers.shift() === true
  expect(await mayClear({ ask }, [{ items: [poster] } as object as Result], true)).toBe(false)
  expect(asked).toEqual(['海报还没有下载', '朋友圈配文还没有复制'])
})

test('a plan that comes after a new creation was begun orders nothing', async () => {
  const service = start()
  service.trouble(({ action }) => action === 'prepare' && new Failure('请求超时'))
  await service.generate()
  // A new creation drops the plan scopes. `follow` still holds the former one and stops as soon as
  // it sees that it is no longer in `state.scenePlans`.
  state.scenePlans = {}
  service.trouble(({ action }) => action === 'plan_status' && planned)
  for (let poll = 0; poll < 3; poll++) await service.nextPoll()
  // The one lookup was made within the press. The later polls send none, even though a plan would
  // now be found.
  expect(service.calls.map(({ action }) => action)).toEqual(['prepare', 'plan_status'])
})
