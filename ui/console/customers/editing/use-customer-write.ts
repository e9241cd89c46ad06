import { useState } from 'react'
import type { Customer } from '#common/console/customers.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import type { OutcomeRule } from '../../shared/requests/outcome-rules.ts'
import { customerRequest } from '../../shared/requests/request.ts'
import { usePendingRequest } from '../../shared/requests/use-pending-request.ts'

export type CustomerWidgetProps = {
  customer: Customer
  /** Where the customer is being served: the change then goes through the conversation. */
  conversationId?: string
  /** Reads the customer again. */
  onSaved(): unknown
}

/** Whose widget it is: it is made anew for each. */
export const widgetKey = ({ customer, conversationId = '' }: CustomerWidgetProps) => `${conversationId}:${customer.id}`

type Kind = 'fields' | 'tags' | 'block'

/**
 * Changes one thing of a customer. The cloud tells repeated changes apart by the version that they were based on, so
 * after an unclear answer the customer is read again in place of a second try. The widget stays busy until its owner
 * has the newer version: a change that follows at once would otherwise be refused.
 */
export function useCustomerWrite<Body extends object>(
  { customer, conversationId, onSaved }: CustomerWidgetProps,
  kind: Kind,
  { rule, find }: { rule: OutcomeRule; find?(): Promise<unknown> },
) {
  const shown = useShown()
  const [checking, setChecking] = useState(false)

  const reload = async () => {
    // The owner shows itself when it can't be read; what was saved stays saved.
    if (shown.current) await Promise.resolve(onSaved()).catch(() => {})
  }
  const path = conversationId
    ? `/conversations/${conversationId}/customer-${kind}`
    : `/customers/${customer.id}/${kind}`
  const request = usePendingRequest({
    rule,
    async send(body: Body & { expected_version: number }) {
      await customerRequest('PUT', path, body)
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
  /** True when it has worked and the widget is still there. */
  const tell = (outcome: Awaited<ReturnType<typeof request.send>>): boolean => {
    if (!shown.current) return false
    if (outcome.state === 'refused' || outcome.state === 'unclear') toast.error(outcome.message)
    return outcome.state === 'done'
  }
  return {
    busy: request.busy,
    /** Until the customer has been read again. */
    unclear: request.unclear || checking,
    locked: request.busy || request.unclear,
    /** `base` is the customer that the change was made of: an older one than the present has the cloud refuse it. */
    async save(body: Body, base = customer) {
      const outcome = await request.send({ ...body, expected_version: base.version })
      if (outcome.state === 'refused' && outcome.status === 409) await reload()
      return tell(outcome)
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
