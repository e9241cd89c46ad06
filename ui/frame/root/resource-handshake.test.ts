/*
 * Runs the resource handshake on fake timers against a desktop whose two methods are mocks. The
 * module under test keeps its promise in a module variable, so every test imports a fresh copy;
 * with a shared one, only the first test would shake hands at all.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ResourceHandshake } from '#common/bridge/index.ts'

const handshake: ResourceHandshake = { revision: 'r1', epoch: 1, bridge: 1, api: 1, data: 1 }
const desktopThat = (answer: ResourceHandshake | null) => ({
  webResourceInfo: vi.fn(async () => answer),
  webResourceReady: vi.fn(async () => answer),
})

/** A fresh module stands for each page load. */
let startResourceHandshake: typeof import('./resource-handshake.ts').startResourceHandshake
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  ;({ startResourceHandshake } = await import('./resource-handshake.ts'))
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => vi.useRealTimers()
})

it('hands the record back once, after the first drawing, however often the root is mounted', async () => {
  const desktop = desktopThat(handshake)
  let drawn = false
  startResourceHandshake(desktop, () => drawn)
  startResourceHandshake(desktop, () => drawn)
  // Ten polls of 20 ms pass, and each finds nothing drawn.
  await vi.advanceTimersByTimeAsync(200)
  expect(desktop.webResourceInfo).not.toHaveBeenCalled()

  drawn = true
  // One more poll sees the drawing. The async variant also lets the awaited calls go on.
  await vi.advanceTimersByTimeAsync(20)
  // A call after the handshake has finished must not start another.
  startResourceHandshake(desktop, () => drawn)
  await vi.advanceTimersByTimeAsync(200)
  expect(desktop.webResourceInfo).toHaveBeenCalledTimes(1)
  expect(desktop.webResourceReady.mock.calls).toEqual([[handshake]])
})

it('confirms nothing for the built-in page', async () => {
  const desktop = desktopThat(null)
  startResourceHandshake(desktop, () => true)
  await vi.advanceTimersByTimeAsync(200)
  expect(desktop.webResourceInfo).toHaveBeenCalledTimes(1)
  expect(desktop.webResourceReady).not.toHaveBeenCalled()
})

it('leaves the page usable when it fails', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const desktop = { ...desktopThat(handshake), webResourceReady: () => Promise.reject(new Error('late')) }
  startResourceHandshake(desktop, () => true)
  await vi.advanceTimersByTimeAsync(200)
  expect(warn).toHaveBeenCalledWith('网页资源握手未完成', 'late')
  warn.mockRestore()
})
