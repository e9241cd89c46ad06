import { mkdir } from 'node:fs/promises'
import { dirname, isAbsolute } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { readTextIfExists, usableFile, writeAtomic } from '#platform/node/index.ts'

/** Where a result lies on this machine, and its size when it was recorded. */
export type LedgerRow = { path: string; bytes: number }

/** Rows by "<owner>:<result>", as the file has them: each is checked when it is used. */
export type DownloadLedger = Record<string, unknown>

/** The stored rows; `damaged` when the file holds something else. Fails when it can't be read. */
export async function readLedger(file: string): Promise<{ rows: DownloadLedger; damaged: boolean }> {
  const text = await readTextIfExists(file)
  const rows = text === null ? {} : parsed(text)
  return isRecord(rows) ? { rows, damaged: false } : { rows: {}, damaged: true }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/**
 * Changes the stored rows. A ledger that can't be read now may be whole at the next try, so the update fails and leaves
 * it alone; a damaged one is set aside.
 */
export async function updateLedger(file: string, change: (rows: DownloadLedger) => void): Promise<void> {
  const { rows, damaged } = await readLedger(file)
  change(rows)
  await mkdir(dirname(file), { recursive: true })
  await writeAtomic(file, JSON.stringify(rows), { shared: true, damaged })
}

/** The rows for an answer that may do without them: a ledger that can't be read counts as empty. */
export async function knownRows(file: string): Promise<DownloadLedger> {
  const { rows } = await readLedger(file).catch(() => ({ rows: {} }))
  return rows
}

export function pathOf(row: unknown): string | null {
  return isRecord(row) && typeof row.path === 'string' && isAbsolute(row.path) ? row.path : null
}

/** The row, while its file is still the one that was recorded. */
export async function usableRow(row: unknown): Promise<LedgerRow | null> {
  const path = pathOf(row)
  const file = path && (await usableFile(path))
  return path && file && isRecord(row) && row.bytes === file.size ? { path, bytes: file.size } : null
}
