/**
 * The plugin context of the agent runtime, in the host process and in its page. It holds services by name and event
 * handlers; everything that is registered through a context is removed when that context ends.
 */

export type Off = () => void

/** A plugin module. `apply` may be asynchronous; its failure rejects the mounting. */
export type Plugin<Services extends object, Events extends object, Config = unknown> = {
  name?: string
  /** Services that `apply` needs: it runs once they all exist. */
  inject?: readonly (keyof Services & string)[]
  Config?: ConfigShape
  apply(ctx: Context<Services, Events>, config: Config): unknown
}

/** A plugin as a class: it receives the context and its settings, and registers itself as a service. */
type PluginClass<Services extends object, Events extends object, Config = unknown> = {
  new (ctx: Context<Services, Events>, config: Config): object
  inject?: readonly (keyof Services & string)[]
}

export type ConfigField = {
  type: 'text' | 'number' | 'boolean' | 'credential' | 'record'
  default?: unknown
  enum?: readonly unknown[]
  hidden?: boolean
  label?: string
}
export type ConfigShape = Record<string, ConfigField>

export type Mounted = { ready: Promise<void>; dispose(): Promise<void> }

type Handler = (...args: never[]) => unknown
type Provided = { make(caller: Context<object, object>): unknown; made: WeakMap<object, unknown> }

type Shared = {
  services: Map<string, Provided>
  events: Map<string, { owner: Context<object, object>; handler: Handler }[]>
  /** Called whenever a service is added or removed. */
  watchers: Set<() => void>
}

export class Context<Services extends object, Events extends object> {
  private readonly cleanups: { label: string; run: () => unknown }[] = []
  private ended = false
  private readonly shared: Shared
  /** The agent preset that this context's registrations apply to; null means all. */
  readonly preset: string | null
  /** The id of the profile entry that mounted the plugin. */
  readonly entry: string | null

  private constructor(shared: Shared, preset: string | null, entry: string | null) {
    this.shared = shared
    this.preset = preset
    this.entry = entry
  }

  static root<Services extends object, Events extends object>(): Context<Services, Events> {
    return new Context({ services: new Map(), events: new Map(), watchers: new Set() }, null, null)
  }

  get active(): boolean {
    return !this.ended
  }

  /** A context that ends together with this one, or earlier by its own `dispose`. */
  child(options: { preset?: string; entry?: string } = {}): Context<Services, Events> {
    const made = new Context<Services, Events>(this.shared, options.preset ?? this.preset, options.entry ?? this.entry)
    if (this.ended) made.ended = true
    else {
      const entry = { label: 'child', run: () => made.dispose() }
      this.cleanups.push(entry)
      made.cleanups.push({ label: 'parent', run: () => this.forget(entry) })
    }
    return made
  }

  /** Runs `setup` now, and the function that it returns when this context ends. */
  effect(setup: () => unknown, label = 'effect'): Off {
    if (this.ended) return () => {}
    const cleanup = setup()
    if (typeof cleanup !== 'function') return () => {}
    let done = false
    const entry = {
      label,
      run: () => {
        if (done) return
        done = true
        cleanup()
      },
    }
    this.cleanups.push(entry)
    return () => {
      this.forget(entry)
      entry.run()
    }
  }

  private forget(entry: { label: string; run: () => unknown }) {
    const at = this.cleanups.indexOf(entry)
    if (at >= 0) this.cleanups.splice(at, 1)
  }

  /** Registers a service. `make` runs once for each calling context, so the service knows who uses it. */
  provide<Name extends keyof Services & string>(
    name: Name,
    make: (caller: Context<Services, Events>) => Services[Name],
  ): Off {
    const provided: Provided = { make: make as unknown as Provided['make'], made: new WeakMap() }
    return this.effect(() => {
      this.shared.services.set(name, provided)
      this.tell()
      return () => {
        if (this.shared.services.get(name) !== provided) return
        this.shared.services.delete(name)
        this.tell()
      }
    }, `service ${name}`)
  }

  private tell() {
    for (const watcher of [...this.shared.watchers]) watcher()
  }

  get<Name extends keyof Services & string>(name: Name): Services[Name] | undefined {
    const provided = this.shared.services.get(name)
    if (!provided) return undefined
    const self = this as unknown as Context<object, object>
    if (!provided.made.has(self)) provided.made.set(self, provided.make(self))
    return provided.made.get(self) as Services[Name]
  }

  /** Gets a service that must exist, for example after `inject`. */
  use<Name extends keyof Services & string>(name: Name): Services[Name] {
    const service = this.get(name)
    if (service === undefined) throw new Error(`Service ${name} is missing`)
    return service
  }

  /**
   * Runs the callback in a child context as soon as all these services exist. The child ends when one of them goes, and
   * a new one starts when it is back.
   */
  inject(names: readonly (keyof Services & string)[], callback: (ctx: Context<Services, Events>) => void): Off {
    let scope: Context<Services, Events> | null = null
    const look = () => {
      const complete = names.every(name => this.shared.services.has(name))
      if (complete && !scope) {
        scope = this.child()
        callback(scope)
      } else if (!complete && scope) {
        void scope.dispose()
        scope = null
      }
    }
    return this.effect(
      () => {
        this.shared.watchers.add(look)
        look()
        return () => {
          this.shared.watchers.delete(look)
          void scope?.dispose()
        }
      },
      `inject ${names.join(', ')}`,
    )
  }

  /** Mounts a plugin in a child context. `ready` settles when the plugin has started. */
  plugin<Config>(
    module: Plugin<Services, Events, Config>,
    config: Config,
    options?: { preset?: string; entry?: string },
  ): Mounted
  plugin<Config>(
    module: PluginClass<Services, Events, Config>,
    config?: Config,
    options?: { preset?: string; entry?: string },
  ): Mounted
  plugin<Config>(
    module: Plugin<Services, Events, Config> | PluginClass<Services, Events, Config>,
    config: Config,
    options: { preset?: string; entry?: string } = {},
  ): Mounted {
    const scope = this.child(options)
    const ready = new Promise<void>((resolve, reject) => {
      const start = (ctx: Context<Services, Events>) => {
        Promise.resolve()
          .then(() => (typeof module === 'function' ? void new module(ctx, config) : module.apply(ctx, config)))
          .then(() => resolve(), reject)
      }
      if (module.inject?.length) scope.inject(module.inject, start)
      else start(scope)
    })
    // Callers may ignore `ready`: its rejection must not end the process as an unhandled one.
    ready.catch(() => {})
    return { ready, dispose: () => scope.dispose() }
  }

  on<Name extends keyof Events & string>(name: Name, handler: Events[Name]): Off {
    const entry = { owner: this as unknown as Context<object, object>, handler: handler as Handler }
    return this.effect(() => {
      const list = this.shared.events.get(name) ?? []
      this.shared.events.set(name, [...list, entry])
      return () =>
        this.shared.events.set(
          name,
          (this.shared.events.get(name) ?? []).filter(other => other !== entry),
        )
    }, `event ${name}`)
  }

  /** The handlers of an event in order of registration. With a preset, only those that apply to its agents. */
  handlers<Name extends keyof Events & string>(name: Name, preset: string | null = null): Events[Name][] {
    return (this.shared.events.get(name) ?? [])
      .filter(({ owner }) => owner.preset === null || owner.preset === preset)
      .map(({ handler }) => handler as unknown as Events[Name])
  }

  /**
   * Runs all clean-ups, the newest first. A failing one doesn't stop the others; the first failure is thrown at the
   * end.
   */
  async dispose(): Promise<void> {
    if (this.ended) return
    this.ended = true
    const failures: unknown[] = []
    for (const { run } of this.cleanups.splice(0).reverse()) {
      try {
        const running = run()
        // Synchronous clean-ups run in one go, so that no other code sees a half-ended context.
        if (running instanceof Promise) await running
      } catch (failure) {
        failures.push(failure)
      }
    }
    if (failures.length) throw failures[0]
  }
}
