/*
 * Checks the table of built-in music, its sort order, and the uploader that puts a built-in track
 * into a user's library. The uploader tests start from `account()`, which gives each of them a
 * fresh memory, library and session, and then look at what was loaded, uploaded or remembered. The
 * fakes share state: an upload is pushed into the same array that `assets` returns, so a later
 * `use` can find it.
 */
import { expect, test, vi } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { byFileName } from '#ui/kit/shipped-files.ts'
import { builtinMusicKey, createBuiltinMusicUploader, type UploaderNeeds } from './builtin-uploader.ts'
import { BUILTIN_MUSIC_TRACKS, type BuiltinMusicTrack, loadTrack, musicOrder } from './tracks.ts'

const USER = 'a'.repeat(32)
const NOW = 1_800_000_000
const track = BUILTIN_MUSIC_TRACKS[0] as BuiltinMusicTrack
/**
 * `?inline` turns each file into a data URL, which `fetch` can read without a server.
 */
const files = byFileName(
  import.meta.glob('../../../common/assets/music/*.mp3', { eager: true, query: '?inline', import: 'default' }),
)
/**
 * Only `src` is replaced, so the real `loadTrack` runs on the real bytes.
 */
const shipped = (wanted: BuiltinMusicTrack) => loadTrack({ ...wanted, src: files[`${wanted.id}.mp3`] ?? '' })

/** An account with a fake library that stores uploads. */
function account() {
  const stored = new Map<string, string>()
  const library: MediaAsset[] = []
  const session = { generation: 1, user: { id: USER } }
  const needs = {
    session: async () => session as AccountSnapshot,
    assets: async () => library,
    load: vi.fn(shipped),
    upload: vi.fn<UploaderNeeds['upload']>(async name => {
      // The first upload gets 32 zeros as its id, the second 32 ones, so a repeated upload can be
      // told from the first.
      const id = String(library.length).repeat(32)
      // The duration is 0.1 off the table's, and a later `use` still accepts it. A test below
      // shows that 0.26 is too much.
      const asset = { id, kind: 'music', name, created_at: NOW, duration: track.duration + 0.1, expires_at: null }
      library.push(asset)
      return asset
    }),
    storage: { getItem: key => stored.get(key) ?? null, setItem: (key, value) => void stored.set(key, value) },
    // The clock counts milliseconds, while `created_at` holds seconds.
    now: () => NOW * 1000,
  } satisfies UploaderNeeds
  return {
    stored,
    library,
    session,
    needs,
    memory: () => JSON.parse(stored.get(builtinMusicKey(USER)) ?? '{}'),
    // Each call makes a new uploader over the same storage and library, as if the program had been
    // opened again.
    open: () => createBuiltinMusicUploader(USER, needs),
  }
}

test('the table describes the shipped files', async () => {
  expect(BUILTIN_MUSIC_TRACKS).toHaveLength(10)
  for (const each of BUILTIN_MUSIC_TRACKS) {
    const bytes = await shipped(each)
    // The uploader refuses a file whose size or hash differs from the table, so a replaced file
    // needs new values there.
    expect(each).toMatchObject({ bytes: bytes.byteLength, sha256: await sha256Hex(bytes) })
    expect(each.src).toContain(each.id)
  }
})

test('numbered music comes first, by its number; the rest by its reading', () => {
  const names = ['早安', '10 夜', '安静', '2 乙', ' -1 负', '02 甲', '轻快']
  // `parseInt` skips the leading space of ' -1 负'. '2 乙' and '02 甲' both give 2, and the stable
  // sort keeps them in the order given.
  const sorted = names.map(name => ({ name })).sort(musicOrder)
  expect(sorted.map(({ name }) => name)).toEqual([' -1 负', '2 乙', '02 甲', '10 夜', '安静', '轻快', '早安'])
})

test('a track is uploaded once for its account, and what is unsound in the memory is dropped', async () => {
  const { open, needs, stored, memory } = account()
  // A key of 64 lowercase hex digits with an id of 32 characters is kept. The capital letters and
  // the id of 31 characters below are not.
  const sound = { ['c'.repeat(64)]: USER }
  stored.set(
    builtinMusicKey(USER),
    JSON.stringify({ ...sound, ['A'.repeat(64)]: USER, ['b'.repeat(64)]: USER.slice(1) }),
  )
  const asset = await open().use(track)
  expect(await open().use(track)).toBe(asset)
  expect(needs.load).toHaveBeenCalledOnce()
  expect(needs.upload).toHaveBeenCalledExactlyOnceWith('内置 · 轻快波萨', expect.any(File), {
    ownerId: USER,
    generation: 1,
  })
  // The sound entry survives the write although the library has no such asset.
  expect(memory()).toEqual({ ...sound, [track.sha256]: asset.id })
})

test.each<Partial<MediaAsset>>([
  { name: '改了名' },
  { duration: track.duration + 0.26 },
  { expires_at: NOW },
  { id: 'f'.repeat(32) },
])('after %o the track is uploaded again', async change => {
  const { open, memory, library } = account()
  // This changes the very object in the library, so the remembered asset no longer matches.
  Object.assign(await open().use(track), change)
  expect(await open().use(track)).toBe(library[1])
  expect(memory()).toEqual({ [track.sha256]: library[1]?.id })
})

test.each([
  ['shorter', new ArrayBuffer(track.bytes - 1)],
  ['of other bytes', new ArrayBuffer(track.bytes)],
])('a file that is %s is not uploaded', async (_, bytes) => {
  const { open, needs } = account()
  // The second buffer has the right length but holds only zeros, so it takes the hash to find it
  // out.
  needs.load.mockResolvedValue(bytes)
  await expect(open().use(track)).rejects.toThrow('内置音乐文件不完整，请重新安装客户端')
  expect(needs.upload).not.toHaveBeenCalled()
})

test.each([
  ['another user', { user: { id: 'b'.repeat(32) } }, '登录账号已变化，请重新选择音乐'],
  ['a new session', { generation: 2 }, '登录账号已变化，请重新选择音乐'],
  ['closing', null, '音乐选择已关闭'],
])('%s stops a track on its way', async (_, change, sentence) => {
  const { open, needs, session } = account()
  const uploader = open()
  // The change comes while the file is loading, so a check made only at the start of `use` would
  // miss it.
  needs.load.mockImplementation(async () => {
    if (change) Object.assign(session, change)
    else uploader.dispose()
    return shipped(track)
  })
  await expect(uploader.use(track)).rejects.toThrow(sentence)
  expect(needs.upload).not.toHaveBeenCalled()
})

test('no track is begun once its user has signed out', async () => {
  const { open, needs, session } = account()
  Object.assign(session, { user: null })
  await expect(open().use(track)).rejects.toThrow('登录账号已变化，请重新选择音乐')
  expect(needs.upload).not.toHaveBeenCalled()
})

test('one track at a time; a wrong answer is not remembered, and the next try is free', async () => {
  const { open, needs, memory } = account()
  // Only the first upload answers with a voice; the next one reaches the fake library again.
  needs.upload.mockResolvedValueOnce({ id: USER, kind: 'voice', name: '', created_at: NOW })
  const uploader = open()
  // Not awaited, so this track is still on its way when the second is asked for.
  const first = uploader.use(track)
  await expect(uploader.use(track)).rejects.toThrow('音乐正在准备，请稍候')
  await expect(first).rejects.toThrow('音乐保存结果异常，请刷新素材列表后重试')
  expect(memory()).toEqual({})
  await expect(uploader.use(track)).resolves.toMatchObject({ kind: 'music' })
})
