import { useEffect, useState } from 'react'
import { isRecord } from '#common/checks.ts'
import type { Customer } from '#common/console/customers.ts'
import { Failure } from '#common/failure.ts'
import { type SerialQueue, serialQueue } from '#common/queues.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { customerRequest, type OutcomeRule, workspaceScopeKey } from '../../shared/requests/request.ts'
import { accountMemory, tellWhenBack, usePendingRequest } from '../../shared/requests/use-pending-request.ts'
import type { FieldValue } from './values.ts'

/** The step of the customer's version that a change of one part has made. */
type Step = { part: string; from: number; to: number }

const customers = accountMemory(() => new Map<string, { inOrder: SerialQueue; steps: Step[] }>())

/**
 * Serialises changes of a customer. A phone number and a tag that are changed in quick succession are both based on the
 * version on the screen, so the cloud would refuse the second one as if a colleague had been faster. `write` therefore
 * gets the version that our own changes of other parts have led to. Changes of the same part keep their own version,
 * since the new value was derived from the old one.
 */
export async function changeInOrder(
  { id, part, version }: { id: string; part: string; version: number },
  write: (version: number) => Promise<unknown>,
): Promise<void> {
  const scope = workspaceScopeKey()
  const all = customers()
  const own = all.get(id) ?? { inOrder: serialQueue(), steps: [] }
  all.set(id, own)
  await own.inOrder(async () => {
    if (workspaceScopeKey() !== scope)
      throw new Failure('登录账号已变化', { code: 'AUTH_SESSION_CHANGED', status: 401 })
    const from = own.steps.reduce((now, step) => (step.from === now && step.part !== part ? step.to : now), version)
    const stored = await write(from)
    if (isRecord(stored) && stored.id === id && typeof stored.version === 'number')
      own.steps.push({ part, from, to: stored.version })
  })
}

/** A change of a customer that can be applied again to the customer's newest record. */
export type Change<Body> = {
  /** Identifies the change across retries: the newest one counts. */
  id: string
  /** The changed part of the customer: the key of a field, or the tags. */
  part: string
  /** A description for the user. */
  what: string
  /** Null if the customer has the new value already. */
  of(customer: Customer): Body | null
}

type Unsaved = { customerId: string; change: Change<object> }

/** Failed changes are kept with their customer: by the time of the answer the user has long gone on to another one. */
const unsaved = accountMemory(scope => ({ scope, store: createStore<{ all: readonly Unsaved[] }>({ all: [] }) }))

type UnsavedChanges = ReturnType<typeof unsavedChanges>

/** The failed changes of the account that is signed in now, also for work that ends later. */
function unsavedChanges() {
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

/** The customer's failed changes; one that has turned out to be stored is forgotten. */
function useUnsaved<Body extends object>({ store, drop }: UnsavedChanges, customer: Customer) {
  const own = useStore(store).all.filter(({ customerId }) => customerId === customer.id)
  const arrived = own.find(({ change }) => change.of(customer) === null)
  useEffect(() => {
    if (arrived) drop(customer.id, arrived.change.id)
  })
  return own.filter(each => each !== arrived).map(({ change }) => change as Change<Body>)
}

export type CustomerWidgetProps = {
  customer: Customer
  /** Set while the customer is being served: the change then goes through the conversation. */
  conversationId?: string
  /** Fetches the customer again. */
  onSaved(): unknown
}

/** The React key of a widget: each customer gets a new one. */
export const widgetKey = ({ customer, conversationId = '' }: CustomerWidgetProps) => `${conversationId}:${customer.id}`

/** The request bodies by kind. */
type Changes = {
  fields: { fields: Record<string, FieldValue> }
  tags: { tag_ids: string[] }
  block: { is_blocked: boolean }
}

/**
 * Changes one thing of a customer. The cloud deduplicates changes by the version that they were based on, so after an
 * unclear outcome the customer is fetched instead of sending the change again. The widget stays busy until its owner
 * has the newer version: the next change would otherwise be refused. A failure is reported even when the user has gone
 * on to another customer, and the change is kept for a retry.
 */
export function useCustomerWrite<Kind extends keyof Changes>(
  { customer, conversationId, onSaved }: CustomerWidgetProps,
  kind: Kind,
  { rule, find }: { rule: OutcomeRule; find?(): Promise<unknown> },
) {
  type Body = Changes[Kind]
  const shown = useShown()
  const [checking, setChecking] = useState(false)
  const [changes] = useState(unsavedChanges)

  const reload = async () => {
    // The owner reports by itself that it couldn't fetch the customer; the change is stored anyway.
    if (shown.current) await Promise.resolve(onSaved()).catch(() => {})
  }
  // TypeScript doesn't match a path that contains a type parameter.
  const changed: keyof Changes = kind
  const path = conversationId
    ? (`/conversations/${conversationId}/customer-${changed}` as const)
    : (`/customers/${customer.id}/${changed}` as const)
  const request = usePendingRequest({
    rule,
    async send({ body, ...change }: { body: Body; part: string; version: number }) {
      await changeInOrder({ id: customer.id, ...change }, expected_version =>
        customerRequest('PUT', path, { ...body, expected_version }),
      )
      await reload()
      return true
    },
    async find() {
      await find?.().catch((error: Error) => {
        // Without its status: a refusal to read the customer says nothing about the change.
        throw new Error(error.message)
      })
      await reload()
      return true
    },
  })
  type Outcome = Awaited<ReturnType<typeof request.send>>

  /** True if it was saved and the widget is still mounted. */
  const tell = (outcome: Outcome, what?: string): boolean => {
    const description = [customer.name, what].filter(Boolean).join('：')
    if (outcome.state === 'refused' || outcome.state === 'unclear') toast.error(outcome.message, { description })
    return shown.current && outcome.state === 'done'
  }
  return {
    busy: request.busy,
    /** True until the customer has been fetched again. */
    unclear: request.unclear || checking,
    locked: request.busy || request.unclear,
    /** Failed changes that can be retried. */
    unsaved: useUnsaved<Body>(changes, customer),
    drop: ({ id }: Pick<Change<Body>, 'id'>) => changes.drop(customer.id, id),
    /** `base` is the record that the change was derived from: with an outdated one the cloud refuses the change. */
    async save(change: Change<Body>, base = customer) {
      const body = change.of(customer)
      if (!body) {
        changes.drop(customer.id, change.id)
        return true
      }
      const outcome = await request.send({ body, part: change.part, version: base.version })
      if (outcome.state === 'done') changes.drop(customer.id, change.id)
      else changes.keep(customer.id, change)
      if (outcome.state === 'refused' && outcome.status === 409) await reload()
      if (outcome.state === 'changed')
        tellWhenBack(changes.scope, () =>
          toast.warning('退出登录时，顾客资料还在保存，请打开这位顾客核对', {
            description: `${customer.name}：${change.what}`,
            duration: Number.POSITIVE_INFINITY,
          }),
        )
      return tell(outcome, change.what)
    },
    /** Fetches the customer instead of sending the change again. */
    async check() {
      setChecking(true)
      const outcome = await request.query()
      setChecking(false)
      return tell(outcome)
    },
  }
}
