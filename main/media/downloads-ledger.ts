import { mkdir } from 'node:fs/promises'
import { dirname, isAbsolute } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { usableFile } from '#platform/node/index.ts'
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

export function pathOf(row: unknown): string | null {
  return isRecord(row) && typeof row.path === 'string' && isAbsolute(row.path) ? row.path : null
}

/** The row, while its file is still the one that was recorded. */
export async function usableRow(row: unknown): Promise<LedgerRow | null> {
  const path = pathOf(row)
  const file = path && (await usableFile(path))
  return path && file && isRecord(row) && row.bytes === file.size ? { path, bytes: file.size } : null
}
