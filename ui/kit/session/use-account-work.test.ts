/*
 * Checks `whileStill` without rendering anything: the flag `here` plays the screen, and the arrays
 * `seen` and `told` record which callbacks ran.
 */
import { expect, test } from 'vitest'
import { whileStill } from './use-account-work.ts'

test.each([
  ['never', ['deleted', 'shown']],
  ['during the first wait', []],
  ['during the second wait', ['deleted']],
])('what a screen waits for is dropped once the screen is gone: %s', async (leaves, expected) => {
  let here = true
  const seen: string[] = []
  // Flips the flag as soon as it is called, so the screen is already gone when the wait ends. For
  // the second wait that comes after 'deleted' was recorded.
  const after = async (step: string) => {
    if (leaves === step) here = false
  }
  const run = whileStill(() => here)
  await run(after('during the first wait'), () => {
    seen.push('deleted')
    return run(after('during the second wait'), () => seen.push('shown'))
  })
  expect(seen).toEqual(expected)
})

test('a failure is told on the screen that waits, and nowhere else', async () => {
  let here = true
  const told: unknown[] = []
  const run = whileStill(() => here)
  const fail = () => Promise.reject(new Error('删除失败'))
  const tell = (error: unknown) => told.push(String(error))
  await run(fail(), () => {}, tell)
  // `then` is awaited inside the same try, so its own rejection reaches `tell` too.
  await run(Promise.resolve(), fail, tell)
  await expect(run(fail(), () => {})).rejects.toThrow('删除失败')
  here = false
  await run(fail(), () => {}, tell)
  await run(fail(), () => {})
  expect(told).toEqual(['Error: 删除失败', 'Error: 删除失败'])
})
