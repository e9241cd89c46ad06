/*
 * Plays session changes against a relay and compares the whole log, so the order of events counts
 * as well as their presence. The first snapshot ends the session, then a lookup and an order
 * arrive, and any further snapshots follow.
 */
import { expect, test } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import { createRelay } from './relay.ts'

const [ann, bob] = ['a'.repeat(32), 'b'.repeat(32)]
const now = (generation: number, reason: AccountSnapshot['reason'], id?: string): AccountSnapshot => ({
  generation,
  reason,
  user: id ? { id, phone_masked: '138****0001' } : null,
})

// After a sign-out the relay still refuses orders, which is why `refused` comes after `end`.
test.each<[string, AccountSnapshot[], string[]]>([
  ['waits while its user is away, unlike an order', [now(2, 'expired')], ['interrupted', 'refused']],
  [
    'is sent once the same user is back',
    [now(2, 'expired'), now(3, 'login', ann)],
    ['interrupted', 'refused', 'lookup 3'],
  ],
  ['is never sent for another user', [now(2, 'expired'), now(3, 'login', bob)], ['interrupted', 'refused', 'end']],
  ['ends with a sign-out', [now(2, 'logout')], ['end', 'refused']],
])('a lookup that the poster page sends after the end of the session %s', (_, [ended, ...later], expected) => {
  const log: string[] = []
  const relay = createRelay<string>({
    account: { ownerId: ann, generation: 1 },
    // Logging the generation shows that a held lookup goes out under the new session, 3, and not
    // under the original 1.
    send: (request, account) => log.push(`${request} ${account?.generation}`),
    // `push` returns the new length, so an order is logged and yields true, while a lookup yields
    // false unlogged.
    refuse: request => request === 'order' && log.push('refused') > 0,
    interrupted: () => log.push('interrupted'),
    end: () => log.push('end'),
  })
  if (ended) relay.follow(ended)
  relay.take('lookup')
  relay.take('order')
  for (const snapshot of later) relay.follow(snapshot)
  expect(log).toEqual(expected)
})
