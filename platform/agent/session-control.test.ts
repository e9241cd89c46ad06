import { dirname, parse, relative } from 'node:path'
import { expect, test } from 'vitest'
import { checkContent } from './session-control.ts'

const file = process.execPath
const { root } = parse(file)

test.each([
  ['a file of a whole disk', true, root, relative(root, file)],
  ['the folder itself', false, dirname(file), '.'],
  ['what lies above the folder', false, dirname(file), '..'],
  ['a file that is gone', false, dirname(file), 'gone'],
])('%s can be attached: %s', async (_, expected, workspace, path) => {
  const attached = checkContent([{ type: 'file', path, name: 'x' }], workspace).then(
    () => true,
    () => false,
  )
  expect(await attached).toBe(expected)
})
