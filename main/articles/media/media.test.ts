/*
 * Checks the step-by-step making of article pictures against a fake poster service, without
 * network or a real image codec. Each test passes a state to `step`, which sends one media
 * request, and then looks at the new state, the thrown error or the list of actions asked. Answers
 * are kept in a mutable table, so a test can change what the cloud says between two steps and see
 * how the same state goes on. The cases cover lost answers, final and temporary failures, and the
 * rules for covers. The choice of the closest ratio is tested directly at the end.
 */
import { expect, test, vi } from 'vitest'
import { createGrowthMedia, type MediaRequest, type MediaState } from './index.ts'
import { closestRatio } from './renditions.ts'

/**
 * The digit tells the ids apart in assertions: a for the prepared plan, b for the job, c for the
 * finished asset, d for a plan found by look-up, e for a cover to edit.
 */
const id = (digit: string) => digit.repeat(32)

/** The head of a PNG of this size. */
function png(width: number, height: number) {
  const bytes = Buffer.alloc(40)
  // latin1 writes \x89 as one byte. UTF-8 would make two of it and shift the rest of the
  // signature.
  bytes.write('\x89PNG\r\n\x1a\n', 'latin1')
  // In a PNG, eight bytes of signature and eight of chunk length and type come before the width,
  // so width is at 16 and height at 20, both big-endian.
  bytes.writeUInt32BE(width, 16)
  bytes.writeUInt32BE(height, 20)
  return `data:image/png;base64,${bytes.toString('base64')}`
}

/** A poster service that answers by action; an error is thrown. */
function setUp(answers: Record<string, unknown> = {}) {
  const asked: Record<string, unknown>[] = []
  const all: Record<string, unknown> = {
    capabilities: { enabled: true, ratios: ['1:1', '16:9', '2.35:1'] },
    prepare: { id: id('a'), model: 'planner' },
    generate: { id: id('b'), status: 'queued' },
    status: { id: id('b'), status: 'succeeded', artifact_id: id('c'), receipt: { model: 'painter' } },
    image: { dataUrl: png(2350, 1000) },
    ...answers,
  }
  // Looks the answer up at call time, so later changes to `all` count. The request is recorded
  // before an error is thrown, so failed requests appear in `actions()` too.
  const execute = vi.fn(async (args: unknown) => {
    const { action } = args as { action: string }
    asked.push(args as Record<string, unknown>)
    if (all[action] instanceof Error) throw all[action]
    return all[action]
  })
  // Echoes the requested size, which lets tests see what was asked of the codec. A picture is
  // requested by width alone and gets the default height of 540.
  const recode = vi.fn(async (_: Uint8Array, { width = 0, height = 540 }: { width?: number; height?: number }) => ({
    bytes: Buffer.from('jpeg'),
    width,
    height,
  }))
  const media = createGrowthMedia({ poster: { execute }, codec: { recode } })
  // The fixed key k makes derived keys predictable, such as wg-plan-k. The empty alt brings out
  // the default description.
  const step = (state: MediaState = {}, more: Partial<MediaRequest> = {}) =>
    media({ key: 'k', spec: { prompt: '橱窗', alt: '' }, state, ...more }, { ownerId: 'ann', generation: 1 })
  return { step, all, asked, recode, actions: () => asked.map(({ action }) => action) }
}

test('a picture takes four steps', async () => {
  const { step, actions } = setUp()
  let answer = await step()
  expect(answer).toEqual({
    status: 'pending',
    state: { ratio: '16:9', planSubmitted: true, planId: id('a'), planningModel: 'planner' },
  })
  // The first call asks for capabilities and the plan, the second orders, the third reads the
  // status and downloads: five requests in all.
  while (answer.status === 'pending') answer = await step(answer.state)
  expect(actions()).toEqual(['capabilities', 'prepare', 'generate', 'status', 'image'])
  expect(answer.image).toMatchObject({ assetId: id('c'), model: 'painter', alt: '文章配图', width: 960 })
})

test.each([
  ['lost on the way', { status: 503 }],
  ['late', { status: 408 }],
  ['ended by trouble with the sign-in', { status: 401 }],
])('a plan whose answer is %s is looked up by its key', async (_, marks) => {
  // None of these errors proves that the plan was refused, so the step must not throw. It returns
  // planSubmitted without a planId, which makes the next step look the plan up before ordering
  // again.
  const { step, all, asked, actions } = setUp({ prepare: Object.assign(new Error('云端连接中断'), marks) })
  const { state } = await step()
  expect(state).toEqual({ ratio: '16:9', planSubmitted: true })
  all.plan_status = { status: 'running' }
  expect((await step(state)).state).toEqual(state)
  all.plan_status = { status: 'succeeded', result: { id: id('d') } }
  expect((await step(state)).state).toMatchObject({ planId: id('d') })
  expect(actions()).toEqual(['capabilities', 'prepare', 'plan_status', 'plan_status'])

  // The cloud doesn't know the plan, so the request itself was lost and is sent again.
  all.plan_status = Object.assign(new Error('没有这次海报请求的记录'), { status: 404 })
  all.prepare = { id: id('a') }
  expect((await step(state)).state).toMatchObject({ planId: id('a') })
  // Leaves out the capabilities request, which has no key. The repeated order must carry the same
  // key as the first, or the cloud could make a second plan.
  expect(new Set(asked.slice(1).map(({ key }) => key))).toEqual(new Set(['wg-plan-k']))
})

test.each<[string, Record<string, unknown>, MediaState, object]>([
  ['图片生成服务暂不可用，请稍后重试', { capabilities: { enabled: false } }, {}, {}],
  ['图片服务暂无可用画幅，请稍后重试', { capabilities: { enabled: true, ratios: ['0:1', 'x'] } }, {}, {}],
  ['需求不完整', { prepare: Object.assign(new Error('需求不完整'), { status: 422 }) }, {}, { retryFresh: true }],
  [
    '方案不存在',
    { generate: Object.assign(new Error('方案不存在'), { status: 404 }) },
    { planId: 'p' },
    { retryFresh: true },
  ],
  ['图片方案生成失败，请重试', { plan_status: { status: 'failed' } }, { planSubmitted: true }, { retryFresh: true }],
  ['图片生成未完成，请重试', { status: { status: 'cancelled' } }, { planId: 'p', jobId: 'j' }, { retryFresh: true }],
])('%s', async (message, answers, state, marks) => {
  // The row's title is also the expected message. Rows with retryFresh are final failures, where a
  // retry needs new keys; the first two rows fail before anything is ordered and check the message
  // alone.
  await expect(setUp(answers).step(state)).rejects.toMatchObject({ message, ...marks })
})

/**
 * These error objects are shared by several rows. Marking an error as final changes the object
 * itself, so a wrong mark would also show up in later rows.
 */
const often = Object.assign(new Error('请求较多'), { status: 429 })
const missing = Object.assign(new Error('没有'), { status: 404 })
const [planned, jobbed] = [{ planId: id('a') }, { planId: id('a'), jobId: id('b') }]
test.each<[string, Record<string, unknown>, MediaState, object]>([
  ['a plan', { plan_status: often }, { planSubmitted: true }, { status: 503 }],
  ['a job', { status: often }, jobbed, { status: 503 }],
  ['a picture', { image: often }, jobbed, { status: 503 }],
  [
    'a picture that is fetched again',
    { status: { status: 'failed', receipt: { status: 'succeeded' } }, recover: often },
    jobbed,
    { status: 503 },
  ],
  ['an order that may have arrived', { generate: often, status: often }, planned, { status: 503 }],
  ['an order that was refused', { generate: often, status: missing }, planned, { status: 429 }],
])('a cloud that is asked too often for %s', async (_, answers, state, marks) => {
  // Reads about existing work turn 429 into 503, which keeps the task alive. The last row keeps
  // its 429: the look-up answers 404, so the order surely doesn't exist and the original refusal
  // is thrown.
  const trouble = await setUp(answers)
    .step(state)
    .catch(error => error)
  expect(trouble).toMatchObject({ message: '请求较多', ...marks })
  expect(trouble.retryFresh).toBeUndefined()
})

test('a paid picture that the cloud could not fetch is fetched again, and its task goes on', async () => {
  const { step, all, actions } = setUp({
    status: { status: 'failed', receipt: { status: 'succeeded' } },
    recover: {},
  })
  // A planId counts as begun work, so no capabilities are asked although the state has no ratio.
  const state = { planId: id('a'), jobId: id('b') }
  const trouble = await step(state).catch(error => error)
  expect(trouble).toMatchObject({ message: '图片已生成，尚未取回', status: 502 })
  // Without the mark the same keys and job stay in use, so the second call downloads the paid
  // picture instead of ordering another.
  expect(trouble.retryFresh).toBeUndefined()
  all.status = { status: 'succeeded', artifact_id: id('c') }
  expect(await step(state)).toMatchObject({ status: 'succeeded' })
  expect(actions()).toEqual(['status', 'recover', 'status', 'image'])
})

const cover = { cover: true }
const ordered = { planId: id('a'), jobId: id('b') }

test('a cover is wide, without words, and never stretched', async () => {
  const { step, all, asked, recode } = setUp()
  await step({}, cover)
  expect(asked[1]).toMatchObject({ body: { brief: { scene: '公众号无字封面', ratio: '2.35:1' } } })
  await step({ planId: id('a') }, cover)
  expect(asked[2]).toMatchObject({ body: { index: 0, approved_copy: { headline: '', body: '' } } })
  const { image } = await step(ordered, cover)
  expect(image).toMatchObject({ width: 1200, height: 511, textPolicy: 'none', rendition: 'native-wide-v3' })
  // 2400 / 1000 is 2.4, which is 0.05 away from 2.35 and beyond the tolerance of 0.02. The codec
  // must not be called for it, hence the single call counted below.
  all.image = { dataUrl: png(2400, 1000) }
  await expect(step(ordered, cover)).rejects.toThrow('封面比例不符合要求，请重新生成')
  expect(recode).toHaveBeenCalledOnce()
  all.capabilities = { enabled: true, ratios: ['1:1'] }
  await expect(step({}, cover)).rejects.toThrow('横版封面生成服务暂不可用，请稍后重试')
})

test('what the user wants changed edits a cover without words; any other is made anew', async () => {
  const { step, asked } = setUp()
  // The leading space is trimmed before the cut, so exactly 600 of the 700 characters remain.
  const wish = { ...cover, coverFeedback: ` ${'亮'.repeat(700)}` }
  const edit = { ...wish, reference: { alt: '', assetId: id('e') } }
  await step({ ratio: '2.35:1' }, edit)
  await step({ planId: id('a') }, edit)
  await step({ planId: id('a') }, wish)
  expect(asked[0]).toMatchObject({
    body: { brief: { mode: 'poster_remake', materials: [{ asset_id: id('e'), role: 'reference' }] } },
  })
  const revisions = asked.slice(1).map(({ body }) => (body as { revision: string }).revision)
  // When a cover is edited, the feedback is already in the plan's brief and stays out of the
  // order's revision. Without a reference the revision carries it.
  expect(revisions[0]).not.toContain('亮')
  expect(revisions[1]).toMatch(/\n本次修改意见：亮{600}$/)
})

// For 16:9 (1.78) the distances are 0.58 to 1:1, 0.29 to 4:3 and 0.86 to 3:4. An unreadable wish
// takes the first valid offer, which skips "bad".
test.each([
  ['16:9', ['1:1', '4:3', '3:4'], '4:3'],
  ['16:9', ['4:3', '16:9'], '16:9'],
  ['wide', ['bad', '3:4', '1:1'], '3:4'],
])('%s of %j is %s', (wanted, offered, chosen) => {
  expect(closestRatio(wanted, offered)).toBe(chosen)
})
