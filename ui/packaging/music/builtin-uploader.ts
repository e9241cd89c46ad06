import type { AccountSnapshot, SessionScope } from '#common/account.ts'
import { isHash, isId, isRecord } from '#common/checks.ts'
import { cloudNow } from '#common/cloud/time.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import { accountCheck, boundTo } from '#ui/creation/cloud/account.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import type { BuiltinMusicTrack } from './tracks.ts'

export const builtinMusicKey = (userId: string) => `dovrel:builtin-music:v1:${userId}`
const builtinMusicAssetName = ({ name }: BuiltinMusicTrack) => `内置 · ${name}`

export type UploaderNeeds = {
  session(): Promise<AccountSnapshot>
  assets(): Promise<readonly MediaAsset[]>
  load(track: BuiltinMusicTrack): Promise<ArrayBuffer>
  upload(name: string, file: File, expectedSession: SessionScope): Promise<MediaAsset>
  storage: Pick<Storage, 'getItem' | 'setItem'>
  now?(): number
}

/** The asset ids of uploaded tracks, by the SHA-256 of the track's file. */
function readMemory(storage: UploaderNeeds['storage'], key: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(storage.getItem(key) ?? '{}')
    const entries = isRecord(stored) ? Object.entries(stored) : []
    return Object.fromEntries(entries.filter(([digest, id]) => isHash(digest) && isId(id)))
  } catch {
    return {}
  }
}

/** Makes built-in tracks available to one account: each is uploaded at its first use, and found again afterwards. */
export function createBuiltinMusicUploader(userId: string, needs: UploaderNeeds) {
  const { session, assets, load, upload, storage, now = cloudNow } = needs
  const key = builtinMusicKey(userId)
  const memory = readMemory(storage, key)
  let disposed = false
  let running = false

  /** The operations that prepare a track; they fail once the picker has closed or the account has changed. */
  async function open() {
    const { generation } = await session()
    const scope = { ownerId: userId, generation }
    const checkAccount = accountCheck(session, scope, '登录账号已变化，请重新选择音乐')
    function check() {
      if (disposed) throw new Error('音乐选择已关闭')
      return checkAccount()
    }
    return { scope, ...boundTo(check, { assets, load, upload }) }
  }

  const matches = ({ id, kind, name, duration, expires_at }: MediaAsset, track: BuiltinMusicTrack) =>
    isId(id) &&
    kind === 'music' &&
    name === builtinMusicAssetName(track) &&
    typeof duration === 'number' &&
    Math.abs(duration - track.duration) < 0.25 &&
    (expires_at ?? Number.POSITIVE_INFINITY) > now() / 1000

  async function prepare(track: BuiltinMusicTrack): Promise<MediaAsset> {
    const { scope, assets, load, upload } = await open()
    const listed = await assets()
    const known = listed.find(({ id }) => id === memory[track.sha256])
    if (known && matches(known, track)) return known

    const bytes = await load(track)
    if (bytes.byteLength !== track.bytes || (await sha256Hex(bytes)) !== track.sha256)
      throw new Error('内置音乐文件不完整，请重新安装客户端')
    const file = new File([bytes], `${track.id}.mp3`, { type: 'audio/mpeg' })
    const asset = await upload(builtinMusicAssetName(track), file, scope)
    if (!matches(asset, track)) throw new Error('音乐保存结果异常，请刷新素材列表后重试')

    memory[track.sha256] = asset.id
    try {
      storage.setItem(key, JSON.stringify(memory))
    } catch {
      // Without the entry the track is only uploaded again next time.
    }
    return asset
  }

  return {
    async use(track: BuiltinMusicTrack): Promise<MediaAsset> {
      if (running) throw new Error('音乐正在准备，请稍候')
      running = true
      try {
        return await prepare(track)
      } finally {
        running = false
      }
    },
    /** Makes a running preparation fail at its next step. */
    dispose() {
      disposed = true
    },
  }
}
