/*
 * Installs the opener on a stubbed page address with fake services, then moves the two lists
 * between loading and ready by hand. What the opener does is read from a log of calls.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Context } from '#common/agent/context.ts'
import { createStore } from '../../kit/store.ts'
import type { PageEvents, PageServices } from '../chat/contract.ts'
import { install } from './mobile-entry-client.tsx'

afterEach(() => void vi.unstubAllGlobals())

function pageAt(search: string) {
  vi.stubGlobal('location', { search })
  const lists = { workspaces: createStore({ phase: 'loading' }), sessions: createStore({ phase: 'loading' }) }
  const done: string[] = []
  const ctx = Context.root<PageServices, PageEvents>()
  const services = {
    workspaces: { list: { ...lists.workspaces, getSnapshot: lists.workspaces.read } },
    sessions: { list: { ...lists.sessions, getSnapshot: lists.sessions.read } },
    layout: { beginNavigation: () => done.push('begin') },
    uiWorkspace: { openSession: (id: string) => done.push(id) },
  }
  // Installed before any service is provided, so the opener has to wait for the four that it
  // injects.
  install(ctx)
  for (const [name, service] of Object.entries(services)) ctx.provide(name as 'layout', () => service as never)
  return { ctx, done, ...lists }
}

test('the named conversation opens once, as soon as both lists are there', async () => {
  const { done, workspaces, sessions } = pageAt('?morvia_session=talk_1')
  workspaces.set({ phase: 'ready' })
  await Promise.resolve()
  expect(done).toEqual([])
  sessions.set({ phase: 'ready' })
  // Both lists are ready here, but the opening is still queued in a microtask.
  expect(done).toEqual([])
  await Promise.resolve()
  // A list that reloads later mustn't open the conversation again.
  sessions.set({ phase: 'loading' })
  sessions.set({ phase: 'ready' })
  await Promise.resolve()
  expect(done).toEqual(['begin', 'talk_1'])
})

test.each(['', '?morvia_session=a&morvia_session=b', '?morvia_session=a.b', '?morvia_session='])(
  'the address %j opens nothing',
  async search => {
    // No name, two names, a dot and an empty value each make the installation return before it
    // waits for anything.
    const { done, workspaces, sessions } = pageAt(search)
    workspaces.set({ phase: 'ready' })
    sessions.set({ phase: 'ready' })
    await Promise.resolve()
    expect(done).toEqual([])
  },
)
