import { constants } from 'node:fs'
import { access, chmod, realpath, rename, stat, writeFile } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import type { SnapshotSource } from '#common/account.ts'
import type { SaveOutcome } from '#common/bridge/records.ts'
import { isId } from '#common/checks.ts'
import { codeOf, Failure } from '#common/failure.ts'
import {
  createFile,
  ifExists,
  isFolder,
  retryWhileLocked,
  syncName,
  throughStaging,
  underFreeName,
} from '#platform/node/index.ts'
import type { DesktopShell, Window } from '#platform/shell/index.ts'
import { type MediaSource, requestTicket } from '../media/tickets.ts'
import { contentTypeOf, fileSink, readMediaBytes, type TransferMarks, transferResumable } from '../media/transfer.ts'
import {
  type DownloadHosts,
  decodeMedia,
  downloadURL,
  fileOptions,
  MAX_MEDIA_BYTES,
  type SaveInput,
  saveName,
  suggestedName,
} from '../program/policy.ts'

const DOWNLOAD_ATTEMPTS = 8

/** The chosen path, and the session generation at the time of the dialog. */
export type SaveTarget = { generation: number } & (
  | { canceled: true; filePath?: undefined }
  | { canceled: false; filePath: string }
)
export type DownloadInput = SaveInput & { url: string; automatic?: boolean }

export type SavingOptions = {
  shell: Pick<DesktopShell, 'openDialog' | 'saveDialog' | 'reveal'>
  window(): Window | null
  downloadDirectory(): Promise<string>
  snapshot: SnapshotSource
  /** Fails unless an account with a valid token is signed in. */
  downloadIdentity(): Promise<{ generation: number }>
  media: MediaSource
  allowedHosts: DownloadHosts
  recordSaved(saved: { ownerId: string; artifactId: string; path: string; generation: number }): Promise<void>
  fetcher?: typeof fetch
  wait?(ms: number): Promise<void>
  warn?: Warn
}

/** Saves files where the user chooses, for the account that was signed in when the dialog opened. */
export function createSaving(options: SavingOptions) {
  const { shell, window, downloadDirectory, snapshot, downloadIdentity, media, allowedHosts, recordSaved } = options
  const { fetcher, wait, warn = console.warn } = options
  /** The files saved in this run: the page may reveal only these in the file manager. */
  const openedPaths = new Set<string>()

  /** Fails when the account has changed since `target` was chosen. */
  function checkDownloadSession(target: { generation: number | undefined }): void {
    if (snapshot()?.generation === target.generation) return
    throw new Failure('登录账号已变化，请在当前账号重新下载', { code: 'AUTH_SESSION_CHANGED', status: 401 })
  }

  function checkAssetId(id: string | undefined): void {
    if (id !== undefined && !isId(id)) throw new Error('素材标识无效')
  }

  async function freshAddress(assetId: string, check: () => void): Promise<string> {
    const sentences = { unavailable: '素材下载地址获取失败', mismatch: '素材下载地址与文件不匹配' }
    return (await requestTicket(assetId, { media, allowedHosts, check, ...sentences })).url
  }

  /** Asks the user where to save, in the download folder first. */
  async function saveTarget(input: SaveInput): Promise<SaveTarget> {
    const { generation } = await downloadIdentity()
    const name = saveName(input)
    // Windows adds a filter's ending to a name that is typed without one. Punctuation would break its list of patterns.
    const ending = /\.(\w+)$/.exec(name.toLowerCase())?.[1]
    const filters = ending ? [{ name: `${ending.toUpperCase()} 文件`, extensions: [ending] }] : []
    const filePath = await shell.saveDialog(window(), { path: join(await downloadDirectory(), name), filters })
    return filePath ? { canceled: false, filePath, generation } : { canceled: true, generation }
  }

  const writeSavedMedia = (destination: string, bytes: Uint8Array): Promise<void> =>
    replaceFile(destination, staged => writeFile(staged, bytes, { flag: 'wx', flush: true }), { warn })

  /** Downloads into the chosen file. With an artifact id a broken transfer is resumed at a fresh URL. */
  async function writeDownloadedMedia(
    target: { filePath: string; generation: number },
    { url, artifactId }: Pick<DownloadInput, 'url' | 'artifactId'>,
  ): Promise<void> {
    if (isDataURL(url)) {
      const bytes = decodeMedia(url)
      checkDownloadSession(target)
      return writeSavedMedia(target.filePath, bytes)
    }
    const first = downloadURL(url, allowedHosts)
    checkAssetId(artifactId)
    const check = () => checkDownloadSession(target)
    const download = (staged: string) =>
      transferResumable({
        sink: fileSink(staged),
        maxBytes: MAX_MEDIA_BYTES,
        attempts: artifactId === undefined ? 1 : DOWNLOAD_ATTEMPTS,
        address: attempt => (attempt === 0 || artifactId === undefined ? first : freshAddress(artifactId, check)),
        check,
        accept: acceptMedia,
        fetcher,
        wait,
      })
    await replaceFile(target.filePath, download, { warn, check })
  }

  /** Reads a data URL, or downloads from an allowed host. */
  async function readDownloadBytes(value: string, maxBytes = MAX_MEDIA_BYTES, assetId?: string): Promise<Uint8Array> {
    checkAssetId(assetId)
    const generation = snapshot()?.generation
    const checkSession = () => checkDownloadSession({ generation })
    return readMediaBytes(value, {
      decode: decodeMedia,
      validateURL: address => downloadURL(address, allowedHosts),
      maxBytes,
      checkSession,
      accept: acceptMedia,
      refreshURL: assetId === undefined ? undefined : () => freshAddress(assetId, checkSession),
      fetcher,
      wait,
    })
  }

  /** Records the path of a saved result in the downloads ledger. A failure is only a warning. */
  async function recordSavedArtifact(
    { artifactId, url }: Pick<DownloadInput, 'url' | 'artifactId'>,
    path: string,
    generation: number,
  ): Promise<void> {
    const now = snapshot()
    if (!artifactId || isDataURL(url) || !now?.user || now.generation !== generation) return
    try {
      await recordSaved({ ownerId: now.user.id, artifactId, path, generation })
    } catch (error) {
      warn('成果已保存，但下载记录未能同步', error)
    }
  }

  /** Saves a cover into the download folder without a dialog, under a free name. */
  async function saveCoverAutomatically(input: DownloadInput): Promise<SaveOutcome> {
    const name = suggestedName(input.suggestedName)
    if (extname(name).toLowerCase() !== '.png') throw new Error('自动保存仅支持封面 PNG')
    const identity = await downloadIdentity()
    const directory = await downloadDirectory()
    if (!(await isFolder(directory))) throw new Error('下载目录不存在')
    const bytes = await readDownloadBytes(input.url)
    checkDownloadSession(identity)
    const path = await createNumberedFile(join(directory, name), bytes)
    if (path === null) throw new Error('封面文件名冲突，请重试')
    openedPaths.add(path)
    await recordSavedArtifact(input, path, identity.generation)
    return { canceled: false, path }
  }

  async function saveAs(
    input: SaveInput,
    write: (target: { filePath: string; generation: number }) => Promise<void>,
  ): Promise<SaveOutcome> {
    const target = await saveTarget(input)
    if (target.canceled) return { canceled: true }
    checkDownloadSession(target)
    await write(target)
    openedPaths.add(target.filePath)
    return { canceled: false, path: target.filePath }
  }

  return {
    saveTarget,
    checkDownloadSession,
    writeSavedMedia,
    writeDownloadedMedia,
    readDownloadBytes,
    recordSavedArtifact,
    saveCoverAutomatically,
    /** Allows the page to show this file in the file manager. */
    addOpenedPath: (path: string) => void openedPaths.add(path),

    openFile: async (choice?: unknown): Promise<string[]> => shell.openDialog(window(), fileOptions(choice)),

    async saveFile(input: SaveInput & { dataUrl: string }): Promise<SaveOutcome> {
      const bytes = decodeMedia(input.dataUrl)
      return saveAs(input, target => writeSavedMedia(target.filePath, bytes))
    },

    async download(input: DownloadInput): Promise<SaveOutcome> {
      if (input.automatic === true) return saveCoverAutomatically(input)
      return saveAs(input, async target => {
        await writeDownloadedMedia(target, input)
        await recordSavedArtifact(input, target.filePath, target.generation)
      })
    },

    async openPath(path: unknown): Promise<void> {
      if (typeof path !== 'string' || !openedPaths.has(path)) throw new Error('只能打开本次保存的素材位置')
      await shell.reveal(path)
    },
  }
}

export type Saving = ReturnType<typeof createSaving>

const isDataURL = (address: unknown) => typeof address === 'string' && address.startsWith('data:')

/** Refuses the page of a gateway or a portal, which may come with status 200. The next attempt may get the file. */
function acceptMedia(response: Response): void {
  if (!/^text\/|^application\/(?:.+\+)?(?:json|xml)$/.test(contentTypeOf(response))) return
  const marks: TransferMarks = { mediaTransferRetryable: true }
  throw Object.assign(new Error('素材下载失败'), marks)
}

export type Warn = (message: string, error: unknown) => void

/**
 * Replaces `destination` atomically: `fill` writes a file beside it, which is renamed at the end. A failure, also of
 * the last `check`, leaves the old file.
 */
async function replaceFile(
  destination: string,
  fill: (staged: string) => Promise<unknown>,
  { warn, check }: { warn: Warn; check?(): void },
): Promise<void> {
  const old = await writableFile(destination)
  const target = old?.path ?? destination
  const replace = async (staged: string) => {
    await fill(staged)
    if (old) await chmod(staged, old.mode)
    await retryWhileLocked(async () => {
      check?.()
      await rename(staged, target)
    })
    await syncName(target)
  }
  await throughStaging(dirname(target), replace, warn)
}

/** The existing file at a path, with links resolved; null where there is none. */
async function writableFile(path: string): Promise<{ path: string; mode: number } | null> {
  const real = await ifExists(realpath(path))
  if (real === null) return null
  const status = await stat(real)
  if (!status.isFile()) throw new Error('保存位置不是文件')
  await access(real, constants.W_OK)
  return { path: real, mode: status.mode & 0o777 }
}

/** Writes a new file under the preferred name, numbered if it is taken; null when 1000 names are taken. */
async function createNumberedFile(wanted: string, bytes: Uint8Array): Promise<string | null> {
  try {
    return await underFreeName(wanted, path => createFile(path, bytes, { shared: true }))
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return null
    throw error
  }
}
