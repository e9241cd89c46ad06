/*
 * Checks the notice store through its public functions: raising, replacing, the limit of four, and
 * subscribing.
 */
import { beforeEach, expect, test } from 'vitest'
import { dismissToast, toast, toastStore } from './toasts.ts'

const texts = () => toastStore.read().map(({ text }) => text)

// The store is module state shared by the tests. Dismissing builds a new array, so this loop can
// walk the old one.
beforeEach(() => {
  for (const { id } of toastStore.read()) dismissToast(id)
})

test('a notice raised while nobody listens is there for who comes later', () => {
  toast.error('保存失败')
  const stop = toastStore.subscribe(() => {})
  expect(texts()).toEqual(['保存失败'])
  stop()
})

test('the same id replaces, and a fifth notice displaces the oldest', () => {
  toast.error('第一次失败', { id: 'save' })
  toast.info('别的')
  toast.error('第二次失败', { id: 'save' })
  expect(texts()).toEqual(['别的', '第二次失败'])
  // These would make five; the cut to four drops 别的, since replacing moved `save` behind it.
  for (const text of ['三', '四', '五']) toast.info(text)
  expect(texts()).toEqual(['第二次失败', '三', '四', '五'])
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
