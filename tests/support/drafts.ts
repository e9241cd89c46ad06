import { expect } from 'vitest'
import { journalPrefix } from '#ui/creation/workspace/projects/crash-safe-storage.ts'
import type { RunningProgram } from './program.ts'

/** The number of writes that a kill would lose, since they aren't in the page's journal yet. */
async function unjournalled(prefix: string): Promise<number> {
  const answerOf = <Answer>(request: IDBRequest<Answer>) =>
    new Promise<Answer>(resolve => request.addEventListener('success', () => resolve(request.result)))
  const written = Number(localStorage.getItem(prefix.slice(0, -1)))
  const database = await answerOf(indexedDB.open(`mirror:${prefix}`))
  const entries = await answerOf(database.transaction('entries').objectStore('entries').getAll())
  database.close()
  return written - Math.max(...entries.map(entry => JSON.parse(entry).at))
}

/** Waits until the current drafts would survive a kill. */
export const untilDraftsKept = ({ page }: RunningProgram) =>
  expect.poll(() => page.evaluate(unjournalled, journalPrefix)).toBeLessThanOrEqual(0)
