/*
 * Tests which entries eviction spares and who may open an account's folder, using real files from
 * the cache fixture.
 */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { accountFolders } from './account-folder.ts'
import { cacheFixture, ownerId } from './fixture.ts'

test('what is new, being fetched or held by the system outlives what is merely old', async () => {
  const { dependencies, folder, put, files } = await cacheFixture()
  // Deleting a folder as a file fails, like deleting a file that is being played on Windows.
  await mkdir(join(folder, 'playing'), { recursive: true })
  for (const name of ['fetching', 'old', 'new']) await put(name, 10, 1)
  // The index serves as the time of use, so playing is the oldest and new the latest.
  const entries = ['playing', 'fetching', 'old', 'new'].map((key, usedAt) => ({
    key,
    files: [join(folder, key)],
    size: 10,
    usedAt,
  }))
  const account = accountFolders(dependencies)({ ownerId })
  // Never settles, so this entry counts as being fetched throughout the eviction.
  void account.once('fetching', () => new Promise(() => {}))
  // The total starts at 40. Deleting playing fails, fetching is skipped, old brings it to 30 and
  // new is spared, so eviction ends above the limit of 15 without an error.
  await account.evict(entries, { added: 'new', most: 15 })
  expect(await files()).toEqual(['fetching', 'new', 'playing'])
})

test.each([{}, { ownerId: 'b'.repeat(32) }, { ownerId, generation: 2 }])(
  'nobody else opens a folder: %o',
  async who => {
    const { dependencies } = await cacheFixture()
    expect(() => accountFolders(dependencies)(who)).toThrow('登录账号已变化')
  },
)
