/*
 * Checks isImportable at the edges of its rules: a size at the limit and one byte over, an empty
 * file, a wrong or missing extension, and one named like an inherited property.
 */
import { expect, test } from 'vitest'
import { type ImportMode, isImportable } from './import-rules.ts'

const MiB = 1_048_576

test.each([
  ['text', '价目.md', 5 * MiB, true],
  ['text', '价目.md', 5 * MiB + 1, false],
  ['text', '空.txt', 0, false],
  ['text', '价目.csv', 10, false],
  ['text', 'REPORT.PDF', 20 * MiB, true],
  ['text', 'README', 10, false],
  ['text', '坏.constructor', 10, false],
  ['table', '价目.v2.xlsx', 20 * MiB, true],
  ['table', '价目.docx', 10, false],
] as [ImportMode, string, number, boolean][])('as a %s, %s of %i bytes: %s', (mode, name, size, fits) => {
  expect(isImportable({ name, size }, mode)).toBe(fits)
})
