import { expect, test } from 'vitest'
import { pastedFiles } from './pasted-files.ts'

test.each([
  ['a screenshot', 'image.png', '', true],
  ['a picture out of a document', 'image.png', ' \r\n', true],
  ['cells of a spreadsheet', 'image.png', '海盐卷\t9元\r\n可颂\t14元\r\n', false],
  ['a cell like a file', 'image.png', '价目.xlsx', false],
  ['a file', '柜台.png', '柜台.png', true],
  ['a file whose ending is hidden', '柜台.png', '柜台', true],
  ['a file on Linux', '柜台.png', 'file:///home/mei/%E6%9F%9C%E5%8F%B0.png', true],
  ['a file on Windows', '柜台.png', 'D:\\图片\\柜台.png', true],
  ['a file without an ending', '合同', '/home/mei/合同', true],
  ['… as an address', '合同', 'file:///home/mei/%E5%90%88%E5%90%8C', true],
  ['a file and words', '柜台.png', '柜台.png\n这是柜台', false],
  ['a picture of a work chat', 'image.png', '[图片]', true],
  ['a picture and words of a work chat', 'image.png', '[图片]\n这是柜台', false],
  ['cells that only look like its names', 'image.png', '[已付款]\r\n[图片]\t9元\r\n', false],
])('%s brings files: %s with %j', (_, name, text, expected) => {
  const file = new File(['x'], name)
  const files = pastedFiles({ files: [file] as unknown as FileList, getData: () => text })
  expect(files).toEqual(expected ? [file] : [])
})
