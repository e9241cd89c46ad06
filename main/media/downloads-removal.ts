import { lstat, realpath, rm } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { ifExists } from '#platform/node/index.ts'
import { type OpenLedger, pathOf } from './downloads-ledger.ts'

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
