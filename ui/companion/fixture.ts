/*
 * Keeps a companion state in memory and answers the needs of the companion page from it. An
 * operation logs its action name, and any action but "read" merges a partial change and raises the
 * revision. Tests steer it through the returned account, records and set.
 */
import { type CompanionState, type DiagnosisSnapshot, emptyCompanionState } from '#common/companion/state.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import type { CompanionOperation } from './calendar-request.ts'
import type { CompanionNeeds } from './page/companion-page.ts'

let accounts = 0

/** A fake of the calendar's store for unit tests, with a signed-in account that the test can switch. */
export function companionFixture(stored: Partial<CompanionState> = {}) {
  // Each fixture has its own account, since some modules keep state by account.
  const id = `${++accounts}`.padStart(32, 'a')
  const account = { generation: 1, user: { id, phone_masked: '' }, reason: 'login' as const }
  const calls: string[] = []
  const records = memoryStorage()
  let state: CompanionState = { ...emptyCompanionState(), ...stored }

  const change = (action: string, input: object): Partial<CompanionState> => {
    const { id, request, topics } = input as { id: string; request: CompanionState['pending']; topics: never[] }
    // Saving under a known id replaces that diagnosis and moves it to the end of the list.
    if (action === 'save_diagnosis')
      return { diagnoses: [...state.diagnoses.filter(each => each.id !== id), input as DiagnosisSnapshot] }
    if (action === 'pending') return { pending: request }
    // The batch is added and the pending request cleared in one change, so no state shows both.
    if (action === 'save_batch')
      return { batches: [...state.batches, { id, topics, createdAt: 0, adopted: [] }], pending: null }
    return action === 'adopt' ? { topics: [...state.topics, ...topics] } : {}
  }
  const operation: CompanionOperation = async (action, ...[input]) => {
    calls.push(action)
    if (action !== 'read') state = { ...state, ...change(action, input ?? {}), revision: state.revision + 1 }
    return state
  }

  const values = { name: '小满面包房', audience: '附近的上班族' }
  // The scope keeps the first owner; a test that switches the account changes what session()
  // returns, not this.
  const needs: CompanionNeeds = {
    scope: { ownerId: account.user.id, generation: 1 },
    // A copy, so that a session already handed out keeps its generation when the test assigns a
    // new one.
    session: async () => ({ ...account }),
    operation,
    readContext: async () => ({
      categories: [{ id: 'ip', title: 'IP 信息', preset: true, values }],
      updated_at: 0,
      writable: true,
    }),
    // Ids follow the number of logged operations: after two calls it gives "id-2", and again
    // "id-2" until another operation runs.
    newId: () => `id-${calls.length}`,
    mentor: { generator: () => null, checkPrompt: () => {}, forget: () => {} },
    handOff: {
      start: async () => true,
      openOutput: async () => true,
      syncOutputs: async companion => companion,
      chat: async () => {},
    },
    diagnosis: {
      cloud: async () => Promise.reject(new Error('no cloud')),
      records: () => records,
      analyse: async () => ({ status: 'unknown' }),
    },
    isWorkspaceIdle: () => true,
    flush: async () => {},
  }
  return {
    needs,
    calls,
    records,
    account,
    read: () => state,
    // Changes the current state object in place and leaves the revision alone, unlike an
    // operation, which puts a new object in its place.
    set: (next: Partial<CompanionState>) => Object.assign(state, next),
  }
}
