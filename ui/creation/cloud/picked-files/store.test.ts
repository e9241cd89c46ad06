/*
 * Runs the local media logic against in-memory fakes of the account, the database and the cloud.
 * Each test gets its own state from `setUp`, drives the media through pick, resolve, forget and
 * remove, and checks how often and under which keys uploads ran. Signing in as someone else
 * advances the session generation, which is how the tests make a running call stale.
 */
import { expect, test, vi } from 'vitest'
import { fakeAccount } from '../fixture.ts'
import type { DeferredMediaRecord } from './store.ts'
import { createDeferredMedia } from './store.ts'

function setUp() {
  const account = fakeAccount()
  const records = new Map<string, DeferredMediaRecord>()
  // The id is derived from the key, so a renewed key shows up as a different cloud id.
  const upload = vi.fn(async ({ uploadKey }: DeferredMediaRecord) => ({ id: `cloud of ${uploadKey}` }))
  const deleted = new Set<string>()
  // `previewBlob` finds a medium by its URL, so no two may be equal.
  let urls = 0
  const media = createDeferredMedia({
    session: account.getSession,
    store: {
      get: async id => records.get(id),
      put: async record => void records.set(record.asset.id, record),
      remove: async id => void records.delete(id),
      list: async () => [...records.values()],
    },
    describe: async () => ({ width: 2, height: 1 }),
    createURL: () => `blob:${++urls}`,
    revokeURL: () => {},
    upload,
    isDeleted: async id => deleted.has(id),
  })
  const pick = () => media.select('pip_image', '图', new File(['1'], '图.png'))
  return { account, records, deleted, upload, media, pick }
}

test('a medium is uploaded once, whoever needs it and how often', async () => {
  const { upload, media, pick } = setUp()
  const { id } = await pick()
  // `text` contains the id without being one, so it must come back unchanged.
  const body = { pip: [{ asset_id: id }, { asset_id: id }], text: `x${id}` }
  const [first, second] = await Promise.all([media.resolve(body), media.resolve(body)])
  const later = await media.resolve(body)
  expect(upload).toHaveBeenCalledTimes(1)
  expect(first.pip[0]?.asset_id).toMatch(/^cloud of /)
  expect([second, later]).toEqual([first, first])
  expect(first.text).toBe(body.text)
  expect(await media.localize(first)).toEqual(body)
})

test('what the cloud has deleted is uploaded again under a new key, and its old id still means the same file', async () => {
  const { deleted, upload, media, pick } = setUp()
  const ids = [(await pick()).id, (await pick()).id, (await pick()).id]
  const first = await media.resolve(ids.slice(0, 2))
  expect(await media.forgetDeleted(ids)).toBe(false)
  deleted.add(String(first[0]))
  // Both calls say true because they share one run; a second run would find no upload left and say
  // false.
  expect(await Promise.all([media.forgetDeleted(ids), media.forgetDeleted(ids)])).toEqual([true, true])
  const second = await media.resolve(ids)
  // Two uploads at first, then one for the deleted medium and one for the third, which was never
  // sent.
  expect(upload).toHaveBeenCalledTimes(4)
  expect([second[0] === first[0], second[1] === first[1]]).toEqual([false, true])
  // The first old id is still found through `deletedIds`.
  expect(await media.localize([...first, ...second])).toEqual([ids[0], ids[1], ...ids])
})

test('a clip that is picked again is the same one, other clips and pictures are new ones', async () => {
  const { account, media } = setUp()
  const idOf = async (kind: string, content: string) =>
    (await media.select(kind, '门店.mp4', new File([content], '门店.mp4'))).id
  const first = await idOf('live_video', '1')
  expect(await idOf('live_video', '1')).toBe(first)
  account.signIn('b')
  const others = [await idOf('live_video', '1')]
  account.signIn('a')
  // '2' is as long as '1', so only the hash tells them apart. With the other account's clip and
  // two separate `pip_video` records, that makes four besides the first.
  others.push(await idOf('live_video', '2'), await idOf('pip_video', '1'), await idOf('pip_video', '1'))
  expect(new Set([first, ...others]).size).toBe(5)
})

test('a failed upload is tried again under its key, unless the cloud has deleted what came under it', async () => {
  const { upload, media, pick } = setUp()
  const { id } = await pick()
  upload.mockRejectedValueOnce(new Error('中断'))
  await expect(media.resolve([id])).rejects.toThrow('中断')
  // The 410 is handled within one `resolve`: the key is renewed and stored, then the upload runs
  // again, hence three calls.
  upload.mockRejectedValueOnce(Object.assign(new Error('原上传记录已清理'), { status: 410 }))
  await media.resolve([id])
  const [first, second, third] = upload.mock.calls.map(([record]) => record.uploadKey)
  expect([second === first, third === first]).toEqual([true, false])
})

test('the media of another account can be neither seen nor used nor removed', async () => {
  const { account, upload, media, pick } = setUp()
  const { id, url } = await pick()
  account.signIn('b')
  const refused = [media.media(id), media.previewBlob(url), media.remove(id), media.resolve([id])]
  for (const attempt of refused) await expect(attempt).rejects.toThrow('本地素材不可用，请重新选择')
  expect(await media.list()).toEqual([])
  expect(upload).not.toHaveBeenCalled()
  account.signIn(null)
  await expect(media.list()).rejects.toThrow('请先登录')
  const nothing = { text: '没有素材' }
  // Works while signed out, because a value without local ids is returned before the session is
  // read.
  expect(await media.resolve(nothing)).toBe(nothing)
  account.signIn('a')
  // The owner matches, but three sign-ins have raised the generation from 1 to 4. The anchored
  // pattern rules out the longer message for a change during a call.
  const stale = media.select('pip_image', '图', new File(['1'], '图.png'), { ownerId: account.ownerId, generation: 1 })
  await expect(stale).rejects.toThrow(/^登录账号已变化$/)
})

test('a change of account during an upload sends nothing more, and the upload is not taken for done', async () => {
  const { account, records, upload, media, pick } = setUp()
  const ids = [(await pick()).id, (await pick()).id]
  // The account changes while the first upload runs, so its id is not stored and the loop never
  // reaches the second.
  upload.mockImplementation(async () => {
    account.signIn('b')
    return { id: 'cloud' }
  })
  await expect(media.resolve(ids)).rejects.toThrow('登录账号已变化，请重新操作')
  expect(upload).toHaveBeenCalledTimes(1)
  expect([...records.values()].map(({ uploaded }) => uploaded)).toEqual([undefined, undefined])
})

test('what is removed during its upload stays removed', async () => {
  const { records, upload, media, pick } = setUp()
  const { id } = await pick()
  // The record is read again after the upload; writing back the earlier copy would restore what
  // was removed.
  upload.mockImplementation(async () => {
    await media.remove(id)
    return { id: 'cloud' }
  })
  await expect(media.resolve([id])).rejects.toThrow('本地素材不可用，请重新选择')
  expect(records.size).toBe(0)
})

test('each kind has its limit', async () => {
  const { media } = setUp()
  // Overrides the reported size, so that no large file has to be built.
  const file = (bytes: number) => Object.defineProperty(new File(['1'], 'a.png'), 'size', { value: bytes })
  const limit = 3 * 1024 * 1024
  // The limit itself is allowed, one byte more is not. The duration is 0 because `describe` gives
  // none.
  expect(await media.select('pip_image', '图', file(limit))).toMatchObject({ size: limit, duration: 0, width: 2 })
  await expect(media.select('pip_image', '图', file(limit + 1))).rejects.toThrow('请选择非空且3MB以内的素材')
  await expect(media.select('music', '歌', file(0))).rejects.toThrow('请选择非空且256MB以内的素材')
})
