/*
 * Runs the library against a mocked cloud, without any component. `begin` gives each test its own
 * opened library, and the tests then fail or delay single cloud calls to check what the state
 * keeps, what is sent again and which answers are dropped.
 */
import { expect, test, vi } from 'vitest'
import type { BrandAsset } from '#common/creation/media.ts'
import { createBrandLibrary, type LibraryNeeds } from './library.ts'

/**
 * The default text makes the file non-empty; an empty `text` gives one that the file check
 * refuses.
 */
const picture = (name: string, text = 'x') => new File([text], name)
const item = (name: string): BrandAsset => ({
  id: name,
  asset_id: name,
  name,
  category: 'logo',
  revision: 1,
  asset: { id: name, kind: 'brand_image' },
})

/**
 * Opening the library here also starts a first read, before a test can change what `brandAssets`
 * answers.
 */
function begin() {
  const cloud = {
    brandAssets: vi.fn(async () => ({ items: [item('old')] })),
    uploadBrandAsset: vi.fn<LibraryNeeds['cloud']['uploadBrandAsset']>(async name => item(name)),
    updateBrandAsset: vi.fn(async (id: string) => item(id)),
    deleteBrandAsset: vi.fn(async () => {}),
  }
  const done = vi.fn()
  const library = createBrandLibrary({ cloud, done })
  // Lists the names of all attempted uploads in order, failed ones included.
  const uploaded = () => cloud.uploadBrandAsset.mock.calls.map(([name]) => name)
  return { cloud, done, library, uploaded, close: library.open(), now: library.store.read }
}

test('a batch with a failure stays open, and saving again sends only what is missing', async () => {
  const { cloud, done, library, uploaded, now } = begin()
  library.chooseFiles(
    ['a.png', 'b.v2.jpg', 'c.webp'].map(name => picture(name)),
    'product',
  )
  // A blank name stops the third file before the cloud is called, so the rejection below can only
  // hit 'a'.
  library.describePending(2, { name: ' ' })
  cloud.uploadBrandAsset.mockRejectedValueOnce(new Error('空间不足'))
  await library.savePending()
  expect(now().pending.map(each => each.error ?? each.done)).toEqual(['空间不足', true, '请输入资产名称'])
  expect([now().dialog, done.mock.calls]).toEqual(['upload', []])

  library.describePending(2, { name: ' 门头 ' })
  await library.savePending()
  // The first round sends 'a' and 'b.v2'. The second skips 'b.v2', which is done, and sends 'a'
  // again and the third name without its spaces.
  expect(uploaded()).toEqual(['a', 'b.v2', 'a', '门头'])
  expect(now()).toMatchObject({ dialog: undefined, pending: [], busy: false })
  expect(done.mock.calls).toEqual([['图片已保存']])
})

test('the rest of a batch never goes to the account that comes next', async () => {
  const { done, library, uploaded, close } = begin()
  library.chooseFiles([picture('a.png'), picture('b.png')], 'logo')
  const saving = library.savePending()
  // `savePending` has already sent 'a' when it returns its promise. Closing now makes it stop
  // before 'b'.
  close()
  await saving
  expect([uploaded(), done.mock.calls]).toEqual([['a'], []])
})

test('an older list does not replace a newer one', async () => {
  const { cloud, library, now } = begin()
  let answer = (_: { items: BrandAsset[] }) => {}
  // Holds back the answer to the next read only; the read after it gets the usual single item and
  // finishes first.
  cloud.brandAssets.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
  const older = library.load()
  await library.load()
  answer({ items: [] })
  await older
  expect(now().items).toHaveLength(1)
})

test('an unfit file and a failed save leave the replacement and the new name as they were', async () => {
  const { cloud, library, now } = begin()
  const replacement = picture('new.png')
  library.show(item('old'))
  library.describe({ name: '新标志' })
  library.replace(replacement)
  // Refused for being empty, so the good replacement chosen before must remain.
  library.replace(picture('empty.png', ''))
  expect(now().error).toBe('图片文件为空，请重新选择')
  cloud.uploadBrandAsset.mockRejectedValueOnce(new Error(''))
  await library.save()
  expect(now()).toMatchObject({ error: '保存失败', opened: { name: '新标志', replacement } })

  await library.save()
  // The last argument is the id of the picture being replaced.
  expect(cloud.uploadBrandAsset).toHaveBeenLastCalledWith('新标志', 'logo', replacement, 'old')
  expect(now().opened?.replacement).toBeUndefined()
})
