import { useSyncExternalStore } from 'react'

export type Store<State> = ReturnType<typeof createStore<State>>

/** State outside the components, which plain functions change; `useStore` subscribes a component to it. */
export function createStore<State>(initial: State) {
  let state = initial
  const listeners = new Set<() => void>()
  return {
    read: () => state,
    set(change: Partial<State>) {
      state = { ...state, ...change }
      for (const listener of listeners) listener()
    },
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

/** Resolves once the state satisfies `fits`. */
export const whenState = <State>(store: Store<State>, fits: (state: State) => boolean) =>
  new Promise<void>(resolve => {
    const look = () => {
      if (!fits(store.read())) return
      stop()
      resolve()
    }
    const stop = store.subscribe(look)
    look()
  })

export const useStore = <State>(store: Store<State>): State => useSyncExternalStore(store.subscribe, store.read)

/**
 * Subscribes to one value of a store, so that the component renders only when it changes. `pick` must return the same
 * value for the same state.
 */
export const usePicked = <State, Value>(store: Store<State>, pick: (state: State) => Value): Value =>
  useSyncExternalStore(store.subscribe, () => pick(store.read()))
