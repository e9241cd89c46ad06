import { useState } from 'react'
import type { useAlone } from '#ui/kit/use-alone.ts'
import { toastRefusal } from '../editors/written.ts'
import { useConsoleRefresh } from './catalog.ts'
import { isOutdated, type OutcomeRule } from './outcome-rules.ts'
import { newRequestKey } from './request.ts'
import { usePendingRequest } from './use-pending-request.ts'

export type OpenedRequest<Body, Answer> = {
  rule: OutcomeRule
  /** What else the page does meanwhile: it does one thing at a time. */
  one: ReturnType<typeof useAlone>
  send(body: Body, key: string): Promise<Answer>
  onDone(answer: Answer): void
}

/**
 * The one thing that an editor or dialog was opened for. Whatever it sends until it closes carries the same key, and
 * while the outcome is unknown exactly the same goes out again. Another opening needs another component `key`.
 */
export function useOpenedRequest<Body, Answer>({ rule, one, send, onDone }: OpenedRequest<Body, Answer>) {
  const [key] = useState(newRequestKey)
  const refresh = useConsoleRefresh()
  const request = usePendingRequest<Body, Answer>({ rule, send: body => send(body, key) })
  const { unclear } = request
  return {
    unclear,
    locked: one.busy || unclear,
    /** True once it is done; otherwise the user has been told why not. */
    async submit(body: Body): Promise<boolean> {
      const isDone = await one.alone(async () => {
        const outcome = await (unclear ? request.query() : request.send(body))
        if (outcome.state === 'refused' || outcome.state === 'unclear') {
          toastRefusal({ ...outcome, message: outcome.message || '操作失败' }, body)
          // Whoever is told to open it again finds what is stored by now.
          if (isOutdated(outcome)) void refresh()
        }
        if (outcome.state !== 'done') return false
        onDone(outcome.value)
        return true
      })
      return isDone ?? false
    },
  }
}
