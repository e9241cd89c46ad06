import { useEffect, useRef } from 'react'
import { accountKey, useSession } from './session-context.ts'

/**
 * The account and session that work on this screen belongs to, narrowed by `within` (a project, a workspace).
 * `isStill` tells whether they are the same now, and the screen is still there.
 */
export function useAccountScope(within = '') {
  const scope = `${accountKey(useSession())}:${within}`
  const current = useRef<string>(undefined)
  useEffect(() => {
    current.current = scope
    return () => {
      current.current = undefined
    }
  }, [scope])
  return { scope, isStill: (earlier: string) => current.current === earlier }
}
