import { useEffect, useRef } from 'react'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { accountKey, useSession } from '#ui/frame/session/session-context.ts'

/** Account, session and project that work on this screen belongs to; `isStill` tells whether they are the same now. */
export function useWorkScope() {
  const session = useSession()
  const { state } = useWorkflow()
  const scope = `${accountKey(session)}:${state.projectId ?? ''}`
  const current = useRef<string>(undefined)
  useEffect(() => {
    current.current = scope
    return () => {
      current.current = undefined
    }
  }, [scope])
  return { scope, isStill: (earlier: string) => current.current === earlier }
}
