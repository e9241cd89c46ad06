/*
 * Builds modules from their factories, then starts those that no factory has required. All are
 * built first, because a later factory may still require an earlier module, which must then be
 * left to it.
 */
import * as React from 'react'
import * as jsx from 'react/jsx-runtime'
import * as dom from 'react-dom'
import { libraryIds, type ModuleEntry, type PageContext, type PageModule } from '../contract.ts'
import * as primitives from '../primitives.ts'

const libraries: Record<string, unknown> = {
  [libraryIds.react]: React,
  [libraryIds.jsx]: jsx,
  [libraryIds.dom]: dom,
  [libraryIds.primitives]: primitives,
}

/** Resolves and starts the registered modules. */
export function createModuleLoader(entries: ReadonlyMap<string, ModuleEntry>) {
  const made = new Map<string, PageModule>()
  const required = new Set<string>()

  function exportsOf(id: string): unknown {
    if (id in libraries) return libraries[id]
    const entry = entries.get(id)
    if (!entry) throw new Error(`No module ${id}`)
    // Everyone who requires a module gets the same object. A factory that throws leaves nothing in
    // `made`, so `start` has nothing to run for it.
    const known = made.get(id)
    if (known) return known
    const module = entry.factory(wanted => {
      required.add(wanted)
      return exportsOf(wanted)
    })
    made.set(id, module)
    return module
  }

  return {
    require: exportsOf,
    /** Starts all modules. One that fails is logged and skipped. */
    async start(ctx: PageContext) {
      const report = (id: string) => (failure: unknown) => console.error(`Module ${id}:`, failure)
      for (const id of entries.keys()) {
        try {
          exportsOf(id)
        } catch (failure) {
          report(id)(failure)
        }
      }
      for (const [id, { inject, apply }] of made) {
        // A required module is installed by the one that required it, perhaps with altered
        // services; starting it here too would register its components twice. Failures while
        // starting arrive through `ready`, not as exceptions.
        if (apply && !required.has(id)) ctx.plugin({ inject, apply }, undefined).ready.catch(report(id))
      }
      // Modules start asynchronously: waits, so that the first render includes their components.
      await new Promise(resolve => setTimeout(resolve))
    },
  }
}
