/*
 * Keeps the registered presets by id and mounts the enabled plugins of each in a child scope as
 * soon as it is registered. Registering doesn't wait for the mount: its promise goes into
 * `starting` and its error into `failures`, and `ready` drains both. The three collections are
 * shared by all callers of the service, so an id can be held only once.
 */
import type { Mounted } from '#common/agent/context.ts'
import type { AgentPreset, HostContext, HostServices, PresetRow } from '../contract.ts'
import { whenStarted } from './loader.ts'
import type { Packages } from './packages.ts'
import type { Settings } from './settings.ts'

type Leaf = Extract<PresetRow, { name: string }>

function* enabled(rows: readonly PresetRow[]): Iterable<Leaf> {
  for (const row of rows) {
    // This check comes before the descent, so a disabled group drops all rows below it, even
    // enabled ones.
    if (row.disabled) continue
    if ('plugins' in row) yield* enabled(row.plugins)
    else yield row
  }
}

/** The registry of presets, the kinds of agents. A preset's plugins are mounted once, in a scope for its own agents. */
export function createPresets({ packages, settings }: { packages: Packages; settings: Settings }) {
  const presets = new Map<string, AgentPreset>()
  const starting = new Set<Promise<void>>()
  const failures: unknown[] = []

  async function mount(scope: HostContext, preset: AgentPreset) {
    const mounted = await Promise.all(
      [...enabled(preset.plugins)].map(async (row): Promise<[Leaf, Mounted]> => {
        const module = await packages.load(row.name)
        const config = settings.defaults(module.Config, row.config)
        return [row, scope.plugin(module, config, { preset: preset.id })]
      }),
    )
    await Promise.all(mounted.map(([row, { ready }]) => whenStarted(`${preset.id}/${row.id}`, ready)))
  }

  return {
    service: (caller: HostContext): HostServices['agentPresets'] => ({
      register: preset =>
        caller.effect(() => {
          if (presets.has(preset.id)) throw new Error(`The preset ${preset.id} is registered already`)
          presets.set(preset.id, preset)
          const scope = caller.child({ preset: preset.id })
          // The error is caught here, so `ready` itself doesn't reject. The `finally` callback
          // runs only after this synchronous block, when `ready` is assigned and already in the
          // set.
          const ready = mount(scope, preset)
            .catch(error => void failures.push(error))
            .finally(() => starting.delete(ready))
          starting.add(ready)
          return () => {
            presets.delete(preset.id)
            return scope.dispose()
          }
        }, `preset ${preset.id}`),
    }),
    has: (id: string) => presets.has(id),
    list: () => [...presets.values()].sort((a, b) => a.order - b.order),
    rows: ({ plugins }: AgentPreset) => [...enabled(plugins)],
    /** Waits until all registered presets have started; rejects with the first failure. */
    ready: async () => {
      // Loops because another preset may be registered during the wait.
      while (starting.size) await Promise.all(starting)
      // Emptying the list keeps a failure from being thrown again at the next call.
      const [first] = failures.splice(0)
      if (first) throw first
    },
  }
}

export type Presets = ReturnType<typeof createPresets>
