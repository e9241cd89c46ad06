/*
 * Pins down how three checks of a release folder react to the same damage. Each case builds a
 * sound folder, takes its manifest, changes the folder, and compares the outcomes of the full, the
 * boot and the publishing check with the expected codes. The manifest has to be taken before the
 * change, or it would describe the damage as correct.
 */
import { mkdir, mkdtemp, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { fileRows, inventory, verifyBoot, verifyTree } from './tree.ts'

/** Moves the file out of the folder and leaves a link to it. */
async function toLink(file: string) {
  // A page lands outside the folder, as `index.html-elsewhere` next to `ui`, so that it doesn't
  // count as an extra file. The folder's own path contains no `/ui/` and just gets the suffix.
  const moved = `${file}-elsewhere`.replace('/ui/', '/')
  await rename(file, moved)
  await symlink(moved, file)
}

test.each<[string, (root: string) => Promise<unknown>, string, string, string]>([
  ['untouched', async () => {}, 'sound', 'sound', 'sound'],
  ['an empty folder', root => mkdir(join(root, 'b')), 'sound', 'sound', 'sound'],
  ['another file', root => writeFile(join(root, 'b.js'), ''), 'RESOURCE_SET_MISMATCH', 'sound', 'sound'],
  ['a file less', root => rm(join(root, 'a.js')), 'RESOURCE_SET_MISMATCH', 'sound', 'sound'],
  ['a script changed', root => writeFile(join(root, 'a.js'), 'b'), 'RESOURCE_CHECKSUM_MISMATCH', 'sound', 'sound'],
  [
    'a linked page',
    root => toLink(join(root, 'index.html')),
    'SYMLINK_RESOURCE',
    'SYMLINK_RESOURCE',
    'SYMLINK_RESOURCE',
  ],
  ['a linked folder', toLink, 'UNSAFE_DIRECTORY', 'SYMLINK_RESOURCE', 'UNSAFE_DIRECTORY'],
  [
    'a file of no page',
    root => writeFile(join(root, 'a.js.map'), ''),
    'RESOURCE_SET_MISMATCH',
    'sound',
    'UNSAFE_RESOURCE',
  ],
])('%s', async (_, change, full, boot, published) => {
  const home = await mkdtemp(join(tmpdir(), 'tree-'))
  onTestFinished(() => rm(home, { recursive: true, force: true }))
  const root = join(home, 'ui')
  await mkdir(root)
  for (const name of ['index.html', 'a.js']) await writeFile(join(root, name), name)
  const files = fileRows(await inventory(root))
  await change(root)
  const outcomes = [verifyTree(root, files), verifyBoot(root, files), inventory(root)]
  // Handlers are attached to all three promises at once, so that one failure becomes a code and
  // doesn't hide the other outcomes.
  const codes = outcomes.map(outcome =>
    outcome.then(
      () => 'sound',
      (error: Error) => error.message,
    ),
  )
  expect(await Promise.all(codes)).toEqual([full, boot, published])
})
