import { lstat, mkdir, realpath, rm } from 'node:fs/promises'
import { dirname, isAbsolute, resolve } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { ifExists, usableFile } from '#platform/node/index.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'

/** The local path of a result, and its size when it was recorded. */
export type LedgerRow = { path: string; bytes: number }

/** Rows by "<owner>:<result>", unvalidated: each is checked when it is used. */
export type DownloadLedger = Record<string, unknown>

/** The notice and the recovery for a damaged file. */
const fileOptions = {
  /**
   * The user's own downloads. Only files that aren't listed here may be deleted, so a damaged ledger never counts as
   * empty.
   */
  own: { name: '下载记录', parse: parseRecord, copy: 'same' },
  /** The program's own copies, which are fetched again. */
  managed: { name: '作品素材缓存的记录', parse: parseRecord, anew: '需要的素材会重新下载' },
} as const

export function openLedger(path: string, kind: keyof typeof fileOptions) {
  const file = storedFile<DownloadLedger>(path, fileOptions[kind])
  const read = async () => (await file.read()) ?? {}
  return {
    /** Fails where the rows can't be read. */
    read,
    /** The rows for read-only answers: an unreadable ledger counts as empty. */
    known: (): Promise<DownloadLedger> => read().catch(() => ({})),
    /** Fails, and leaves the file alone, when the ledger can't be read: the next try may succeed. */
    async update(change: (rows: DownloadLedger) => void): Promise<void> {
      const rows = await read()
      change(rows)
      await mkdir(dirname(path), { recursive: true })
      await file.write(JSON.stringify(rows), { shared: true })
    },
  }
}

export type OpenLedger = ReturnType<typeof openLedger>

function pathOf(row: unknown): string | null {
  return isRecord(row) && typeof row.path === 'string' && isAbsolute(row.path) ? row.path : null
}

/** The row, if its file still exists with the recorded size. */
export async function usableRow(row: unknown): Promise<LedgerRow | null> {
  const path = pathOf(row)
  const file = path && (await usableFile(path))
  return path && file && isRecord(row) && row.bytes === file.size ? { path, bytes: file.size } : null
}

/** Normalises a path for comparison; Windows ignores case. */
const comparable = (path: string) => (process.platform === 'win32' ? resolve(path).toLowerCase() : resolve(path))

/**
 * Deletes the files of some rows and then the rows; returns the number of deleted files. Only regular files directly in
 * `root` are deleted, and none that another row or the user's own downloads still refer to.
 */
export async function removeRecorded(options: {
  root: string
  ledger: OpenLedger
  /** The record of files that are the user's own. */
  protectedLedger: OpenLedger | undefined
  keys: ReadonlySet<string>
  check(): void
}): Promise<number> {
  const { root, ledger, protectedLedger, keys, check } = options
  const rows = await rowsForRemoval(ledger)
  const realRoot = await realFolder(root)
  const kept = Object.keys(rows).filter(key => !keys.has(key))
  const others = protectedLedger === undefined ? {} : await rowsForRemoval(protectedLedger)
  const retained = await allPaths([...kept.map(key => rows[key]), ...Object.values(others)])

  let removed = 0
  for (const key of keys) {
    check()
    const path = pathOf(rows[key])
    if (!path || comparable(dirname(path)) !== comparable(root) || retained.has(comparable(path))) continue
    const status = await ifExists(lstat(path))
    if (!status?.isFile()) continue
    const real = await realpath(path)
    if (realRoot === null || comparable(dirname(real)) !== comparable(realRoot)) throw new Error('工程缓存位置无效')
    if (retained.has(comparable(real))) continue
    check()
    await rm(path)
    removed++
  }

  check()
  await ledger.update(stored => {
    for (const key of keys) delete stored[key]
  })
  return removed
}

/** Every row is needed to tell which files are still in use, so an unreadable ledger ends the removal. */
const rowsForRemoval = (ledger: OpenLedger) =>
  ledger.read().catch(cause => {
    throw new Error('下载记录暂不可读取，工程文件尚未清理', { cause })
  })

async function realFolder(path: string): Promise<string | null> {
  const status = await ifExists(lstat(path))
  if (status && !status.isDirectory()) throw new Error('工程缓存目录无效')
  return status && realpath(path)
}

async function allPaths(rows: unknown[]): Promise<Set<string>> {
  const paths = rows.map(pathOf).filter(path => path !== null)
  const real = await Promise.all(paths.map(path => realpath(path).catch(() => path)))
  return new Set([...paths, ...real].map(comparable))
}
