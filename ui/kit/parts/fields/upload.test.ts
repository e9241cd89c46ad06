/*
 * Checks how `sortUploads` parts files and words its refusals, comparing names instead of `File`
 * objects.
 */
import { expect, test } from 'vitest'
import { sortUploads, type UploadRules } from './upload.tsx'

const file = (name: string, type = '') => new File(['…'], name, { type })
const names = (rules: UploadRules, ...files: File[]) => {
  const sorted = sortUploads(files, rules)
  return { files: sorted.files.map(({ name }) => name), troubles: sorted.troubles }
}

test('hands on what passes the check and says once why the others don’t', () => {
  // Two of the three files fail with the same sentence, which must come back once.
  const check = ({ name }: File) => (name.startsWith('大') ? '图片不能超过 5MB' : undefined)
  const picked = [file('大门.png'), file('门头.png'), file('大厅.png')]
  expect(names({ multiple: true, check }, ...picked)).toEqual({ files: ['门头.png'], troubles: ['图片不能超过 5MB'] })
})

test('a drop is held to the accepted kinds', () => {
  const picked = [file('a.PNG', 'image/png'), file('b.mov', 'video/quicktime'), file('c.pdf', 'application/pdf')]
  expect(names({ multiple: true, accept: '.png, video/*' }, ...picked)).toEqual({
    files: ['a.PNG', 'b.mov'],
    troubles: ['不支持此文件格式'],
  })
})

test('several files dropped on a place for one change nothing', () => {
  // Without `multiple`, two files are refused together, before either is looked at.
  expect(names({}, file('a.png'), file('b.png'))).toEqual({ files: [], troubles: ['一次只能选择一个文件'] })
})
