/*
 * Tests when an upload key is made, kept, reused and dropped, by running `createUploads` with a
 * fake account, storage in memory and a scripted cloud. `answers` holds what the cloud returns
 * next, `sent` records what reached it, and `stored` shows the keys at hand. Each call of
 * `uploads()` builds new objects over the same storage, which stands for a restart.
 */
import { expect, test, vi } from 'vitest'
import type { CloudErrorEnvelope } from '#common/cloud/exchange.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { fakeAccount } from './fixture.ts'
import { createUploadKeys } from './upload-keys.ts'
import { createUploads } from './uploads.ts'

const lost: CloudErrorEnvelope = { cloudError: { status: 503, message: '上传失败' } }
const asset = { id: 'f'.repeat(32) }

function setUp() {
  const account = fakeAccount()
  const storage = memoryStorage()
  const stored = storage.entries
  const answers: unknown[] = []
  const sent: { key: unknown; kept: boolean; request: Record<string, unknown> }[] = []
  const cloudUpload = vi.fn(async (request: Record<string, unknown>) => {
    const key = String(request.idempotencyKey)
    // `kept` is taken at the moment of sending. A look at the storage afterwards couldn't tell
    // whether the key was there in time, because a success removes it.
    sent.push({ key, kept: [...stored.values()].includes(key), request })
    // With no scripted answer left, the upload succeeds.
    return answers.shift() ?? asset
  })
  const releaseAvatarPairFiles = vi.fn(async () => {})
  // By default the cloud knows of no earlier pair, while the media of an asset can be read.
  const findPair = vi.fn(async (_: string): Promise<object> => {
    throw new CloudCallError({ status: 404, message: '' })
  })
  const findMedia = vi.fn(async (_: string): Promise<object> => ({}))
  const checkStorageBeforeUpload = vi.fn(async () => null)
  const changed = vi.fn()
  const uploads = () =>
    createUploads({
      bridge: () =>
        ({
          getSession: account.getSession,
          cloudUpload,
          prepareAvatarPairFiles: async () => ({ ticket: 'ticket', hashes: ['1', '2'] }),
          releaseAvatarPairFiles,
        }) as never,
      findPair,
      findMedia,
      assetKeys: createUploadKeys('', () => storage),
      pairKeys: createUploadKeys('', () => storage),
      storage: { checkStorageBeforeUpload, reportStorageAfterUpload: async () => {} },
      changed,
    })
  const keys = () => sent.map(({ key }) => key)
  return {
    account,
    answers,
    sent,
    storage,
    stored,
    cloudUpload,
    keys,
    changed,
    findPair,
    findMedia,
    checkStorageBeforeUpload,
    releaseAvatarPairFiles,
    uploads,
  }
}

const song = new File(['la'], 'song.mp3')
const film = new File(['film'], 'film.mp4')

test('a lost answer leaves the key for the next attempt, also after a restart; a success ends it', async () => {
  const { answers, sent, stored, keys, changed, uploads } = setUp()
  answers.push(lost)
  await expect(uploads().upload('music', ' 歌 ', song)).rejects.toMatchObject({ status: 503 })
  expect(changed).not.toHaveBeenCalled()
  // The name is trimmed before the key is derived, so '歌' finds the key that ' 歌 ' left behind.
  expect(await uploads().upload('music', '歌', song)).toBe(asset)
  expect(sent.map(({ kept }) => kept)).toEqual([true, true])
  expect(keys()[1]).toBe(keys()[0])
  expect(stored.size).toBe(0)
  await uploads().upload('music', '歌', song)
  expect(keys()[2]).not.toBe(keys()[0])
})

test('another name, purpose, content or account is another upload, and two equal ones at once are one', async () => {
  const { account, answers, keys, uploads } = setUp()
  // Six lost answers for six uploads, so that no success removes a key in between. The first two
  // are equal and share a key; the other four each differ from them in one respect, which makes 1
  // + 4 = 5 keys.
  answers.push(...Array(6).fill(lost))
  const own = uploads()
  await Promise.allSettled([own.upload('music', '歌', song), own.upload('music', '歌', song)])
  expect(new Set(keys()).size).toBe(1)
  await own.upload('voice', '歌', song).catch(() => {})
  await own.upload('music', '曲', song).catch(() => {})
  await own.upload('music', '歌', film).catch(() => {})
  account.signIn('b')
  await own.upload('music', '歌', song).catch(() => {})
  expect(new Set(keys()).size).toBe(5)
})

test('a record that the cloud has cleared away ends the key', async () => {
  const { answers, stored, uploads } = setUp()
  answers.push({ cloudError: { status: 410, message: '原上传记录已清理，请重新选择素材' } })
  await expect(uploads().upload('music', '歌', song)).rejects.toMatchObject({ status: 410 })
  expect(stored.size).toBe(0)
})

test('nothing is uploaded for an account that has changed', async () => {
  const { account, checkStorageBeforeUpload, sent, uploads } = setUp()
  // The account changes during the storage check, after the upload has settled on its uploader.
  // The pair below starts as 'b' and meets another sign-in of 'b', which counts as a change too.
  checkStorageBeforeUpload.mockImplementation(async () => {
    account.signIn('b')
    return null
  })
  await expect(uploads().upload('avatar', '我', film)).rejects.toThrow('登录账号已变化')
  await expect(uploads().uploadAvatarPair('我', film, film)).rejects.toThrow('登录账号已变化')
  // Music skips the storage check, so here the outdated scope is handed in as the expected
  // session.
  const former = { ownerId: account.ownerId, generation: 1 }
  await expect(uploads().upload('music', '歌', song, former)).rejects.toThrow('登录账号已变化')
  account.signIn(null)
  await expect(uploads().upload('music', '歌', song)).rejects.toThrow('请先登录')
  expect(sent).toEqual([])
})

test('nothing is sent under a key that could not be kept; an upload is done though its key stays', async () => {
  const { sent, storage, cloudUpload, uploads } = setUp()
  storage.full = true
  await expect(uploads().upload('music', '歌', song)).rejects.toThrow('本地素材保存失败，请检查磁盘空间')
  expect(sent).toEqual([])
  storage.full = false
  // The storage fills up while the cloud is answering. The removal of the key then fails, which
  // must not turn a finished upload into a failed one.
  cloudUpload.mockImplementationOnce(async () => {
    storage.full = true
    return asset
  })
  expect(await uploads().upload('music', '歌', song)).toBe(asset)
  expect(storage.entries.size).toBe(1)
})

test('an own key is sent in place of the stored one', async () => {
  const { keys, uploads } = setUp()
  await uploads().upload('pip_image', '图', song, undefined, 'own-key-1')
  expect(keys()).toEqual(['own-key-1'])
})

/**
 * Each row holds a title, what the look-up by key finds, the state expected after the second
 * attempt, and the status with which reading the media fails, if it does. `sent` counts the
 * requests of both attempts, `stored` the keys left over, and `keys` the different keys used, 1
 * unless given. The deleted pair needs 2, since its first key is dropped before it is sent again.
 */
const pairs: [string, object, { sent: number; stored: number; outcome: object; keys?: number }, media?: number][] = [
  ['arrived after all', { status: 'succeeded', asset }, { sent: 1, stored: 0, outcome: asset }],
  ['arrived and was deleted', { status: 'succeeded', asset }, { sent: 2, stored: 0, outcome: asset, keys: 2 }, 404],
  [
    'arrived, and may be deleted',
    { status: 'succeeded', asset },
    { sent: 1, stored: 1, outcome: new CloudCallError({ status: 503, message: '' }) },
    503,
  ],
  ['failed', { status: 'failed' }, { sent: 1, stored: 0, outcome: new Error('上传已失败，请点击保存重新尝试') }],
  ['still running', { status: 'running' }, { sent: 2, stored: 0, outcome: asset }],
]
test.each(pairs)('two films whose earlier upload %s', async (_, found, expected, media) => {
  const { answers, sent, stored, keys, findPair, findMedia, releaseAvatarPairFiles, uploads } = setUp()
  // The first answer leaves the first attempt unconfirmed. The second is used only in the rows
  // where the pair is sent again.
  answers.push({ status: 'running' }, { status: 'succeeded', asset })
  await expect(uploads().uploadAvatarPair('我 们', film, film)).rejects.toThrow(
    '上传结果尚未确认，请再次点击保存查询原请求',
  )
  expect(stored.size).toBe(1)
  findPair.mockResolvedValue(found)
  if (media) findMedia.mockRejectedValue(new CloudCallError({ status: media, message: '' }))
  const outcome = await uploads()
    .uploadAvatarPair('我 们', film, film)
    .catch((error: Error) => error)
  expect(findPair).toHaveBeenCalledWith(keys()[0])
  expect(outcome).toEqual(expected.outcome)
  expect([sent.length, stored.size, new Set(keys()).size]).toEqual([expected.sent, expected.stored, expected.keys ?? 1])
  // One release for each attempt, even if it throws or returns the earlier asset without sending.
  expect(releaseAvatarPairFiles).toHaveBeenCalledTimes(2)
})

test('a look-up that fails keeps the key and sends nothing', async () => {
  const { answers, sent, stored, findPair, uploads } = setUp()
  answers.push(lost)
  await uploads()
    .uploadAvatarPair('我', film, film)
    .catch(() => {})
  // Unlike a 404, a 503 leaves open whether the earlier pair arrived. The second attempt therefore
  // stops: the one request is the first attempt's, and its key waits for the next try.
  findPair.mockRejectedValue(new CloudCallError({ status: 503, message: '云端连接中断' }))
  await expect(uploads().uploadAvatarPair('我', film, film)).rejects.toThrow('云端连接中断')
  expect([sent.length, stored.size]).toEqual([1, 1])
})
