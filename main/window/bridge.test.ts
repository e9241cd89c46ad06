import { expect, test, vi } from 'vitest'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import type { BridgeHost } from '#platform/shell/index.ts'
import bridge from './bridge.ts'

test.each([
  ['has saved', async () => {}, { id: 'asked' }],
  ['could not save', () => Promise.reject(new Error('磁盘已满')), { id: 'asked', error: true }],
])('the update hears that the page %s', async (_, save, answer) => {
  const host = { args: {}, expose: vi.fn(), on: vi.fn(), invoke: vi.fn(async () => {}) }
  bridge(host as unknown as BridgeHost)
  const desktop: DovrelDesktop = host.expose.mock.lastCall?.[1]
  desktop.onPrepareUpdate(save)
  await host.on.mock.lastCall?.[1]('asked')
  expect(host.invoke.mock.calls).toEqual([['dovrel:update-ready'], ['dovrel:update-prepared', answer]])
})
