/*
 * Checks the cache behind `companionOperation` when two reads overlap: a short "unchanged" answer
 * must resolve to the state whose mark that request sent, even if another account's state has
 * replaced the cached one since.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { emptyCompanionState } from '#common/companion/state.ts'
import { companionOperation } from './calendar-request.ts'

test('an answer without the state means the one that was asked about, whatever was read meanwhile', async () => {
  const stateOf = (mark: string) => ({ ...emptyCompanionState(), mark })
  let answer = (_: unknown) => {}
  const mentorAgent = vi.fn<(input: unknown) => unknown>()
  vi.stubGlobal('window', { dovrelDesktop: { mentorAgent } })
  onTestFinished(() => void vi.unstubAllGlobals())

  mentorAgent.mockResolvedValueOnce(stateOf('first account'))
  const first = await companionOperation('read')
  mentorAgent.mockReturnValueOnce(
    new Promise(resolve => {
      // Keeps the second read pending until the third has finished.
      answer = resolve
    }),
  )
  const again = companionOperation('read')
  expect(mentorAgent).toHaveBeenLastCalledWith(expect.objectContaining({ input: { known: 'first account' } }))
  mentorAgent.mockResolvedValueOnce(stateOf('second account'))
  expect(await companionOperation('read')).toEqual(stateOf('second account'))
  answer({ schema: 1, unchanged: 'first account' })
  // `toBe` demands the very object of the first read, not an equal copy.
  expect(await again).toBe(first)
})
