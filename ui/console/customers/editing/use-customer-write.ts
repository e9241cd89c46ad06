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

/** What a change of one part has made of the customer's version. */
type Step = { part: string; from: number; to: number }

const customers = accountMemory(() => new Map<string, { inOrder: SerialQueue; steps: Step[] }>())

/**
 * Changes of a customer one after another. A phone number and a tag that follow each other at once are both based on the
 * version that is on the screen; the second one would be refused as if a colleague had been quicker. `write` is therefore
 * given the version that the changes of other parts have led to. The same part stays with its own version: its new value
 * was made of the old one.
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

export type CustomerWidgetProps = {
  customer: Customer
  /** Where the customer is being served: the change then goes through the conversation. */
  conversationId?: string
  /** Reads the customer again. */
  onSaved(): unknown
}

/** Whose widget it is: it is made anew for each. */
export const widgetKey = ({ customer, conversationId = '' }: CustomerWidgetProps) => `${conversationId}:${customer.id}`

/** What is sent to change each thing. */
type Changes = {
  fields: { fields: Record<string, FieldValue> }
  tags: { tag_ids: string[] }
  block: { is_blocked: boolean }
}

/**
 * Changes one thing of a customer. The cloud tells repeated changes apart by the version that they were based on, so
 * after an unclear answer the customer is read again in place of a second try. The widget stays busy until its owner
 * has the newer version: a change that follows at once would otherwise be refused. What fails is told also when the
 * agent has turned to another customer, and waits here to be saved again.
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
    // The owner shows itself when it can't be read; what was saved stays saved.
    if (shown.current) await Promise.resolve(onSaved()).catch(() => {})
  }
  // The compiler matches no path in which a type parameter stands.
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
        // Whatever the refusal: it is about reading the customer, and says nothing of the change.
        throw new Error(error.message)
      })
      await reload()
      return true
    },
  })
  type Outcome = Awaited<ReturnType<typeof request.send>>

  /** True when it has worked and the widget is still there. */
  const tell = (outcome: Outcome, what?: string): boolean => {
    const description = [customer.name, what].filter(Boolean).join('：')
    if (outcome.state === 'refused' || outcome.state === 'unclear') toast.error(outcome.message, { description })
    return shown.current && outcome.state === 'done'
  }
  return {
    busy: request.busy,
    /** Until the customer has been read again. */
    unclear: request.unclear || checking,
    locked: request.busy || request.unclear,
    /** What has failed and can be saved again. */
    unsaved: useUnsaved<Body>(changes, customer),
    drop: ({ id }: Pick<Change<Body>, 'id'>) => changes.drop(customer.id, id),
    /** `base` is the customer that the change was made of: an older one than the present has the cloud refuse it. */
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
    /** Reads the customer in place of a second try. */
    async check() {
      setChecking(true)
      const outcome = await request.query()
      setChecking(false)
      return tell(outcome)
    },
  }
}
