/*
 * Runs the module loader against a real context and slot registry, then checks the registry's
 * choice among several entries for one place. The modules' factories are plain functions here, and
 * what they register is read back from the slot store.
 */
import { expect, test, vi } from 'vitest'
import { Context } from '#common/agent/context.ts'
import type { ModuleEntry, PageContext, PageEvents, PageServices } from '../contract.ts'
import { createModuleLoader } from './loader.ts'
import { createSlotRegistry, foremost } from './slots.tsx'
import { withServices } from './use-page.ts'

test('a module installs another in its own way, and a broken one harms nobody', async () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  const ctx = Context.root<PageServices, PageEvents>()
  const slots = createSlotRegistry()
  ctx.provide('slots', slots.service)
  const entries = new Map<string, ModuleEntry>()
  const load = (entry: ModuleEntry) => entries.set(entry.id, entry)
  const apply = (inner: PageContext) =>
    inner.inject(['slots'], scope =>
      scope.use('slots').register({ name: 'sidebar.brand.name', id: 'plain' }, () => null),
    )

  load({ id: 'plain', factory: () => ({ apply }) })
  load({
    id: 'broken',
    factory() {
      throw new Error('half a file')
    },
  })
  load({
    id: 'brand',
    factory(require) {
      const plain = require('plain') as { apply(ctx: PageContext): void }
      return {
        inject: ['slots'],
        apply(own) {
          const { register, inject } = own.use('slots')
          // Only the id is replaced, so the code of `plain` runs unchanged but registers as
          // `renamed`.
          const renamed: typeof register = (place, component) => register({ ...place, id: 'renamed' }, component)
          plain.apply(withServices(own, { slots: { register: renamed, inject } }))
        },
      }
    },
  })
  await createModuleLoader(entries).start(ctx)

  // A single entry also shows that the loader didn't start `plain` itself: being required leaves
  // that to `brand`.
  expect(slots.store.read().entries.map(({ place }) => place.id)).toEqual(['renamed'])
  expect(report).toHaveBeenCalledOnce()
  await ctx.dispose()
  // The entry belongs to a context below the root, and goes when the root is disposed.
  expect(slots.store.read().entries).toEqual([])
  report.mockRestore()
})

test('of several for one place the lowest priority shows, and of equals the latest', () => {
  // `at` tells the two entries of -100 apart: index 3 wins as the later one.
  const places = [undefined, 5, -100, -100].map((priority, at) => ({ at, place: { priority } }))
  expect(foremost(places)?.at).toBe(3)
  // Between no priority and 5, the entry without one wins.
  expect(foremost(places.slice(0, 2))?.at).toBe(0)
})
