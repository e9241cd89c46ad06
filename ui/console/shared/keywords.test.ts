/*
 * Checks which first-column values the CSV parser returns and which texts it refuses.
 */
import { expect, test } from 'vitest'
import { parseKeywordCsv } from './keywords.tsx'

test.each([
  ['a,b\nc', ['a', 'c']],
  ['a\r\n\r\nb\n', ['a', '', 'b']],
  ['"a,""b""\nc" ,x', ['a,"b"\nc ']],
  ['\uFEFF蛋糕', ['蛋糕']],
  ['""', ['']],
  ['', []],
])('%j', (text, expected) => expect(parseKeywordCsv(text)).toEqual(expected))

// With maxRows at 2, a third row is refused whether a line break or the end of the text closes it.
test.each([
  ['a"b"', 'CSV引号格式无效'],
  ['"a"b', 'CSV引号后有无效字符'],
  ['"a', 'CSV引号未闭合'],
  ['a\nb\nc', '关键词文件内容过大'],
  ['a\nb\nc\n', '关键词文件内容过大'],
  ['x'.repeat(1_048_577), '关键词文件最多1MB'],
])('%.20j is refused: %s', (text, sentence) => expect(() => parseKeywordCsv(text, 2)).toThrow(sentence))
