/*
 * Keeps the chosen portrait in a store that the views read, and in the host's settings. `load` has
 * to succeed before `select` accepts anything, and both report their outcome through the same
 * store. After the context has ended, the store no longer changes.
 */
import { createStore } from '../../../kit/store.ts'
import type { PageContext } from '../../chat/contract.ts'
import type { Appearances } from './filled-in.ts'

const NAMESPACE = 'morvia-brand'

type AppearanceState = {
  id: string
  ready: boolean
  saving: boolean
  /** Also the key of the displayed text. */
  error: 'loadFailed' | 'failed' | null
}

/** The helper's chosen portrait. Stored in the host's settings, as the page's origin changes at each start. */
export function createAppearance(ctx: PageContext, appearances: Appearances) {
  const isKnown = (id: unknown): id is string => appearances.items.some(item => item.id === id)
  const store = createStore<AppearanceState>({ id: appearances.default, ready: false, saving: false, error: null })
  const publish = (change: Partial<AppearanceState>) => {
    if (ctx.active) store.set(change)
  }
  const { settings } = ctx.use('remote')

  async function load(): Promise<void> {
    publish({ ready: false, error: null })
    try {
      const described = await settings.describe()
      if (!described.ok) throw new Error(described.error.code)
      const row = described.value.namespaces.find(({ ns }) => ns === NAMESPACE)
      if (!row) throw new Error('The settings are missing')
      const { appearance } = row.value
      // A stored id that is no longer among the items shows the default; the stored value itself
      // stays as it is.
      publish({ id: isKnown(appearance) ? appearance : appearances.default, ready: true })
    } catch (failure) {
      console.warn('Morvia appearance settings:', failure)
      // `ready` stays false here, so `select` refuses until another `load` succeeds.
      publish({ error: 'loadFailed' })
    }
  }

  /** Saves a choice, one at a time; resolves to whether it was stored. */
  async function select(id: string): Promise<boolean> {
    const { ready, saving } = store.read()
    // Nothing is awaited between this check and setting `saving`, so two calls can't both pass.
    if (!ctx.active || !isKnown(id) || !ready || saving) return false
    publish({ saving: true, error: null })
    const stored = await settings.update(NAMESPACE, { appearance: id }).then(
      ({ ok }) => ok,
      () => false,
    )
    // The id changes only after the host has stored it, so a failure needs no rollback.
    publish(stored ? { id, saving: false } : { saving: false, error: 'failed' })
    // False also if the context ended meanwhile, even though the host has the new value.
    return stored && ctx.active
  }

  return { store, load, select }
}

export type AppearanceControl = ReturnType<typeof createAppearance>
