/*
 * Checks which attachments `checkContent` accepts within a workspace, and how `titleOf` names a
 * conversation.
 */
import { dirname, parse, relative } from 'node:path'
import { expect, test } from 'vitest'
import { checkContent, titleOf } from './session-control.ts'

/**
 * The running Node binary is a file that surely exists, and its disk's root serves as the widest
 * possible workspace.
 */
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

test.each([
  ['写三句朋友圈\n\n要短', '写三句朋友圈 要短'],
  ['/merchant-sales-copy 写三句朋友圈', '写三句朋友圈'],
  ['/merchant-sales-copy', ''],
  ['/merchant-sales-copy', '价目.xlsx', '价目.xlsx'],
])('a conversation that begins with %j is called %j', (text, title, name = '') => {
  // With a file, a skill that has no further words takes the file's name as title.
  const files = name ? [{ type: 'file' as const, path: name, name }] : []
  expect(titleOf([...files, { type: 'text', text }])).toBe(title)
})
