import { parse } from 'yaml'
import { isRecord } from '#common/checks.ts'

/** One plugin of the profile: what the loader mounts, in this order. */
export type Entry = { options: { id: string; name: string; config?: unknown }; disabled: boolean }

type Row = { insert?: unknown; id?: unknown; disabled?: unknown; config?: unknown }

const merged = (old: unknown, more: unknown) => (isRecord(old) && isRecord(more) ? { ...old, ...more } : more)

/** Lays a patch over the entries: rows `{insert: [{id, name, config?}]}` or `{id, disabled?, config?}`. */
export function patched(entries: readonly Entry[], patch: unknown, source: string): Entry[] {
  if (patch === null || patch === undefined) return [...entries]
  if (!Array.isArray(patch)) throw new Error(`${source} is not a list of rows`)
  const result = entries.map(entry => ({ ...entry, options: { ...entry.options } }))
  for (const row of patch as Row[]) {
    if (Array.isArray(row.insert)) {
      for (const added of row.insert as unknown[]) {
        if (!isRecord(added) || typeof added.id !== 'string' || typeof added.name !== 'string')
          throw new Error(`${source} inserts an entry without id or name`)
        const { id, name, config, disabled } = added
        if (result.some(({ options }) => options.id === id)) throw new Error(`${source} inserts ${id} a second time`)
        result.push({ options: { id, name, config }, disabled: disabled === true })
      }
      continue
    }
    const entry = result.find(({ options }) => options.id === row.id)
    // The plugin may belong to a bundle that is switched off.
    if (!entry) continue
    if (typeof row.disabled === 'boolean') entry.disabled = row.disabled
    if (row.config !== undefined) entry.options.config = merged(entry.options.config, row.config)
  }
  return result
}

export const parsePatch = (text: string): unknown => parse(text)
