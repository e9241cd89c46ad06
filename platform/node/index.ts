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

/** The result of `read`, or null when the file or folder doesn't exist (ENOENT). */
export async function ifExists<T>(read: Promise<T>): Promise<T | null> {
  try {
    return await read
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null
    throw error
  }
}

/** A fingerprint of the file's metadata that changes with every write; null when there is no file. */
export async function markOf(path: string): Promise<string | null> {
  const status = await ifExists(stat(path, { bigint: true }))
  return status && [status.ino, status.size, status.mtimeNs, status.ctimeNs].join()
}

export const readTextIfExists = (path: string) => ifExists(readFile(path, 'utf8'))

/** Reads a file; null when it has more than `most` bytes, of which no more are read. */
export async function readCapped(path: string, most: number): Promise<Buffer | null> {
  const bytes = await buffer(createReadStream(path, { end: most }))
  return bytes.length > most ? null : bytes
}

/** Names of files that a killed process leaves behind: `writeAtomic`'s temporary files, and staging folders. */
const LEFTOVERS = {
  temporary: /\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp$/,
  staging: /^\.morvia-(download|directory-check)-[0-9A-Za-z]{6}$/,
}
/** Leftovers that haven't changed for this long belong to no running work. */
const ABANDONED_MS = 60 * 60 * 1000
const sweptAt = new Map<string, number>()

/** Removes a folder's old leftovers of one kind, at most once an hour. Failures are left for the next time. */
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

/** The pauses between retries on Windows, in milliseconds. */
const PAUSES = [10, 20, 40, 80, 160, 320, 640]

/**
 * Runs a file operation and retries it on Windows, which refuses to rename or remove a file while another program, such
 * as a virus scanner, has it open.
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

/** Error codes of file systems without fsync, such as network drives: their own journal has to do. */
const REFUSALS = ['EPERM', 'EACCES', 'EBUSY', 'EISDIR', 'EINVAL', 'ENOTSUP', 'ENOSYS']
/** File systems flush their metadata by themselves within this time. */
const SETTLED_MS = 60_000

async function flush(path: string, flags: string): Promise<void> {
  try {
    const handle = await open(path, flags)
    await handle.sync().finally(() => handle.close())
  } catch (error) {
    if (!REFUSALS.includes(codeOf(error) ?? '')) throw error
  }
}

/** Flushes a folder's entries. Windows requires a handle opened for writing, which other systems refuse for folders. */
export const syncFolder = (folder: string) => flush(folder, process.platform === 'win32' ? 'r+' : 'r')

/**
 * Makes the name of a new, renamed or linked file survive a power cut by flushing its folder: flushing the file itself
 * saves only its content. Recently created parent folders are flushed, too.
 */
export async function syncName(path: string): Promise<void> {
  const folder = dirname(path)
  await syncFolder(folder)
  const isNew = (await stat(folder)).birthtimeMs > Date.now() - SETTLED_MS
  if (isNew && folder !== dirname(folder)) await syncName(folder)
}

/** The content of a file. Large content can come in parts, which saves concatenating them. */
export type Content = string | Uint8Array | readonly Uint8Array[]

async function writeParts(file: FileHandle, parts: readonly Uint8Array[]): Promise<void> {
  const { bytesWritten } = await file.writev(parts)
  if (bytesWritten === parts.reduce((sum, { length }) => sum + length, 0)) return
  // A nearly full disk may write only a part without an error: writing the rest then fails properly.
  await file.writeFile(Buffer.concat(parts).subarray(bytesWritten))
}

/**
 * Replaces a file atomically: writes a temporary file, flushes it and renames it. A power cut leaves the old or the new
 * content, and after the promise has resolved always the new one.
 * `check` runs right before the rename; if it throws, the old file stays.
 * `damaged` keeps the old, unreadable file as "<path>.damaged", so that it may be rescued by hand.
 * Files are private to the user, unless `shared` gives them the process's default permissions.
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

/** Creates a file durably. Fails when it exists (EEXIST), and leaves no half-written one. */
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

/** The status of a regular file, not a link, with 1 to `most` bytes; otherwise null. */
export async function usableFile(path: string, most = Number.MAX_SAFE_INTEGER): Promise<Stats | null> {
  const status = await lstat(path).catch(() => null)
  return status?.isFile() && status.size > 0 && status.size <= most ? status : null
}

/**
 * Calls `create` with "name.mp4", "name (1).mp4", … until one is free, and returns that path. `create` must fail with
 * EEXIST instead of replacing a file. When all names are taken, the last EEXIST is thrown.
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
 * Puts a finished file under the wanted name or its first free numbered form; never replaces a file. A hard link makes
 * it appear there complete. `check` runs before every attempt.
 */
export const placeUnderFreeName = (source: string, wanted: string, check?: () => void): Promise<string> =>
  underFreeName(wanted, async target => {
    check?.()
    try {
      await link(source, target)
    } catch (error) {
      if (codeOf(error) === 'EEXIST') throw error
      // Some file systems don't support hard links.
      await copyFile(source, target, constants.COPYFILE_EXCL)
    }
    await flush(target, 'r+')
    await syncName(target)
  })

/**
 * Gives `work` a path in a temporary folder inside `folder`, on the same volume, from where the finished file can be
 * linked to its name. The temporary folder is removed before this resolves: removing a second hard link later would
 * change the file's ctime, and with it `markOf`.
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
