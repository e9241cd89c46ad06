/*
 * Keeps preview videos as single files in the account's folder, named by asset id and extension,
 * with no sidecar; a file's modification time serves as its time of last use. `get` returns a
 * stored video or downloads one into a `.part` file that is renamed when complete.
 * `rememberUpload` writes bytes that are already at hand. Both ways of adding a video end in
 * `prune`, which limits total size and age.
 */
import { randomUUID } from 'node:crypto'
import { rename, rm } from 'node:fs/promises'
import type { UploadRequest } from '#common/bridge/records.ts'
import { isId, isRecord } from '#common/checks.ts'
import { type MediaSource, requestTicket } from '../media/tickets.ts'
import { carries, fileSink, type ResumableTransfer, transferResumable } from '../media/transfer.ts'
import { type AccountFolder, accountFolders, type CacheDependencies } from './account-folder.ts'

const MAX_VIDEO_BYTES = 512 * 1024 * 1024
/**
 * Room for two videos of the largest size in one account folder.
 */
const MAX_CACHE_BYTES = 1024 * 1024 * 1024
const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000

/** By extension, in the order in which a stored copy is looked for. */
const videoTypes = { mp4: 'video/mp4', mov: 'video/quicktime', webm: 'video/webm', avi: 'video/x-msvideo' }
const extensions = Object.keys(videoTypes)

type PreviewMediaDependencies = CacheDependencies & { media: MediaSource; wait?: ResumableTransfer['wait'] }

/** The reference videos that screens preview again and again: fetched once, or kept when they are uploaded. */
export function createPreviewMedia(dependencies: PreviewMediaDependencies) {
  const { snapshot, media, allowedHosts, fetchMedia, wait } = dependencies
  const open = accountFolders(dependencies)

  async function existing(folder: AccountFolder, assetId: string) {
    const path = await folder.find(assetId, extensions, MAX_VIDEO_BYTES)
    return path === null ? null : { path, cached: true }
  }

  // Downloads under a temporary name, so `existing` can't find a half-written video. The `.part`
  // file lies in the same folder as the final one, which makes the last step a plain rename.
  async function fetchInto(folder: AccountFolder, assetId: string) {
    await folder.create()
    const part = folder.at(`${randomUUID()}.part`)
    // Set by `address` at each attempt and read after the transfer, so the address used last
    // decides.
    let extension = 'mp4'
    try {
      await transferResumable({
        sink: fileSink(part, 0o600),
        attempts: 4,
        maxBytes: MAX_VIDEO_BYTES,
        failed: '预览文件下载失败',
        oversized: '预览文件过大',
        incomplete: '预览文件下载不完整',
        check: folder.check,
        fetcher: fetchMedia,
        wait,
        // Asked again for each attempt, so a retry after a broken connection comes with a fresh
        // ticket. An error thrown here ends the whole transfer.
        async address() {
          const { url } = await requestTicket(assetId, {
            media,
            allowedHosts,
            check: folder.check,
            kinds: ['video', 'reference_video', 'live_video'],
            unavailable: '预览文件暂不可用',
            mismatch: '预览文件类型不匹配',
          })
          // Only the path counts, not the signature behind it: `/first.MOV?sign=1` becomes
          // `/first.mov` and gives `mov`. An unknown ending is stored as mp4.
          const path = new URL(url).pathname.toLowerCase()
          extension = extensions.find(known => path.endsWith(`.${known}`)) ?? 'mp4'
          return url
        },
        accept(response) {
          if (!carries(response, Object.values(videoTypes))) throw new Error('预览文件格式无效')
        },
      })
      const path = folder.at(`${assetId}.${extension}`)
      // Nothing is awaited between this check and the rename, so a video finished after a change
      // of account isn't put in place.
      folder.check()
      await rename(part, path)
      await prune(folder, assetId)
      return { path, cached: false }
    } finally {
      // After a successful rename the `.part` file no longer exists, which `force` tolerates.
      // After a failure this removes what had been downloaded.
      await rm(part, { force: true })
    }
  }

  // The pattern leaves out `.part` files, so running downloads neither count towards the total nor
  // get evicted as videos.
  async function prune(folder: AccountFolder, added: string) {
    const videos = await folder.files(/^[0-9a-f]{32}\.(?:mp4|mov|webm|avi)$/)
    const entries = videos.map(({ name, path, size, modifiedAt }) => ({
      key: name.slice(0, 32),
      files: [path],
      size,
      usedAt: modifiedAt,
    }))
    await folder.evict(entries, { added, most: MAX_CACHE_BYTES, since: Date.now() - MAX_AGE_MS })
  }

  return {
    /** A local URL of an asset's video; `cached` when no download was needed. */
    async get({ ownerId, assetId }: { ownerId: string; assetId: string }): Promise<{ url: string; cached: boolean }> {
      const folder = open({ ownerId })
      if (!isId(assetId)) throw new Error('预览素材参数无效')
      // Search and download form one task per asset. Callers who arrive meanwhile share its
      // result, including `cached: false`.
      const { path, cached } = await folder.once(
        assetId,
        async () => (await existing(folder, assetId)) ?? (await fetchInto(folder, assetId)),
      )
      const url = await folder.address(path, MAX_VIDEO_BYTES)
      if (url === null) throw new Error('预览文件未能缓存')
      return { url, cached }
    },

    /** Keeps the bytes of a reference video that has just been uploaded. */
    async rememberUpload(
      { kind, bytes, expectedSession }: Pick<UploadRequest, 'kind' | 'bytes' | 'expectedSession'>,
      asset: unknown,
    ): Promise<void> {
      if (kind !== 'reference_video' || !isRecord(asset) || !isId(asset.id)) return
      // Without an expected session the upload goes to whoever is signed in now, with no
      // generation to compare.
      const folder = open(expectedSession ?? { ownerId: snapshot()?.user?.id })
      // Unusable bytes are skipped without an error: the video just isn't kept, and a later `get`
      // fetches it.
      if (!(bytes instanceof Uint8Array) || bytes.length === 0 || bytes.length > MAX_VIDEO_BYTES) return
      await folder.write(`${asset.id}.${uploadExtension(bytes)}`, bytes)
      await prune(folder, asset.id)
    },
  }
}

/** The container by its first bytes; a page's file name may say anything. */
function uploadExtension(bytes: Uint8Array): string {
  // Twelve bytes are enough, as the furthest comparison covers bytes 8 to 11. `latin1` gives one
  // character per byte, so string offsets equal byte offsets.
  const head = Buffer.from(bytes.subarray(0, 12)).toString('latin1')
  if (head.startsWith('qt  ', 8)) return 'mov'
  if (head.startsWith('\x1a\x45\xdf\xa3')) return 'webm'
  if (head.startsWith('RIFF') && head.startsWith('AVI ', 8)) return 'avi'
  return 'mp4'
}
