import { constants } from 'node:fs'
import { access, chmod, realpath, rename, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { codeOf } from '#common/failure.ts'
import {
  createFile,
  ifExists,
  retryWhileLocked,
  syncName,
  throughStaging,
  underFreeName,
} from '#platform/node/index.ts'

export type Warn = (message: string, error: unknown) => void

/**
 * Replaces `destination` by the file that `fill` leaves under the path it is given.
 * It grows beside the destination and is moved in one step: a failure, also of `check` at the last moment, leaves the old file.
 */
export async function replaceFile(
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
  try {
    return await underFreeName(wanted, path => createFile(path, bytes, { shared: true }))
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return null
    throw error
  }
}
