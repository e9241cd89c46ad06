import { chmodSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

type Identified = { id: string }

export type Table<Row extends Identified> = {
  get(id: string): Row | undefined
  /** Oldest first. */
  all(): Row[]
  /** Adds or replaces a row; it is on disk when this returns. */
  put(row: Row): Row
  remove(id: string): void
  /** Batches writes: all rows that `work` puts go into one file at its end, for thousands at once. */
  together(work: () => void): void
}

/** `file` is the row's own file, if it has one; `shared`: a batch file holds an earlier state of the row. */
type Entry<Row> = { row: Row; file: string | null; shared: boolean }
/** A tombstone: keeps a removed row of a batch file from coming back. */
type Removed = Identified & { removed: true }

/** One file per row or batch of rows, numbered in their order of arrival. */
function openTable<Row extends Identified>(folder: string): Table<Row> {
  mkdirSync(folder, { recursive: true })
  const rows = new Map<string, Entry<Row>>()
  let last = 0
  /** The ids of the rows in the present batch. */
  let gathered: Set<string> | null = null
  for (const file of readdirSync(folder).sort()) {
    if (!file.endsWith('.json')) continue
    const content: Row | Removed | Row[] = JSON.parse(readFileSync(join(folder, file), 'utf8'))
    if (Array.isArray(content)) for (const row of content) rows.set(row.id, { row, file: null, shared: true })
    else if ('removed' in content) rows.delete(content.id)
    else rows.set(content.id, { row: content, file, shared: rows.get(content.id)?.shared ?? false })
    last = Number.parseInt(file, 10)
  }

  const nextFile = () => `${String(++last).padStart(9, '0')}.json`
  function write(file: string, content: Row | Removed | Row[]) {
    const part = join(folder, `${file}.part`)
    writeFileSync(part, JSON.stringify(content))
    renameSync(part, join(folder, file))
  }
  return {
    get: id => rows.get(id)?.row,
    all: () => [...rows.values()].map(({ row }) => row),
    put(row) {
      const known = rows.get(row.id)
      if (gathered && !known?.file) {
        gathered.add(row.id)
        rows.set(row.id, { row, file: null, shared: true })
        return row
      }
      const file = known?.file ?? nextFile()
      write(file, row)
      rows.set(row.id, { row, file, shared: known?.shared ?? false })
      return row
    },
    remove(id) {
      const entry = rows.get(id)
      if (!entry) return
      if (entry.shared) write(entry.file ?? nextFile(), { id, removed: true })
      else if (entry.file) rmSync(join(folder, entry.file), { force: true })
      rows.delete(id)
    },
    together(work) {
      gathered = new Set()
      try {
        work()
      } finally {
        const made = [...gathered].flatMap(id => rows.get(id)?.row ?? [])
        gathered = null
        if (made.length > 0) write(nextFile(), made)
      }
    },
  }
}

/** Tables on disk. They hold secrets, so the cloud's whole folder is closed to other users of the machine. */
export function createStore(cloudFolder: string) {
  mkdirSync(cloudFolder, { recursive: true })
  chmodSync(cloudFolder, 0o700)
  const folder = join(cloudFolder, 'records')
  const open = new Map<string, unknown>()
  return {
    /** The table of this name; repeated calls return the same one. */
    table<Row extends Identified>(name: string): Table<Row> {
      const table = (open.get(name) as Table<Row> | undefined) ?? openTable<Row>(join(folder, name))
      open.set(name, table)
      return table
    },
  }
}

export type Store = ReturnType<typeof createStore>
