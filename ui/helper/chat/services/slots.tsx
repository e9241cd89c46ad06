import { type ComponentType, createContext, Fragment, type ReactNode, useContext, useMemo } from 'react'
import type { Off } from '#common/agent/context.ts'
import { createStore, usePicked } from '#ui/kit/store.ts'
import type { PageContext, PageServices, SlotName, SlotPlace, SlotProps } from '../contract.ts'

// biome-ignore lint/suspicious/noExplicitAny: the registry holds components of all slots; `register` checks each
type Entry = { id: number; place: SlotPlace<any>; component: ComponentType<any> }
type Entries = readonly Entry[]
type SlotRegistry = ReturnType<typeof createSlotRegistry>

export function createSlotRegistry() {
  const store = createStore<{ entries: Entries }>({ entries: [] })
  let last = 0
  return {
    store,
    /** Registrations are removed when the module's context ends. */
    service: (caller: PageContext): PageServices['slots'] => ({
      register: (place, component) =>
        caller.effect((): Off => {
          const entry: Entry = { id: ++last, place, component }
          store.set({ entries: [...store.read().entries, entry] })
          return () => store.set({ entries: store.read().entries.filter(other => other !== entry) })
        }, `slot ${place.name}`),
      // All slots exist from the start.
      inject: (_name, callback) => caller.effect(callback as () => unknown),
    }),
  }
}

const Registry = createContext<SlotRegistry | null>(null)
export const SlotProvider = Registry.Provider

function useEntries(name: SlotName): Entries {
  const registry = useContext(Registry)
  if (!registry) throw new Error('Slots need their provider')
  const entries = usePicked(registry.store, state => state.entries)
  return useMemo(
    () =>
      entries
        .filter(({ place }) => place.name === name)
        .sort((one, other) => (one.place.order ?? 0) - (other.place.order ?? 0) || one.id - other.id),
    [entries, name],
  )
}

/** The registration to show: the one with the lowest priority; among equals, the latest. */
export const foremost = <One extends { place: Pick<SlotPlace, 'priority'> }>(
  entries: readonly One[],
): One | undefined =>
  entries.reduce<One | undefined>(
    (best, entry) => (best && (best.place.priority ?? 0) < (entry.place.priority ?? 0) ? best : entry),
    undefined,
  )

type SlotUse<Name extends SlotName> = { name: Name; props: SlotProps[Name]; slotKey?: string; otherwise?: ReactNode }

/** Renders the slot's foremost component. */
export function Slot<Name extends SlotName>({ name, props, slotKey, otherwise = null }: SlotUse<Name>) {
  const entry = foremost(useEntries(name).filter(({ place }) => place.key === slotKey))
  return entry ? <entry.component {...props} {...entry.place.inject?.()} /> : otherwise
}

/** Renders all components of a slot. */
export function Slots<Name extends SlotName>({ name, props }: { name: Name; props: SlotProps[Name] }) {
  return useEntries(name).map(entry => (
    <Fragment key={entry.place.id ?? entry.id}>
      <entry.component {...props} {...entry.place.inject?.()} />
    </Fragment>
  ))
}

/** The registrations of a slot, for example to list their labels. */
export const useSlotPlaces = (name: SlotName) =>
  useEntries(name).map(({ place, component, id }) => ({ id: place.id ?? String(id), place, Component: component }))
