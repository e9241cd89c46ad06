/*
 * Tests the notices through the public functions and `toastStore.read()`, without drawing
 * anything. The store is shared by the whole module, so it is emptied before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { dismissAllToasts, dismissToast, tellWhile, toast, toastStore } from './toasts.ts'

const texts = () => toastStore.read().map(({ text }) => text)

beforeEach(dismissAllToasts)

test('a notice raised while nobody listens is there for who comes later', () => {
  toast.error('保存失败')
  const stop = toastStore.subscribe(() => {})
  expect(texts()).toEqual(['保存失败'])
  stop()
})

test('the same id replaces, and a fifth notice displaces the oldest that would leave by itself', () => {
  toast.error('第一次失败', { id: 'save' })
  toast.info('别的')
  toast.error('第二次失败', { id: 'save' })
  // The replacement moves to the end instead of taking the old place.
  expect(texts()).toEqual(['别的', '第二次失败'])
  for (const text of ['三', '四', '五']) toast.info(text)
  expect(texts()).toEqual(['第二次失败', '三', '四', '五'])
  toast.info('留着', { duration: Number.POSITIVE_INFINITY })
  toast.info('移出', { action: { label: '撤销', run() {} } })
  for (const text of ['六', '七', '八', '九']) toast.info(text)
  // The notice without an end and the one with an action keep their places, which leaves two of
  // the four to the newest others.
  expect(texts()).toEqual(['留着', '移出', '八', '九'])
})

test('the same words stand there once, unless each offers something of its own', () => {
  const action = { label: '撤销', run() {} }
  // The two plain ones merge, the two with an action don't: three remain.
  for (const more of [{}, {}, { action }, { action }]) toast.error('请选择触发事件', more)
  expect(toastStore.read().map(({ action }) => action?.label)).toEqual([undefined, '撤销', '撤销'])
})

test('listeners hear of every change until they stop', () => {
  const heard: number[] = []
  const stop = toastStore.subscribe(() => heard.push(toastStore.read().length))
  const id = toast.info('好了')
  dismissToast(id)
  stop()
  toast.info('没人听')
  expect(heard).toEqual([1, 0])
})

test('a wait is told only when it is long, and only until it ends', async () => {
  vi.useFakeTimers()
  // Registered before the first wait, so real timers return even when an expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  await tellWhile('很快', Promise.resolve())
  // The promise's executor runs at once and puts the real `reject` here.
  let fail = (_: Error) => {}
  const slow = tellWhile('正在退出登录…', new Promise((_, reject) => (fail = reject)))
  await vi.advanceTimersByTimeAsync(300)
  expect(texts()).toEqual(['正在退出登录…'])
  fail(new Error('没有网络'))
  await expect(slow).rejects.toThrow('没有网络')
  expect(texts()).toEqual([])
})
