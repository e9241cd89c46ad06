import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { parse } from 'yaml'
import type { Mounted } from '#common/agent/context.ts'
import { isRecord } from '#common/checks.ts'
import { Failure, messageOf } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { within } from '#common/waiting.ts'
import { writeAtomic } from '#platform/node/index.ts'
import type { HostContext, HostServices, ProfileManifest } from '../contract.ts'
import { RemoteError } from '../remote.ts'
import type { Packages } from './packages.ts'
import type { Settings } from './settings.ts'

/** One plugin of the profile, mounted in the order of the list. */
export type Entry = { options: { id: string; name: string; config?: unknown }; disabled: boolean }

type Row = { insert?: unknown; id?: unknown; disabled?: unknown; config?: unknown }

const merged = (old: unknown, more: unknown) => (isRecord(old) && isRecord(more) ? { ...old, ...more } : more)

/** Applies a patch to the entries: rows `{insert: [{id, name, config?}]}` or `{id, disabled?, config?}`. */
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

/** Only a plugin that waits for a missing service takes this long. */
const LONGEST_START_MS = 30_000

/** Waits for a plugin's start; the failure names its entry. */
export async function whenStarted(id: string, ready: Promise<void>): Promise<void> {
  try {
    await within(LONGEST_START_MS, ready, () => new Error('a service that it needs is missing'))
  } catch (error) {
    throw new Error(`The plugin ${id} did not start: ${messageOf(error)}`, { cause: error })
  }
}

export const manifestFile = 'profile.json'

async function readManifest(folder: string): Promise<ProfileManifest & Record<string, unknown>> {
  const manifest: unknown = JSON.parse(await readFile(join(folder, manifestFile), 'utf8'))
  if (!isRecord(manifest)) throw new Error(`${manifestFile} is damaged`)
  return manifest
}

/**
 * Mounts the plugins of a profile: the base entries, changed by the patch of each enabled bundle, then by the patch
 * files. A plugin that doesn't start fails the host's start.
 */
export function createLoader({
  root,
  folder,
  base,
  patchFiles,
  packages,
  settings,
  presetsReady,
  report,
}: {
  root: HostContext
  folder: string
  base: readonly Entry['options'][]
  patchFiles: readonly string[]
  packages: Packages
  settings: Settings
  /** Settles when the presets that plugins have registered are started, too. */
  presetsReady(): Promise<void>
  report(message: string): void
}) {
  const inOrder = serialQueue()
  const mounted = new Map<string, Mounted>()
  let entries: Entry[] = []

  async function compose(bundles: readonly string[]): Promise<Entry[]> {
    let composed: Entry[] = base.map(options => ({ options, disabled: false }))
    for (const name of bundles) {
      const patch = await packages.patch(name)
      if (patch === null) report(`The bundle ${name} is not there`)
      else composed = patched(composed, parse(patch), name)
    }
    for (const file of patchFiles) composed = patched(composed, parse(await readFile(file, 'utf8')), file)
    return composed
  }

  async function mount({ options: { id, name, config } }: Entry): Promise<() => Promise<void>> {
    const module = await packages.load(name)
    const value = module.Config ? settings.open(id, module.Config, config) : config
    const running = root.plugin(module, value, { entry: id })
    mounted.set(id, running)
    return () => whenStarted(id, running.ready)
  }

  /** Stops removed plugins and starts new ones; the others keep running. */
  async function apply(wanted: Entry[]) {
    const active = wanted.filter(({ disabled }) => !disabled)
    const ids = new Set(active.map(({ options }) => options.id))
    for (const [id, running] of mounted) {
      if (ids.has(id)) continue
      mounted.delete(id)
      settings.close(id)
      await running.dispose()
    }
    entries = wanted
    const started: (() => Promise<void>)[] = []
    for (const entry of active) if (!mounted.has(entry.options.id)) started.push(await mount(entry))
    await Promise.all(started.map(ready => ready()))
    await presetsReady()
  }

  const bundlesOf = ({ vav }: ProfileManifest) => vav?.profile?.bundles ?? []

  return {
    service: (): HostServices['loader'] => ({
      get entries() {
        return entries
      },
    }),
    start: async () => apply(await compose(bundlesOf(await readManifest(folder)))),

    /** Switches a bundle on or off, now and for later starts. */
    enable: (name: string, on: boolean) =>
      inOrder(async () => {
        const manifest = await readManifest(folder)
        const bundles = bundlesOf(manifest)
        if (!on && !bundles.includes(name)) return
        if (on && (await packages.patch(name)) === null) throw new RemoteError('plugin/not-found', '没有找到这个插件')
        const next = on ? [...new Set([...bundles, name])] : bundles.filter(other => other !== name)
        const before = entries
        try {
          await apply(await compose(next))
        } catch (cause) {
          // Not stored: the bundle would fail every later start of the host.
          await apply(before)
          throw new Failure('这个插件没有启动成功，仍保持原来的状态', { cause })
        }
        const vav = { ...manifest.vav, profile: { ...manifest.vav?.profile, bundles: next } }
        await writeAtomic(join(folder, manifestFile), `${JSON.stringify({ ...manifest, vav }, null, 2)}\n`)
      }),

    /** The profile's bundles, enabled or not, without those that hide themselves. */
    async bundles() {
      const manifest = await readManifest(folder)
      const on = bundlesOf(manifest)
      // The installed packages first, whose order no switch changes.
      const names = new Set([...Object.keys(manifest.dependencies ?? {}), ...on])
      const found = await Promise.all(
        [...names].map(async name => {
          const patch = await packages.patch(name)
          if (patch === null) return []
          const ids = patched([], parse(patch), name).map(({ options }) => options.id)
          if (!ids.every(settings.listed)) return []
          return [{ moduleName: name, enabled: on.includes(name), meta: await packages.texts(name) }]
        }),
      )
      return found.flat()
    },

    /** The page modules of all enabled plugins as one script: requests through a phone's relay are slow. */
    async pageModules(): Promise<string> {
      const names = entries.filter(({ disabled }) => !disabled).map(({ options }) => options.name)
      return (await Promise.all([...new Set(names)].map(packages.client))).filter(Boolean).join('\n')
    },
  }
}

export type Loader = ReturnType<typeof createLoader>
