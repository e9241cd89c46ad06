/*
 * Runs setZoom on a temporary profile folder, first with ordinary preferences and then with a file
 * that can't be read.
 */
import { mkdir, mkdtemp, readFile, readlink, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { setZoom } from './zoom.ts'

test('the zoom changes nothing else of the profile, and nothing at all while its preferences can’t be read', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'zoom-'))
  onTestFinished(() => rm(profile, { recursive: true, force: true }))
  const file = join(profile, 'Default/Preferences')
  // On an empty profile this also creates the Default folder, which the next write needs.
  await setZoom(profile, 1)
  await writeFile(file, '{"partition":{"per_host_zoom_levels":{"x":{}}},"profile":{"name":"a"}}')
  await setZoom(profile, 1.2)
  // One step of a fifth: log(1.2) / log(1.2) is level 1. The neighbouring keys stay as they were.
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual({
    partition: { per_host_zoom_levels: { x: {} }, default_zoom_level: { x: 1 } },
    profile: { name: 'a' },
  })

  await mkdir(join(profile, 'other/Default'), { recursive: true })
  const unreadable = join(profile, 'other/Default/Preferences')
  // A link to itself: no program can read it, not even root's.
  await symlink('Preferences', unreadable)
  await expect(setZoom(join(profile, 'other'), 1.2)).rejects.toThrow('ELOOP')
  // The link still stands, so the failed read ended the call before any write.
  expect(await readlink(unreadable)).toBe('Preferences')
})
