/*
 * Runs the appearance control against a fake settings service. `start` builds a fresh context and
 * fake for each test, so no state passes between them, and the tests then compare the store with
 * the calls that reached the fake.
 */
import { expect, test, vi } from 'vitest'
import { Context } from '#common/agent/context.ts'
import type { PageEvents, PageServices } from '../../chat/contract.ts'
import { createAppearance } from './appearance.ts'

const appearances = {
  default: 'zhixia',
  items: ['zhixia', 'wenbo'].map(id => ({ id, name: id, gender: 'female' as const })),
}

function start(stored: unknown) {
  const ctx = Context.root<PageServices, PageEvents>()
  const row = { ns: 'morvia-brand', id: 'morvia-brand', label: '', value: { appearance: stored }, fields: {} }
  const settings = {
    describe: vi.fn(async () => ({ ok: true as const, value: { namespaces: [row] } })),
    update: vi.fn(async (): Promise<{ ok: boolean }> => ({ ok: true })),
  }
  // Has to come before `createAppearance`, which takes `settings` from `remote` as soon as it is
  // called.
  ctx.provide('remote', () => ({ settings }) as unknown as PageServices['remote'])
  return { ctx, settings, ...createAppearance(ctx, appearances) }
}

test('a choice is stored once, and one that could not be stored leaves the old one', async () => {
  const { store, load, select, settings } = start('gone')
  expect(await select('wenbo')).toBe(false)
  await load()
  expect(store.read()).toMatchObject({ id: 'zhixia', ready: true })

  // Both calls start in the same tick. The first sets `saving` before it waits, so the second
  // returns false and `update` is called once.
  expect(await Promise.all([select('wenbo'), select('zhixia')])).toEqual([true, false])
  expect(settings.update.mock.calls).toEqual([['morvia-brand', { appearance: 'wenbo' }]])
  settings.update.mockResolvedValueOnce({ ok: false })
  expect(await select('zhixia')).toBe(false)
  expect(store.read()).toEqual({ id: 'wenbo', ready: true, saving: false, error: 'failed' })
  // Objects inherit a `toString`, so a plain key lookup would accept this id; the search through
  // the items refuses it.
  expect(await select('toString')).toBe(false)
})

test('settings that cannot be read offer another try; nothing is published after the end', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const { ctx, store, load, settings } = start('wenbo')
  settings.describe.mockRejectedValueOnce(new Error('offline'))
  await load()
  expect(store.read()).toMatchObject({ ready: false, error: 'loadFailed' })
  expect(warn.mock.calls[0]?.[0]).toBe('Morvia appearance settings:')
  warn.mockRestore()
  // The context ends while `describe` is pending, so the stored 'wenbo' must not replace the
  // default.
  const again = load()
  await ctx.dispose()
  await again
  expect(store.read()).toMatchObject({ id: 'zhixia', ready: false })
})
