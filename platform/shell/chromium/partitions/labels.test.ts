/*
 * Runs createLabels on real temporary folders to show that a partition keeps its label when the
 * secret or a record of the label is lost. setUp does a first run and fakes the databases that
 * pages would leave; the tests then damage files, start again and compare. Files are written in
 * the background, so their contents are polled, while labels are compared at once.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createLabels } from './labels.ts'

const main = 'chromium'
const helper = 'chromium-partitions/a'
const copies = ['shell-origin', 'shell-origin.bak']

/** A user-data folder after a first run whose pages have stored data. */
async function setUp() {
  const folder = mkdtempSync(join(tmpdir(), 'labels-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const at = (name: string) => join(folder, name)
  const read = (name: string) => readFileSync(at(name), 'utf8')
  function start() {
    const labelOf = createLabels(folder)
    return [labelOf('', main), labelOf('persist:helper', helper)]
  }
  // The label is read from the folder's name and the latest one is found by modification time, so
  // day, in seconds, sets the order.
  function store(profile: string, label = '', day = 1) {
    const database = at(`${profile}/Default/IndexedDB/http_ui.${label}.app-x.localhost_0.indexeddb.leveldb`)
    mkdirSync(database, { recursive: true })
    utimesSync(database, day, day)
  }
  const labels = start()
  await vi.waitFor(() => expect(read('shell-origin.bak')).toBe(read('shell-origin')))
  store(main, labels[0])
  store(helper, labels[1])
  const secret = read('shell-origin')
  return { at, read, start, store, labels, secret }
}

// Eight times a5 makes 16 hex digits where the secret has 32, and the NULs have the right length
// but are no digits.
test.each(['', 'a5'.repeat(8), '\0'.repeat(32)])(
  'one damaged copy of the secret is mended by the other: %j',
  async text => {
    for (const name of copies) {
      const { at, read, start, labels, secret } = await setUp()
      writeFileSync(at(name), text)
      expect(start()).toEqual(labels)
      await vi.waitFor(() => expect(copies.map(read)).toEqual([secret, secret]))
    }
  },
)

test('with both copies gone every partition keeps the address of its data, for good', async () => {
  const { at, read, start, store, labels, secret } = await setUp()
  // An older label, at time 0 against 1, must lose to the one in use.
  store(main, 'b'.repeat(24), 0)
  for (const name of copies) rmSync(at(name))
  expect(start()).toEqual(labels)
  await vi.waitFor(() => expect([main, helper].map(name => read(`${name}/shell-label`))).toEqual(labels))
  await vi.waitFor(() => expect(read('shell-origin')).not.toBe(secret))

  // A label survives the loss of either its databases or its file.
  rmSync(at(`${main}/Default`), { recursive: true })
  // Now the main profile has just its label file and the helper just its database.
  rmSync(at(`${helper}/shell-label`))
  expect(start()).toEqual(labels)
  await vi.waitFor(() => expect(read(`${helper}/shell-label`)).toBe(labels[1]))
})
