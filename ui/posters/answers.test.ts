/*
 * Runs the poster page's requests through `responseTo` with a fake service and fake local media.
 * The cases cover requests passed on to the service, pictures taken in, and the messages for
 * choices or circumstances that are refused. Each test builds its own fakes with `setUp`, so the
 * numbering of local ids starts again at 1.
 */
import { expect, test, vi } from 'vitest'
import { cloudError } from '#common/cloud/exchange.ts'
import { type AnswerNeeds, responseTo } from './answers.ts'

const account = { ownerId: 'a'.repeat(32), generation: 1 }
const dataUrl = 'data:image/png;base64,iVBORw0KGgo='

function setUp(more: Partial<AnswerNeeds> = {}) {
  let taken = 0
  const selectLocal = vi.fn(async () => ({ id: `local-${++taken}` }))
  const media = async (id: string) => ({ asset: { id, kind: 'reference_image' }, url: `blob:${id}` })
  const uploadLocal = async <Value>(value: Value) => value
  const poster = vi.fn(async (): Promise<unknown> => ({ enabled: true }))
  const needs = { account, bridge: () => ({ poster }), media: { selectLocal, media, uploadLocal }, ...more }
  // The fakes cover only what the answers use, hence the cast through `unknown`.
  const ask = (args: object, id: unknown = 'id') => responseTo(needs as unknown as AnswerNeeds, { id, args })
  return { ask, selectLocal, poster }
}

test('the service is asked as the page asks, and its refusal comes back with its status', async () => {
  const { ask, poster } = setUp()
  const args = { action: 'capabilities' }
  expect(await ask(args)).toEqual({ type: 'response', id: 'id', value: { enabled: true } })
  expect(poster).toHaveBeenCalledWith(args)
  poster.mockResolvedValueOnce(cloudError(422, '内容不符合要求'))
  expect(await ask(args)).toEqual({ type: 'response', id: 'id', error: '内容不符合要求', status: 422 })
  // The outcome of the request is unknown, so the error carries no status.
  poster.mockResolvedValueOnce(cloudError(0, '登录账号或当前对话已变化，请查询原任务'))
  expect(await ask(args)).toEqual({ type: 'response', id: 'id', error: expect.stringContaining('请查询原任务') })
  // An id may have 80 characters; with 81 there is no answer at all, not even an error.
  expect(await ask(args, 'x'.repeat(81))).toBeNull()
})

/**
 * Each `x` is one byte before encoding, so the decoded picture has exactly `bytes` bytes.
 */
const picture = (bytes: number) => {
  const text = btoa('x'.repeat(bytes))
  return { name: '图.png', dataUrl: `data:image/png;base64,${text}` }
}
const MOST = 10 * 1024 * 1024
const item = { name: '图.png', dataUrl }

test('picked pictures are taken in under their role', async () => {
  const { ask, selectLocal } = setUp()
  const record = { id: 'local-1', kind: 'reference_image', url: 'blob:local-1', role: 'front' }
  const one = { action: 'select_local', role: 'front', items: [item] }
  expect(await ask(one)).toMatchObject({ value: record })
  expect(selectLocal).toHaveBeenCalledWith('reference_image', '图.png', expect.any(File), account)
  // The id is `local-2` because the counter runs on from the request before. With `multiple` the
  // records come as a list, even if there is just one.
  expect(await ask({ ...one, multiple: true })).toMatchObject({ value: { items: [{ id: 'local-2' }] } })
  // Exactly 10 MB is still accepted; the limit is inclusive.
  expect(await ask({ ...one, items: [picture(MOST)] })).toHaveProperty('value')
})

// `max_files` is clamped to 1 to 10, so 15 becomes 10 and 0 becomes 1. The address of 14,680,065
// characters is one over its limit and fails before its format is looked at. In the last row the
// first picture is valid and the second one byte too large: all are checked before the first is
// stored, so `selectLocal` isn't called even for the valid one.
test.each([
  [[item, item], {}, '最多选择1张图片'],
  [Array(11).fill(item), { max_files: 15 }, '最多选择10张图片'],
  ['x', { max_files: 0 }, '最多选择1张图片'],
  [[{ name: ' ', dataUrl }], {}, '图片素材无效'],
  [[{ name: '图', dataUrl: 'x'.repeat(14_680_065) }], {}, '图片素材无效'],
  [[{ name: '图', dataUrl: 'data:image/gif;base64,R0lGOD' }], {}, '请选择PNG、JPG或WebP图片'],
  [[{ name: '图', dataUrl: 'data:image/png;base64,' }], {}, '每张图片需在10MB以内'],
  [[item, picture(MOST + 1)], { max_files: 2 }, '每张图片需在10MB以内'],
])('%# what is wrong with a choice is said, and none of it is taken in', async (items, more, error) => {
  const { ask, selectLocal } = setUp()
  expect(await ask({ action: 'select_local', items, ...more })).toMatchObject({ error })
  expect(selectLocal).not.toHaveBeenCalled()
})

// The second case has a bridge without `poster`, as opposed to one that fails when asked.
test.each([
  [{ account: null }, '请先登录'],
  [{ bridge: () => ({}) }, '请更新桌面客户端后使用海报获客'],
])('%# without a user or the program nothing is taken in', async (needs, error) => {
  expect(await setUp(needs).ask({ action: 'select_local', items: [item] })).toMatchObject({ error })
})
