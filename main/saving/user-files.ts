import { constants } from 'node:fs'
import { access, chmod, mkdtemp, open, realpath, rename, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { codeOf } from '#common/failure.ts'
import { ifExists, numberedPath } from '../files.ts'

export type Warn = (message: string, error: unknown) => void

export const isFolder = async (path: string) => (await stat(path).catch(() => null))?.isDirectory() ?? false

/**
 * Replaces `destination` by the file that `fill` leaves under the path it is given.
 * It grows in a folder of its own beside the destination and is moved in one step: a failure leaves the old file.
 */
export async function replaceFile(
  destination: string,
  fill: (staged: string) => Promise<unknown>,
  warn: Warn,
): Promise<void> {
  const old = await writableFile(destination)
  const target = old?.path ?? destination
  const folder = await mkdtemp(join(dirname(target), '.morvia-download-'))
  try {
    const staged = join(folder, 'media')
    await fill(staged)
    if (old) await chmod(staged, old.mode)
    await rename(staged, target)
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(error => warn('未能清理本次下载临时目录', error))
  }
}

/** The file that stands at a path, links resolved; null where there is none. */
async function writableFile(path: string): Promise<{ path: string; mode: number } | null> {
  const real = await ifExists(realpath(path))
  if (real === null) return null
  const status = await stat(real)
  if (!status.isFile()) throw new Error('保存位置不是文件')
  await access(real, constants.W_OK)
  return { path: real, mode: status.mode & 0o777 }
}

/** Writes a new file under the wanted path or its first free numbered form; null when 1000 names are taken. */
export async function createNumberedFile(wanted: string, bytes: Uint8Array): Promise<string | null> {
  for (let n = 0; n < 1000; n++) {
    const path = numberedPath(wanted, n)
    try {
      await createFile(path, bytes)
      return path
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error
    }
  }
  return null
}

async function createFile(path: string, bytes: Uint8Array): Promise<void> {
  const file = await open(path, 'wx')
  try {
    try {
      await file.writeFile(bytes)
      await file.sync()
    } finally {
      await file.close()
    }
  } catch (error) {
    await rm(path, { force: true })
    throw error
  }
}
