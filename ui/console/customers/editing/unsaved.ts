import { useEffect } from 'react'
import type { Customer } from '#common/console/customers.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { accountMemory } from '../../shared/requests/use-pending-request.ts'

/** A change of a customer that can be made again, of the customer as they are by then. */
export type Change<Body> = {
  /** Tries of the same change have the same id: the newest one counts. */
  id: string
  /** What of the customer it changes: the key of a field, or the tags. */
  part: string
  /** As the user reads it. */
  what: string
  /** Null where the customer has it already. */
  of(customer: Customer): Body | null
}

type Unsaved = { customerId: string; change: Change<object> }

/** What has failed waits with its customer: the agent has turned to another one long before the answer comes. */
const unsaved = accountMemory(scope => ({ scope, store: createStore<{ all: readonly Unsaved[] }>({ all: [] }) }))

export type UnsavedChanges = ReturnType<typeof unsavedChanges>

/** Those of the account that is signed in now, also for work that ends later. */
export function unsavedChanges() {
  const { scope, store } = unsaved()
  const without = (customerId: string, id: string) =>
    store.read().all.filter(each => each.customerId !== customerId || each.change.id !== id)
  return {
    scope,
    store,
    keep: (customerId: string, change: Change<object>) =>
      store.set({ all: [...without(customerId, change.id), { customerId, change }] }),
    drop: (customerId: string, id: string) => store.set({ all: without(customerId, id) }),
  }
}

/** The changes of this customer that were never stored; one that has arrived after all is forgotten. */
export function useUnsaved<Body extends object>({ store, drop }: UnsavedChanges, customer: Customer) {
  const own = useStore(store).all.filter(({ customerId }) => customerId === customer.id)
  const arrived = own.find(({ change }) => change.of(customer) === null)
  useEffect(() => {
    if (arrived) drop(customer.id, arrived.change.id)
  })
  return own.filter(each => each !== arrived).map(({ change }) => change as Change<Body>)
}
