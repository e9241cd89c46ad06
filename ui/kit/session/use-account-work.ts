import { useEffect, useRef } from 'react'
import { accountKey, useSession } from './session-context.ts'

/**
 * Drops results that arrive too late: `then` and `failed` run only while `isStill` is true. Wrap a second wait inside
 * `then` in a call of its own. Without `failed`, a failure is rethrown.
 */
export const whileStill =
  (isStill: () => boolean) =>
  async <Answer>(
    wait: Promise<Answer>,
    then: (answer: Answer) => unknown,
    failed?: (error: unknown) => unknown,
  ): Promise<void> => {
    try {
      const answer = await wait
      if (isStill()) await then(answer)
    } catch (error) {
      if (!isStill()) return
      if (!failed) throw error
      failed(error)
    }
  }

/**
 * Work of a screen that belongs to the present account and session, narrowed by `within` (a project, a workspace): its
 * results are dropped after any of these has changed, or after the component was unmounted.
 */
export function useAccountWork(within = '') {
  const scope = `${accountKey(useSession())}:${within}`
  const current = useRef<string>(undefined)
  useEffect(() => {
    current.current = scope
    return () => {
      current.current = undefined
    }
  }, [scope])
  const isStill = () => current.current === scope
  return { scope, isStill, run: whileStill(isStill) }
}
