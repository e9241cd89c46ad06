/*
 * Checks that a table keeps its rows and their order through batches, changes and removals, both
 * in memory and when another store reads the same folder afresh.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createStore } from './store.ts'

test('rows that came together are changed and removed like any others, and keep their places', () => {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-store-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const rows = () => createStore(folder).table<{ id: string; text?: string }>('rows')

  const first = rows()
  first.put({ id: 'a' })
  first.together(() => {
    for (const id of ['b', 'c', 'd', 'e']) first.put({ id })
    first.put({ id: 'd', text: 'twice' })
    first.remove('e')
  })
  first.put({ id: 'f' })
  first.put({ id: 'b', text: 'later' })
  first.put({ id: 'c', text: 'later' })
  // The batch file still holds c, so this removal has to leave a tombstone, or the second store
  // would bring c back.
  first.remove('c')
  const left = [{ id: 'a' }, { id: 'b', text: 'later' }, { id: 'd', text: 'twice' }, { id: 'f' }]
  expect(first.all()).toEqual(left)

  const second = rows()
  expect(second.all()).toEqual(left)
  second.remove('d')
  expect(rows().all()).toEqual(left.filter(({ id }) => id !== 'd'))
})
