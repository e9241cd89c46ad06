/*
 * Drives the session controller with a scripted bridge and fake timers, so that answers, events
 * and the retry pause fall at exact moments. `setUp` starts a session at once; a test then sends
 * snapshots through `tell`, as the main process would, and reads the store through `now`. The
 * generation numbers decide the outcomes, because a snapshot is adopted only if its generation is
 * not below the held one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import { createSession, mergeSessionSnapshot } from './session-controller.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Without an id this is a signed-out snapshot.
 */
const snapshot = (generation: number, id?: string): AccountSnapshot => ({
  generation,
  user: id ? { id, phone_masked: '138****6027' } : null,
  reason: 'login',
})

function setUp(getSession: () => Promise<AccountSnapshot>) {
  let tell = (_: AccountSnapshot) => {}
  const clearCache = vi.fn()
  const bridge = {
    getSession: vi.fn(getSession),
    onSessionChanged: (listener: typeof tell) => {
      tell = listener
      return () => {}
    },
    // 9 is above the generations that the tests tell, so the answer to a logout is not dropped as
    // outdated.
    logout: async () => snapshot(9),
    testLoginAvailable: async () => false,
  }
  const session = createSession({ bridge: () => bridge, clearCache })
  // Subscribes and sends the first `getSession` synchronously: one call has been made before
  // `setUp` returns.
  const stop = session.start()
  return { session, bridge, clearCache, stop, tell: (next: AccountSnapshot) => tell(next), now: session.store.read }
}
const unreachable = async () => {
  throw new Error('no answer')
}

test('only snapshots that are whole and not older than the held one are taken', () => {
  const held = snapshot(3, 'ann')
  const taken = [snapshot(3, 'ann'), snapshot(4)]
  // In order: an older generation, no record, no generation, a generation that is text, and a user
  // with an empty id and no masked phone.
  const dropped = [snapshot(2, 'ann'), null, {}, { ...held, generation: '4' }, { ...held, user: { id: '' } }]
  expect(taken.map(next => mergeSessionSnapshot(held, next))).toEqual(taken)
  expect(dropped.map(next => mergeSessionSnapshot(held, next))).toEqual(dropped.map(() => null))
})

test('a restore that fails once is tried again after a second, and only then given up', async () => {
  const { session, bridge, now } = setUp(unreachable)
  await vi.advanceTimersByTimeAsync(999)
  expect([bridge.getSession.mock.calls.length, now().restore]).toEqual([1, 'running'])
  await vi.advanceTimersByTimeAsync(1)
  expect([bridge.getSession.mock.calls.length, now().restore]).toEqual([2, 'failed'])

  // A restore started by hand has two attempts of its own: the first is refused here, the second
  // answers after the pause.
  bridge.getSession.mockRejectedValueOnce(new Error('no answer')).mockResolvedValueOnce(snapshot(1, 'ann'))
  void session.restoreSession()
  await vi.advanceTimersByTimeAsync(1000)
  expect(now()).toMatchObject({ restore: 'done', user: { id: 'ann' } })
})

test('a change during the restore ends it quietly', async () => {
  const { bridge, now, tell } = setUp(unreachable)
  await vi.advanceTimersByTimeAsync(500)
  // The first attempt has failed and its pause is running. Generation 1 replaces 0, so the loop
  // finds itself overtaken after the pause and makes no second call.
  tell(snapshot(1))
  await vi.advanceTimersByTimeAsync(5000)
  expect(bridge.getSession).toHaveBeenCalledTimes(1)
  expect(now()).toMatchObject({ restore: 'done', user: null, generation: 1 })
})

test('what was fetched for one account is dropped before the next one is shown', async () => {
  const { session, clearCache, now, tell } = setUp(async () => snapshot(1, 'ann'))
  await vi.advanceTimersByTimeAsync(0)
  const { user } = now()
  tell(snapshot(1, 'ann'))
  expect([clearCache.mock.calls.length, now().user === user]).toEqual([1, true])

  // Runs inside `clearCache`, which must come before the store changes: ann is still shown while
  // her data is dropped.
  clearCache.mockImplementationOnce(() => expect(now().user?.id).toBe('ann'))
  tell(snapshot(2, 'bob'))
  expect([clearCache.mock.calls.length, now().user?.id]).toEqual([2, 'bob'])
  await session.logout()
  expect([clearCache.mock.calls.length, now().user]).toEqual([3, null])
})

test('an answer to a page that is gone changes nothing', async () => {
  let answer = (_: AccountSnapshot) => {}
  const { session, stop, now } = setUp(() => new Promise(resolve => (answer = resolve)))
  // Taken under the current mount. `stop` changes the count, so this function and the pending
  // restore both drop generation 1, although it is newer than 0.
  const adopt = session.adoption()
  stop()
  answer(snapshot(1, 'ann'))
  adopt(snapshot(1, 'ann'))
  await vi.advanceTimersByTimeAsync(0)
  expect(now().user).toBeNull()
})
