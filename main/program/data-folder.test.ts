/*
 * Runs the choice of a launch's data folder against real folders and links, inside a temporary
 * root made anew for each test.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { specialDataFolder } from './data-folder.ts'

let root = ''
beforeEach(() => {
  // Resolved, because the results are resolved paths: where the temp folder is itself a link, the
  // comparisons would fail.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'data-folder-')))
})
afterEach(() => rmSync(root, { recursive: true }))

const ask = (argv: string[], env = {}, userId = process.getuid?.()) =>
  specialDataFolder({ argv, env, testPackage: true, userId })

test('an update launch names its folder by an absolute path, links resolved', () => {
  symlinkSync(root, join(root, 'link'))
  const flags = (folder: string) => ['--morvia-update-session', '--morvia-update-data-root', folder]
  expect(ask(flags(join(root, 'link')))).toBe(root)
  // The slice drops the folder, so nothing follows the data flag and the value falls back to an
  // empty, non-absolute path.
  for (const wrong of [flags('relative'), flags('').slice(0, 2)]) expect(() => ask(wrong)).toThrow('更新数据目录无效')
  // Without the session flag, the data flag is ignored.
  expect(ask(flags(root).slice(1))).toBeNull()
})

test('an acceptance folder must have its name and belong to this user', () => {
  const folder = join(root, 'morvia-update-qa-1')
  mkdirSync(folder)
  const env = { MORVIA_UPDATE_QA_ROOT: folder }
  expect(ask([], env)).toBe(join(folder, 'data'))
  expect(() => ask([], env, 12345)).toThrow('更新验收目录无效')
  // This user owns the root, so only its name, which starts with `data-folder-`, gets it refused.
  expect(() => ask([], { MORVIA_UPDATE_QA_ROOT: root })).toThrow('更新验收目录无效')
})
