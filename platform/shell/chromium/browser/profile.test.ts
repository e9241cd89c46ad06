/*
 * Runs the profile preparation on real files in a temporary folder. `openProfile` lays out an
 * earlier browser's data but no `Preferences`; a test adds that file itself or leaves it out to
 * get a first start. Then `prepareProfile` runs, and the folder and the preferences are read back
 * from disk.
 */
import { mkdir, mkdtemp, readdir, readFile, readlink, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { markOf } from '#platform/node/index.ts'
import { isPrepared, prepareProfile } from './profile.ts'

/** A profile with what an earlier browser has stored there. */
async function openProfile() {
  const profile = await mkdtemp(join(tmpdir(), 'profile-'))
  onTestFinished(() => rm(profile, { recursive: true, force: true }))
  const folder = join(profile, 'Default')
  for (const name of ['IndexedDB', 'Sessions']) await mkdir(join(folder, name), { recursive: true })
  const databases = ['Web Data', 'Account Web Data', 'Login Data', 'Login Data For Account']
  const names = databases.flatMap(name => [name, `${name}-journal`])
  // `Network Data` must survive: it ends like the databases, but the deletion pattern is anchored
  // at the start of the name.
  for (const name of [...names, 'Cookies', 'Network Data']) await writeFile(join(folder, name), '13800000001')
  const file = join(folder, 'Preferences')
  return {
    profile,
    file,
    left: () => readdir(folder),
    preferences: async () => JSON.parse(await readFile(file, 'utf8')),
  }
}

test('what an earlier browser has remembered goes, its other data and settings stay', async () => {
  const { profile, file, left, preferences } = await openProfile()
  const known = { autofill: { seed: 'a', profile_enabled: true }, partition: { per_host_zoom_levels: { x: {} } } }
  await writeFile(file, JSON.stringify(known))
  await prepareProfile(profile)
  // Of 13 entries 9 go: four databases, their four journals and `Sessions`.
  expect(await left()).toEqual(['Cookies', 'IndexedDB', 'Network Data', 'Preferences'])
  expect(await preferences()).toMatchObject({
    autofill: { seed: 'a', profile_enabled: false },
    credentials_enable_service: false,
    partition: { per_host_zoom_levels: { x: {} } },
  })

  // Later starts write nothing.
  const mark = await markOf(file)
  // Merging the wanted settings again yields the same JSON, key order included, so the write is
  // skipped.
  await prepareProfile(profile)
  expect(await markOf(file)).toBe(mark)

  // An earlier browser that ends late brings its own preferences back.
  expect(await isPrepared(profile)).toBe(true)
  // `profile_enabled` is true again here, so a merge would change the file and the profile no
  // longer counts as prepared.
  await writeFile(file, JSON.stringify(known))
  expect(await isPrepared(profile)).toBe(false)
})

test('a new profile and one with damaged preferences remember nothing, either', async () => {
  const { profile, file, preferences } = await openProfile()
  const forgets = { autofill: { profile_enabled: false }, credentials_enable_service: false }
  await prepareProfile(profile)
  expect(await preferences()).toMatchObject(forgets)
  // JSON that breaks off is parsed as null: the merge starts from nothing, and the old text is
  // kept beside the file.
  await writeFile(file, '{"profile":{"na')
  await prepareProfile(profile)
  expect(await preferences()).toMatchObject(forgets)
  expect(await readFile(`${file}.damaged`, 'utf8')).toBe('{"profile":{"na')
})

test('preferences that can’t be read stay as they are, and don’t keep the browser from starting', async () => {
  const { profile, file, left } = await openProfile()
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  onTestFinished(() => warn.mockRestore())
  // A link to itself: no program can read it, not even root's.
  await symlink('Preferences', file)
  // Deleting and setting preferences catch their errors separately, so `Web Data` goes although
  // reading the link fails.
  await prepareProfile(profile)
  expect(await readlink(file)).toBe('Preferences')
  expect(await left()).not.toContain('Web Data')
  expect(warn).toHaveBeenCalledWith(expect.any(String), expect.objectContaining({ code: 'ELOOP' }))
})
