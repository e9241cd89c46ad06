import { randomUUID } from 'node:crypto'
import { constants, type Stats } from 'node:fs'
import { copyFile, link, lstat, mkdir, open, readFile, rename, rm } from 'node:fs/promises'
import { dirname, join, parse } from 'node:path'
import { codeOf } from '#common/failure.ts'

const PRIVATE_FILE = 0o600
const PRIVATE_FOLDER = 0o700

export async function privateFolder(path: string): Promise<string> {
  await mkdir(path, { recursive: true, mode: PRIVATE_FOLDER })
  return path
}

/** The value of `read`, or null where the file or folder doesn't exist. */
export async function ifExists<T>(read: Promise<T>): Promise<T | null> {
  try {
    return await read
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null
    throw error
  }
}

export const readTextIfExists = (path: string) => ifExists(readFile(path, 'utf8'))

/**
 * Replaces `path` in one step: exclusive temporary file, flush, rename. A power cut leaves the old or the new content.
 * `check` runs right before the rename; its failure leaves the old file.
 * Files are private to the user unless `shared`, which leaves them the process's default permissions.
 */
export async function writeAtomic(
  path: string,
  content: string | Uint8Array,
  options: { shared?: boolean; check?(): void; suffix?: string } = {},
): Promise<void> {
  const { shared = false, check, suffix = 'tmp' } = options
  const temporary = `${path}.${randomUUID()}.${suffix}`
  try {
    const file = await open(temporary, 'wx', shared ? undefined : PRIVATE_FILE)
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    check?.()
    await rename(temporary, path)
  } finally {
    await rm(temporary, { force: true })
  }
}

/** The status of a regular file that is no link and holds 1 to `most` bytes; else null. */
export async function usableFile(path: string, most = Number.MAX_SAFE_INTEGER): Promise<Stats | null> {
  const status = await lstat(path).catch(() => null)
  return status?.isFile() && status.size > 0 && status.size <= most ? status : null
}

/** "name.mp4", "name (1).mp4", …: the n-th form of a wanted path. */
export function numberedPath(path: string, n: number): string {
  if (n === 0) return path
  const { dir, name, ext } = parse(path)
  return join(dir, `${name} (${n})${ext}`)
}

/**
 * Puts `source` under `wanted` or its first free numbered form and answers the path; never replaces anything.
 * `move` hard-links a finished file into place, so that the name never shows a half-written one.
 */
export async function placeUnderFreeName(
  source: string,
  wanted: string,
  options: { move?: boolean; check?(): void } = {},
): Promise<string> {
  for (let n = 0; ; n++) {
    options.check?.()
    const target = numberedPath(wanted, n)
    try {
      if (options.move) await linkOrCopy(source, target)
      else await copyFile(source, target, constants.COPYFILE_EXCL)
      return target
    } catch (error) {
      if (codeOf(error) !== 'EEXIST' || n === 999) throw error
    }
  }
}

async function linkOrCopy(source: string, target: string) {
  try {
    await link(source, target)
  } catch (error) {
    if (codeOf(error) === 'EEXIST') throw error
    // Some file systems know no hard links.
    await copyFile(source, target, constants.COPYFILE_EXCL)
  }
}

/** Sets a file aside that can't be understood, so that what replaces it destroys nothing. */
export const setAside = (path: string) => rename(path, `${path}.damaged`)

export const folderOf = dirname
