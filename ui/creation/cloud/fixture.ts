import type { AccountSnapshot } from '#common/account.ts'

/** A signed-in account that a test can replace while calls are under way. */
export function fakeAccount() {
  let snapshot: AccountSnapshot = { generation: 1, user: { id: 'a'.repeat(32), phone_masked: '' }, reason: 'login' }
  return {
    ownerId: 'a'.repeat(32),
    getSession: async () => snapshot,
    signIn(letter: string | null) {
      const user = letter === null ? null : { id: letter.repeat(32), phone_masked: '' }
      snapshot = { generation: snapshot.generation + 1, user, reason: 'login' }
    },
  }
}
