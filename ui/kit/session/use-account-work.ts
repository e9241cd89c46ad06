import { useEffect, useRef } from 'react'
import { accountKey, useSession } from './session-context.ts'

/**
 * Hands on what `wait` brings, or its failure, as long as `isStill`; otherwise it ends quietly. A second wait inside
 * `then` takes a call of its own. Without `failed`, the failure is thrown.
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
 * What a screen waits for belongs to the account and session that asked for it, narrowed by `within` (a project, a
 * workspace): it is of use only while they are the same and the screen is there.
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
