import type { ConfigField, ConfigShape } from '#common/agent/context.ts'
import type { SettingsRow } from '#common/agent/wire.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { serialQueue } from '#common/queues.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'
import type { HostContext, HostServices } from '../contract.ts'
import { RemoteError } from '../remote.ts'

const sorts: Record<ConfigField['type'], (value: unknown) => boolean> = {
  text: value => typeof value === 'string',
  credential: value => typeof value === 'string',
  number: value => typeof value === 'number' && Number.isFinite(value),
  boolean: value => typeof value === 'boolean',
  record: isRecord,
}

const fits = (field: ConfigField, value: unknown) =>
  sorts[field.type](value) && (!field.enum || field.enum.includes(value))

const defaultsOf = (shape: ConfigShape): PlainRecord =>
  Object.fromEntries(
    Object.entries(shape).flatMap(([name, field]) => ('default' in field ? [[name, field.default]] : [])),
  )

type Held = { shape: ConfigShape; value: PlainRecord; own: PlainRecord }

/**
 * The stored settings of the profile's plugins. Each plugin gets one record, updated in place, so that it always reads
 * the current values.
 */
export async function createSettings(path: string) {
  const file = storedFile(path, { name: '生意帮手的设置', parse: parseRecord, copy: 'same', anew: '已恢复为默认设置' })
  const kept: PlainRecord = (await file.read()) ?? {}
  const rows = new Map<string, Held>()
  /** Entries that hide themselves on the plugins tab. */
  const hidden = new Set<string>()
  /** Serialises the writes: each holds all settings, so parallel ones would lose changes. */
  const inOrder = serialQueue()

  const service = (caller: HostContext): HostServices['settings'] => ({
    describe: () =>
      [...rows].map(
        ([id, { shape, value }]): SettingsRow => ({
          ns: id,
          id,
          label: id,
          value: { ...value },
          fields: Object.fromEntries(
            Object.entries(shape).map(([name, { type, label, enum: choices, hidden }]) => [
              name,
              { type, label, enum: choices, hidden },
            ]),
          ),
        }),
      ),
    async update(ns, patch) {
      const row = rows.get(ns)
      if (!row) throw new RemoteError('settings/not-found', '没有找到这项设置')
      for (const [name, value] of Object.entries(patch)) {
        const field = Object.hasOwn(row.shape, name) ? row.shape[name] : undefined
        if (!field || !fits(field, value)) throw new RemoteError('settings/invalid', '设置的值无效')
      }
      await inOrder(async () => {
        const own = { ...row.own, ...patch }
        await file.write(JSON.stringify({ ...kept, [ns]: own }, null, 2))
        kept[ns] = own
        row.own = own
        Object.assign(row.value, patch)
      })
    },
    configure({ auto }) {
      if (!caller.entry) return
      if (auto) hidden.delete(caller.entry)
      else hidden.add(caller.entry)
    },
  })

  return {
    service,
    /** The configuration of a plugin whose settings aren't stored: its defaults and what the profile gives. */
    defaults: (shape: ConfigShape | undefined, given: unknown): unknown =>
      shape ? { ...defaultsOf(shape), ...(isRecord(given) ? given : {}) } : given,
    /** The settings of an entry: its defaults, overridden by the profile, then by the user. */
    open(id: string, shape: ConfigShape, given: unknown): PlainRecord {
      const saved = kept[id]
      const own = Object.fromEntries(
        Object.entries(isRecord(saved) ? saved : {}).filter(([name, value]) => {
          const field = Object.hasOwn(shape, name) ? shape[name] : undefined
          return field && fits(field, value)
        }),
      )
      const value = { ...defaultsOf(shape), ...(isRecord(given) ? given : {}), ...own }
      rows.set(id, { shape, value, own })
      return value
    },
    close: (id: string) => void rows.delete(id),
    /** Whether an entry is shown on the plugins tab. */
    listed: (id: string) => !hidden.has(id),
  }
}

export type Settings = Awaited<ReturnType<typeof createSettings>>

const LONGEST_KEY = 4096

/** The user's own API keys, in a file that only its owner can read. They are never sent to a page. */
export function createCredentials(path: string): HostServices['credentials'] {
  const inOrder = serialQueue()
  const file = storedFile(path, {
    name: '自己的 API key',
    parse: parseRecord,
    copy: 'same',
    anew: '需要重新填写',
  })
  const read = async () => (await file.read()) ?? {}
  async function resolve(ref: string): Promise<string | undefined> {
    const stored = await read()
    const key = Object.hasOwn(stored, ref) ? stored[ref] : undefined
    return typeof key === 'string' && key ? key : undefined
  }
  return {
    resolve,
    describe: async ref => ({ configured: (await resolve(ref)) !== undefined }),
    set: (ref, key) =>
      inOrder(async () => {
        if (!/^[\w.-]{1,80}$/.test(ref) || key.length > LONGEST_KEY)
          throw new RemoteError('credential/invalid', 'API key 无效')
        const { [ref]: _, ...others } = await read()
        await file.write(JSON.stringify(key.trim() ? { ...others, [ref]: key.trim() } : others))
      }),
  }
}
