import { randomUUID } from 'node:crypto'
import { constants, createReadStream, type Stats } from 'node:fs'
import {
  copyFile,
  type FileHandle,
  link,
  lstat,
  mkdir,
  mkdtemp,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
} from 'node:fs/promises'
import { dirname, join, parse } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import { codeOf } from '#common/failure.ts'

const PRIVATE_FILE = 0o600
const PRIVATE_FOLDER = 0o700
const MOST_NAMES = 1000

export async function privateFolder(path: string): Promise<string> {
  await mkdir(path, { recursive: true, mode: PRIVATE_FOLDER })
  return path
}

export const isFolder = async (path: string) => (await stat(path).catch(() => null))?.isDirectory() ?? false

/** The value of `read`, or null where the file or folder doesn't exist. */
export async function ifExists<T>(read: Promise<T>): Promise<T | null> {
  try {
    return await read
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null
    throw error
  }
}

/** Names the file that lies there now: every write brings another one. Null where there is none. */
export async function markOf(path: string): Promise<string | null> {
  const status = await ifExists(stat(path, { bigint: true }))
  return status && [status.ino, status.size, status.mtimeNs, status.ctimeNs].join()
}

export const readTextIfExists = (path: string) => ifExists(readFile(path, 'utf8'))

/** A file's bytes, or null when there are more than `most`: no more than that is ever read. */
export async function readCapped(path: string, most: number): Promise<Buffer | null> {
  const bytes = await buffer(createReadStream(path, { end: most }))
  return bytes.length > most ? null : bytes
}

/** What a kill leaves behind: beside a file that was being replaced, and in the user's own folders. */
const LEFTOVERS = {
  temporary: /\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp$/,
  staging: /^\.morvia-(download|directory-check)-[0-9A-Za-z]{6}$/,
}
/** Work that still goes on has written within this time. */
const ABANDONED_MS = 60 * 60 * 1000
const sweptAt = new Map<string, number>()

/** Removes a folder's old leftovers of one kind, at most once an hour. What can't be removed now stays. */
async function sweep(folder: string, kind: keyof typeof LEFTOVERS): Promise<void> {
  const longAgo = Date.now() - ABANDONED_MS
  if ((sweptAt.get(kind + folder) ?? 0) > longAgo) return
  sweptAt.set(kind + folder, Date.now())
  async function removeIfOld(path: string) {
    const status = await lstat(path)
    const inside = status.isDirectory() ? await readdir(path) : []
    const all = [status, ...(await Promise.all(inside.map(name => lstat(join(path, name)))))]
    if (all.every(({ mtimeMs }) => mtimeMs < longAgo)) await rm(path, { recursive: true, force: true })
  }
  const names = (await readdir(folder).catch(() => [])).filter(name => LEFTOVERS[kind].test(name))
  await Promise.allSettled(names.map(name => removeIfOld(join(folder, name))))
}

/** How long Windows is given, in steps that grow, until whoever reads a file has let go of it. */
const PAUSES = [10, 20, 40, 80, 160, 320, 640]

/**
 * Carries out a step that gives a file or folder another name. Windows refuses it while some other program, such as a
 * virus scanner, has the file open: there it's repeated for a moment.
 */
export async function retryWhileLocked<T>(step: () => Promise<T>, platform: string = process.platform): Promise<T> {
  for (const pause of platform === 'win32' ? PAUSES : []) {
    try {
      return await step()
    } catch (error) {
      if (!['EPERM', 'EBUSY'].includes(codeOf(error) ?? '')) throw error
    }
    await wait(pause)
  }
  return step()
}

/** How systems answer that flush nothing on request, such as network drives: there, their own journal has to do. */
const REFUSALS = ['EPERM', 'EACCES', 'EBUSY', 'EISDIR', 'EINVAL', 'ENOTSUP', 'ENOSYS']
/** Every file system has written down by itself what is older than this. */
const SETTLED_MS = 60_000

async function flush(path: string, flags: string): Promise<void> {
  try {
    const handle = await open(path, flags)
    await handle.sync().finally(() => handle.close())
  } catch (error) {
    if (!REFUSALS.includes(codeOf(error) ?? '')) throw error
  }
}

/** Flushes the names that a folder holds. Windows does so only for what was opened for writing; elsewhere no folder can be. */
export const syncFolder = (folder: string) => flush(folder, process.platform === 'win32' ? 'r+' : 'r')

/**
 * Has the name of a new, renamed or linked file survive a power cut: flushing the file keeps its bytes only. A folder
 * that is new itself needs the same, and so does the one above it.
 */
export async function syncName(path: string): Promise<void> {
  const folder = dirname(path)
  await syncFolder(folder)
  const isNew = (await stat(folder)).birthtimeMs > Date.now() - SETTLED_MS
  if (isNew && folder !== dirname(folder)) await syncName(folder)
}

/** What a file is to hold; much of it in parts, which needn't be copied together first. */
export type Content = string | Uint8Array | readonly Uint8Array[]

async function writeParts(file: FileHandle, parts: readonly Uint8Array[]): Promise<void> {
  const { bytesWritten } = await file.writev(parts)
  if (bytesWritten === parts.reduce((sum, { length }) => sum + length, 0)) return
  // A disk that is nearly full takes some of it without a word: the rest brings the failure, if there is one.
  await file.writeFile(Buffer.concat(parts).subarray(bytesWritten))
}

/**
 * Replaces `path` in one step: exclusive temporary file, flush, rename. A power cut leaves the old or the new content,
 * and the new one once this has resolved.
 * `check` runs right before the rename; its failure leaves the old file.
 * `damaged` keeps an old file that couldn't be understood as "<path>.damaged", where it may be rescued by hand.
 * Files are private to the user unless `shared`, which leaves them the process's default permissions.
 */
export async function writeAtomic(
  path: string,
  content: Content,
  options: { shared?: boolean; check?(): void; damaged?: boolean; suffix?: string } = {},
): Promise<void> {
  const { shared = false, check, damaged = false, suffix = 'tmp' } = options
  await sweep(dirname(path), 'temporary')
  const temporary = `${path}.${randomUUID()}.${suffix}`
  try {
    const file = await open(temporary, 'wx', shared ? undefined : PRIVATE_FILE)
    try {
      if (typeof content === 'string' || content instanceof Uint8Array) await file.writeFile(content)
      else await writeParts(file, content)
      await file.sync()
    } finally {
      await file.close()
    }
    await retryWhileLocked(async () => {
      check?.()
      if (damaged) await ifExists(rename(path, `${path}.damaged`))
      await rename(temporary, path)
    })
    await syncName(path)
  } finally {
    await rm(temporary, { force: true })
  }
}

/** Writes a new file, as safe from power cuts: never replaces one, and leaves none that is half written. */
export async function createFile(path: string, content: string | Uint8Array, { shared = false } = {}): Promise<void> {
  const file = await open(path, 'wx', shared ? undefined : PRIVATE_FILE)
  try {
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await syncName(path)
  } catch (error) {
    await rm(path, { force: true })
    throw error
  }
}

/** The status of a regular file that is no link and holds 1 to `most` bytes; else null. */
export async function usableFile(path: string, most = Number.MAX_SAFE_INTEGER): Promise<Stats | null> {
  const status = await lstat(path).catch(() => null)
  return status?.isFile() && status.size > 0 && status.size <= most ? status : null
}

/**
 * Has `create` try "name.mp4", "name (1).mp4", … until it meets no existing file, and answers that path.
 * `create` must refuse to replace; when all names are taken, its last refusal (EEXIST) is the failure.
 */
export async function underFreeName(wanted: string, create: (path: string) => Promise<void>): Promise<string> {
  const { dir, name, ext } = parse(wanted)
  for (let n = 0; ; n++) {
    const path = n === 0 ? wanted : join(dir, `${name} (${n})${ext}`)
    try {
      await create(path)
      return path
    } catch (error) {
      if (codeOf(error) !== 'EEXIST' || n === MOST_NAMES - 1) throw error
    }
  }
}

/**
 * Gives a finished file the wanted name or its first free numbered form; never replaces anything.
 * It is hard-linked there, so that the name never shows a half-written file. `check` runs before every try.
 */
export const placeUnderFreeName = (source: string, wanted: string, check?: () => void): Promise<string> =>
  underFreeName(wanted, async target => {
    check?.()
    try {
      await link(source, target)
    } catch (error) {
      if (codeOf(error) === 'EEXIST') throw error
      // Some file systems know no hard links.
      await copyFile(source, target, constants.COPYFILE_EXCL)
    }
    await flush(target, 'r+')
    await syncName(target)
  })

/**
 * Lends a private place inside `folder` where a file can grow, so that it gets its name without leaving the volume.
 * The place is gone before anybody hears of the file: a file that loses its second name counts as changed.
 */
export async function throughStaging<T>(
  folder: string,
  work: (staged: string) => Promise<T>,
  warn: (message: string, error: unknown) => void,
): Promise<T> {
  await sweep(folder, 'staging')
  const place = await mkdtemp(join(folder, '.morvia-download-'))
  try {
    return await work(join(place, 'media'))
  } finally {
    await rm(place, { recursive: true, force: true }).catch(error => warn('未能清理本次下载临时目录', error))
  }
}

export { pictureSize } from './picture-size.ts'
export {
  asciiJSON,
  readText,
  runPowerShell,
  type Spawn,
  scriptArguments,
  silence,
  windowsPowerShell,
  writeAnswer,
} from './powershell.ts'
export { endGroup, readJsonLines, startGroup } from './processes.ts'
export { isPublicUrl, type PublicNetwork, publicGet } from './public-request.ts'
