/*
 * Keeps versioned records per owner in one table of the store. `save` checks the expected version
 * against the stored one before it writes the next, while `get` and `list` hand out the bare
 * values.
 */
import type { PlainRecord } from '#common/checks.ts'
import { checkVersion } from './route.ts'
import type { Store } from './store.ts'

type Versioned = { id: string; version: number }

/** Small records that several devices of an account edit. A change made on an older version is refused. */
export function createVersioned<Value extends Versioned>(store: Store, name: string) {
  const rows = store.table<{ id: string; owner: string; value: Value }>(name)
  const place = (owner: string, id: string) => `${owner}:${id}`
  const get = (owner: string, id: string) => rows.get(place(owner, id))?.value
  return {
    get,
    list: (owner: string) => ({ items: rows.all().flatMap(row => (row.owner === owner ? row.value : [])) }),
    save(owner: string, id: string, { expected_version: expected, ...members }: PlainRecord) {
      // A record that doesn't exist yet counts as version 0, so its first save stores version 1.
      const version = get(owner, id)?.version ?? 0
      checkVersion(expected, version)
      // `id` and `version` come after the members, so a body can't set them.
      const value = { ...members, id, version: version + 1 } as Value
      return rows.put({ id: place(owner, id), owner, value }).value
    },
    remove: (owner: string, id: string) => rows.remove(place(owner, id)),
  }
}
