/*
 * Drives `requestWechatGrowth` against a fake `window`, a bare `EventTarget` that carries both the
 * change listener and the desktop bridge. Tests that need the desktop program install it through
 * `withProgram`, and the teardown takes it away again.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { growthChange, requestWechatGrowth } from './request.ts'

const page = new EventTarget()
const changes = vi.fn()

beforeEach(() => {
  vi.stubGlobal('window', page)
  page.addEventListener(growthChange, changes)
})
afterEach(() => {
  vi.unstubAllGlobals()
  // All tests share this one target, so a bridge left on it would reach the last test, which needs
  // it absent.
  Object.assign(page, { dovrelDesktop: undefined })
  page.removeEventListener(growthChange, changes)
  changes.mockClear()
})

const withProgram = (wechatGrowth: (input: unknown) => Promise<unknown>) =>
  Object.assign(page, { dovrelDesktop: { wechatGrowth } })

it('tells the pages of a change, but not of a question or of a change that failed', async () => {
  withProgram(async input => input)
  // The bridge echoes its input, which shows the operation and its fields merged into one flat
  // object.
  expect(await requestWechatGrowth('read', { articleId: 'a' })).toEqual({ operation: 'read', articleId: 'a' })
  await requestWechatGrowth('state')
  expect(changes).not.toHaveBeenCalled()
  await requestWechatGrowth('create', { kind: 'article' })
  expect(changes).toHaveBeenCalledOnce()
  withProgram(() => Promise.reject(new Error('文章不存在')))
  await expect(requestWechatGrowth('delete', { articleId: 'a' })).rejects.toThrow()
  // Still the one call from `create`: the rejected `delete` throws before the event is dispatched.
  expect(changes).toHaveBeenCalledOnce()
})

it.each([
  [new Error("Error invoking remote method 'dovrel:wechat-growth': Error: 文章不存在"), '文章不存在'],
  [new Error('标题过长'), '标题过长'],
  ['nothing', '操作未完成，请重试'],
])('fails with the sentence alone: %s', async (reason, sentence) => {
  withProgram(() => Promise.reject(reason))
  await expect(requestWechatGrowth('state')).rejects.toThrow(new Error(sentence))
})

it('says where it works when the page is open in an ordinary browser', async () => {
  await expect(requestWechatGrowth('state')).rejects.toThrow('请在Morvia客户端中打开公众号获客')
})
