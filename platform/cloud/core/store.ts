import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export type Table<Row extends { id: string }> = {
  get(id: string): Row | undefined
  /** Oldest first. */
  all(): Row[]
  /** Adds or replaces; on disk before it returns. */
  put(row: Row): Row
  remove(id: string): void
}

/** Records that outlive the process: a folder a table, a file a row, numbered in their order of arrival. */
export function createStore(folder: string) {
  return {
    table<Row extends { id: string }>(name: string): Table<Row> {
      const home = join(folder, name)
      mkdirSync(home, { recursive: true })
      const rows = new Map<string, { file: string; row: Row }>()
      let last = 0
      for (const file of readdirSync(home).sort()) {
        if (!file.endsWith('.json')) continue
        const row: Row = JSON.parse(readFileSync(join(home, file), 'utf8'))
        rows.set(row.id, { file, row })
        last = Number.parseInt(file, 10)
      }
      return {
        get: id => rows.get(id)?.row,
        all: () => [...rows.values()].map(({ row }) => row),
        put(row) {
          const file = rows.get(row.id)?.file ?? `${String(++last).padStart(9, '0')}.json`
          writeFileSync(join(home, `${file}.part`), JSON.stringify(row))
          renameSync(join(home, `${file}.part`), join(home, file))
          rows.set(row.id, { file, row })
          return row
        },
        remove(id) {
          const entry = rows.get(id)
          if (!entry) return
          rmSync(join(home, entry.file), { force: true })
          rows.delete(id)
        },
      }
    },
  }
}

export type Store = ReturnType<typeof createStore>
