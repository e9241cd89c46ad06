import { constants, createReadStream, createWriteStream } from 'node:fs'
import { access, realpath } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { pathToFileURL } from 'node:url'
import { type AccountScope, accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import type { GeneratedKind, SavedArtifact } from '#common/bridge/records.ts'
import { isId, isRecord } from '#common/checks.ts'
import type { LocalURL } from '#common/cloud/exchange.ts'
import { serialQueue, singleFlight } from '#common/queues.ts'
import { isFolder, placeUnderFreeName, throughStaging, usableFile } from '#platform/node/index.ts'
import { type DownloadHosts, MAX_MEDIA_BYTES } from '../program/policy.ts'
import { type LedgerRow, openLedger, removeRecorded, usableRow } from './downloads-ledger.ts'
import { type MediaSource, requestTicket } from './tickets.ts'
import { contentTypeOf, fileSink, transferResumable } from './transfer.ts'

/** The cloud assets, file types and file name of one kind of result. */
export type Kind = {
  /** The kinds of cloud assets that it may be. */
  assets: readonly string[]
  /** File extensions by the content types that are accepted. */
  extensions: ReadonlyMap<string, string>
  prefix: string
}

const sounds = new Map([
  ['audio/wav', 'wav'],
  ['audio/x-wav', 'wav'],
  ['audio/mpeg', 'mp3'],
  ['audio/mp4', 'm4a'],
  ['audio/flac', 'flac'],
  ['application/octet-stream', 'wav'],
])
const videos = new Map([
  ['video/mp4', 'mp4'],
  ['application/octet-stream', 'mp4'],
])
const pictures = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/webp', 'webp'],
  ['application/octet-stream', 'png'],
])

const generatedKinds: Record<GeneratedKind, Kind> = {
  audio: { assets: ['audio', 'voice', 'voice_prepared', 'voice_candidate'], extensions: sounds, prefix: 'Morvia配音' },
  avatar: { assets: ['avatar', 'video', 'live_video'], extensions: videos, prefix: 'Morvia数字人' },
  video: { assets: ['video'], extensions: videos, prefix: 'Morvia成片' },
  image: { assets: ['photo', 'cover', 'reference_image'], extensions: pictures, prefix: 'Morvia图片' },
  cover: { assets: ['cover'], extensions: pictures, prefix: 'Morvia封面' },
}

const ATTEMPTS = 8
const MAX_IDS = 1000

export type SaveRequest = { ownerId: string; artifactId: string; kind: GeneratedKind; automatic: false }
export type SaveResult = { path: string; alreadySaved: boolean }
/** Some results of one account. */
export type ArtifactIds = { ownerId: string; ids: string[] }

export type GeneratedDownloadsOptions = {
  /** The folder for results, read anew for every save. */
  directory(): Promise<string> | string
  recordFile(): string
  media: MediaSource
  snapshot: SnapshotSource
  allowedHosts: DownloadHosts
  fetchMedia?: typeof fetch
  /** Tells the cloud that a result has been saved on this computer. */
  ack?(artifactId: string): Promise<unknown>
  localURL?: LocalURL
  /** The folder of the program's own copies, which it may delete. */
  managedRoot?: string
  /** The ledger of the user's own files, which are never deleted. */
  protectedRecordFile?(): string
  /** The ledger of the program's own copies. What is there is saved from there, also after the cloud has deleted it. */
  copiesRecordFile?(): string
  wait?(ms: number): Promise<void>
  warn?(message: string): void
}

/** Writes a result to a new file; returns its size and preferred name. */
type Fill = (staging: string) => Promise<{ bytes: number; name: string }>

const isSaveRequest = (value: unknown): value is SaveRequest =>
  isRecord(value) &&
  isId(value.ownerId) &&
  isId(value.artifactId) &&
  typeof value.kind === 'string' &&
  Object.hasOwn(generatedKinds, value.kind) &&
  value.automatic === false

const isArtifactIds = (value: unknown): value is ArtifactIds =>
  isRecord(value) &&
  isId(value.ownerId) &&
  Array.isArray(value.ids) &&
  value.ids.length <= MAX_IDS &&
  value.ids.every(isId)

/** Saves results of the cloud on this computer, each once, and remembers their paths. */
export function createGeneratedDownloads(options: GeneratedDownloadsOptions) {
  const { directory, recordFile, media, snapshot, allowedHosts, fetchMedia, ack, wait } = options
  const { managedRoot, protectedRecordFile, copiesRecordFile } = options
  const { localURL = file => pathToFileURL(file).href, warn = message => console.warn(message) } = options
  const ledger = () => openLedger(recordFile(), managedRoot === undefined ? 'own' : 'managed')
  const inOrder = serialQueue()
  /** Changes of the ledger have a queue of their own: a file that was saved doesn't wait for downloads. */
  const recording = serialQueue()
  const joined = singleFlight()

  const takeAccount = (expected: Partial<SessionScope> = {}) =>
    accountScope(snapshot, '登录账号已变化，下载已停止', expected)

  function accountToSave(request: unknown): AccountScope {
    if (!isSaveRequest(request)) throw new Error('请由用户主动下载成果')
    return takeAccount({ ownerId: request.ownerId })
  }

  /** Checks the owner first, whose sentence differs from the one for an account that changes during the work. */
  function accountOfIds({ ownerId }: ArtifactIds): AccountScope {
    accountScope(snapshot, '登录账号已变化', { ownerId })
    return takeAccount()
  }

  /** The file is saved already, so a failure here is only a warning. */
  async function remember(account: AccountScope, artifactId: string, row: LedgerRow) {
    try {
      await recording(() =>
        ledger().update(rows => {
          rows[`${account.ownerId}:${artifactId}`] = row
        }),
      )
    } catch {
      warn('成果已保存，但下载记录未能更新')
    }
    acknowledge(account, artifactId)
  }

  /** Fire and forget, and only while the result's own account is signed in. */
  function acknowledge(account: AccountScope, artifactId: string) {
    const send = async () => ack?.(artifactId)
    if (account.holds()) send().catch(() => {})
  }

  /**
   * Asks for the result's URL first, so that a missing result fails before anything is written; then returns how to
   * download it.
   */
  async function downloader(account: AccountScope, artifactId: string, kind: Kind): Promise<Fill> {
    async function freshURL() {
      const { url } = await requestTicket(artifactId, {
        media,
        allowedHosts,
        check: account.check,
        kinds: kind.assets,
        unavailable: '成果下载地址获取失败',
        mismatch: '成果文件类型不匹配',
      })
      return url
    }

    const first = await freshURL()
    return async staging => {
      let extension = ''
      const bytes = await transferResumable({
        address: attempt => (attempt === 0 ? first : freshURL()),
        attempts: ATTEMPTS,
        sink: fileSink(staging),
        check: account.check,
        accept(response) {
          const known = kind.extensions.get(contentTypeOf(response))
          if (known === undefined) throw new Error('成果文件格式无效')
          extension = known
        },
        fetcher: fetchMedia,
        wait,
        maxBytes: MAX_MEDIA_BYTES,
        failed: '成果文件下载失败',
        oversized: '成果文件超过下载大小限制',
        incomplete: '成果文件下载不完整，请重试',
      })
      return { bytes, name: `${kind.prefix}_${artifactId}.${extension}` }
    }
  }

  /** Copies the program's own copy of a result, if there is one. */
  async function fromManagedCopy({ ownerId }: AccountScope, artifactId: string, kind: Kind): Promise<Fill | undefined> {
    const rows = copiesRecordFile && (await openLedger(copiesRecordFile(), 'managed').known())
    const row = rows && (await usableRow(rows[`${ownerId}:${artifactId}`]))
    return row ? copier(row, `${kind.prefix}_${artifactId}${extname(row.path)}`) : undefined
  }

  async function perform(account: AccountScope, artifactId: string, kind: Kind): Promise<SaveResult> {
    account.check()
    const rows = await ledger().known()
    const recorded = await usableRow(rows[`${account.ownerId}:${artifactId}`])
    const folder = await directory()
    account.check()
    if (recorded && dirname(recorded.path) === resolve(folder)) {
      acknowledge(account, artifactId)
      return { path: recorded.path, alreadySaved: true }
    }

    const local = recorded ? copier(recorded) : await fromManagedCopy(account, artifactId, kind)
    const fill = local ?? (await downloader(account, artifactId, kind))
    await requireWritable(folder)
    account.check()
    const place = async (staging: string) => {
      const { bytes, name } = await fill(staging)
      return { path: await placeUnderFreeName(staging, join(folder, name), account.check), bytes }
    }
    const saved = await throughStaging(folder, place, warn)
    await remember(account, artifactId, saved)
    return { path: saved.path, alreadySaved: false }
  }

  return {
    /** Saves a result into the folder, copying a local file where there is one. Concurrent requests share the work. */
    async save(request: SaveRequest): Promise<SaveResult> {
      const account = accountToSave(request)
      const { artifactId, kind } = request
      return joined(`${account.generation}:${account.ownerId}:${artifactId}`, () =>
        inOrder(() => perform(account, artifactId, generatedKinds[kind])),
      )
    },

    /** Records a result that was saved by another way. */
    async recordSaved(saved: { ownerId: string; artifactId: string; path: string; generation: number }): Promise<void> {
      const { ownerId, artifactId, path, generation } = saved
      const account = accountToSave({ ownerId, artifactId, kind: 'video', automatic: false })
      if (generation !== account.generation) throw new Error('登录账号已变化，下载记录已停止')
      if (typeof path !== 'string' || !isAbsolute(path)) throw new Error('保存位置无效')
      const real = await realpath(path).catch(() => null)
      const file = real && (await usableFile(real))
      if (!real || !file) throw new Error('成果文件尚未完整保存')
      account.check()
      await remember(account, artifactId, { path: real, bytes: file.size })
    },

    /** The results that exist on this computer, with URLs that the page can load. */
    async local(wanted: ArtifactIds): Promise<SavedArtifact[]> {
      if (!isArtifactIds(wanted)) throw new Error('本地作品参数无效')
      const account = accountOfIds(wanted)
      const session = { user: { id: account.ownerId }, generation: account.generation }
      const rows = await ledger().known()
      const find = async (id: string): Promise<SavedArtifact | null> => {
        const row = await usableRow(rows[`${account.ownerId}:${id}`])
        return row && { id, path: row.path, url: await localURL(row.path, row.bytes, session) }
      }
      const found = await Promise.all(wanted.ids.map(id => find(id).catch(() => null)))
      account.check()
      return found.filter(artifact => artifact !== null)
    },

    /** Deletes the program's own copies of some results; returns the number of deleted files. */
    async remove(unwanted: ArtifactIds): Promise<{ removed: number }> {
      if (managedRoot === undefined || !isArtifactIds(unwanted)) throw new Error('工程缓存清理参数无效')
      const account = accountOfIds(unwanted)
      const remove = () =>
        removeRecorded({
          root: managedRoot,
          ledger: ledger(),
          protectedLedger: protectedRecordFile && openLedger(protectedRecordFile(), 'own'),
          keys: new Set(unwanted.ids.map(id => `${account.ownerId}:${id}`)),
          check: account.check,
        })
      const removed = await inOrder(() => recording(remove))
      return { removed }
    },

    async whenIdle(): Promise<void> {
      await inOrder.idle()
      await recording.idle()
    },
  }
}

export type GeneratedDownloads = ReturnType<typeof createGeneratedDownloads>

async function requireWritable(folder: string) {
  if (!(await isFolder(folder))) throw new Error('下载文件夹已移动或不存在，请在我的作品中修改目录')
  await access(folder, constants.W_OK)
}

/** Flushed before the rename, or a power cut could leave a truncated file under the final name. */
const copier =
  ({ path, bytes }: LedgerRow, name = basename(path)): Fill =>
  async staging => {
    await pipeline(createReadStream(path), createWriteStream(staging, { flags: 'wx', flush: true }))
    return { bytes, name }
  }
