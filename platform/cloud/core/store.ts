import { chmodSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

type Identified = { id: string }

export type Table<Row extends Identified> = {
  get(id: string): Row | undefined
  /** Oldest first. */
  all(): Row[]
  /** Adds or replaces; on disk before it returns. */
  put(row: Row): Row
  remove(id: string): void
}

/** One file a row, numbered in their order of arrival. */
function openTable<Row extends Identified>(folder: string): Table<Row> {
  mkdirSync(folder, { recursive: true })
  const rows = new Map<string, { file: string; row: Row }>()
  let last = 0
  for (const file of readdirSync(folder).sort()) {
    if (!file.endsWith('.json')) continue
    const row: Row = JSON.parse(readFileSync(join(folder, file), 'utf8'))
    rows.set(row.id, { file, row })
    last = Number.parseInt(file, 10)
  }
  return {
    get: id => rows.get(id)?.row,
    all: () => [...rows.values()].map(({ row }) => row),
    put(row) {
      const file = rows.get(row.id)?.file ?? `${String(++last).padStart(9, '0')}.json`
      const part = join(folder, `${file}.part`)
      writeFileSync(part, JSON.stringify(row))
      renameSync(part, join(folder, file))
      rows.set(row.id, { file, row })
      return row
    },
    remove(id) {
      const entry = rows.get(id)
      if (!entry) return
      rmSync(join(folder, entry.file), { force: true })
      rows.delete(id)
    },
  }
}

/** Records that outlive the process. They hold secrets, so the cloud's whole folder is closed to other users. */
export function createStore(cloudFolder: string) {
  mkdirSync(cloudFolder, { recursive: true })
  chmodSync(cloudFolder, 0o700)
  const folder = join(cloudFolder, 'records')
  const open = new Map<string, unknown>()
  return {
    /** The table of this name, the same one for everybody who asks. */
    table<Row extends Identified>(name: string): Table<Row> {
      const table = (open.get(name) as Table<Row> | undefined) ?? openTable<Row>(join(folder, name))
      open.set(name, table)
      return table
    },
  }
}

export type Store = ReturnType<typeof createStore>
