import { lstat, mkdir, realpath, rm } from 'node:fs/promises'
import { dirname, isAbsolute, resolve } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { ifExists, usableFile } from '#platform/node/index.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'

/** Where a result lies on this machine, and its size when it was recorded. */
export type LedgerRow = { path: string; bytes: number }

/** Rows by "<owner>:<result>", as the file has them: each is checked when it is used. */
export type DownloadLedger = Record<string, unknown>

/** What is told, and what happens, where the file is damaged. */
const upkeeps = {
  /** The user's own downloads: being named here keeps their files from being removed, so it never counts as empty. */
  own: { name: '下载记录', parse: parseRecord, copy: 'same' },
  /** The program's own copies, which are fetched again. */
  managed: { name: '作品素材缓存的记录', parse: parseRecord, anew: '需要的素材会重新下载' },
} as const

export function openLedger(path: string, kind: keyof typeof upkeeps) {
  const file = storedFile<DownloadLedger>(path, upkeeps[kind])
  const read = async () => (await file.read()) ?? {}
  return {
    /** Fails where the rows can't be read. */
    read,
    /** The rows for an answer that may do without them: a ledger that can't be read counts as empty. */
    known: (): Promise<DownloadLedger> => read().catch(() => ({})),
    /** A ledger that can't be read now may be whole at the next try, so the update fails and leaves it alone. */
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

/** The row, while its file is still the one that was recorded. */
export async function usableRow(row: unknown): Promise<LedgerRow | null> {
  const path = pathOf(row)
  const file = path && (await usableFile(path))
  return path && file && isRecord(row) && row.bytes === file.size ? { path, bytes: file.size } : null
}

/** Paths as the file system compares them. */
const comparable = (path: string) => (process.platform === 'win32' ? resolve(path).toLowerCase() : resolve(path))

/**
 * Deletes the files of some rows and forgets the rows; answers how many files went.
 * Only plain files directly in `root` go, and none that another row or the user's own downloads still name.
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

/** Without knowing every row nobody can tell which files are still needed. */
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
