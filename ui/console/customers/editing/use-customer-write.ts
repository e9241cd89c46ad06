import { useState } from 'react'
import type { Customer } from '#common/console/customers.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import type { OutcomeRule } from '../../shared/requests/request.ts'
import { customerRequest } from '../../shared/requests/request.ts'
import { tellWhenBack, usePendingRequest } from '../../shared/requests/use-pending-request.ts'
import type { FieldValue } from './field-values.ts'
import { changeInOrder } from './own-changes.ts'
import { type Change, unsavedChanges, useUnsaved } from './unsaved.ts'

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
