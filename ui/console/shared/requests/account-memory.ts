import { useEffect } from 'react'
import { workspaceScopeKey } from './request.ts'

/**
 * In-memory state that outlives its screens: one for each account and enterprise, as long as the program runs, and found
 * again at the account's next sign-in.
 */
export function accountMemory<Memory>(create: (scope: string) => Memory): () => Memory {
  const memories = new Map<string, Memory>()
  return () => {
    const scope = workspaceScopeKey()
    const memory = memories.get(scope) ?? create(scope)
    memories.set(scope, memory)
    return memory
  }
}

/** The account and enterprise whose console is on the screen. */
let present = ''
const owed = new Map<string, (() => void)[]>()

/**
 * Tells what became of a write whose account was signed out before the answer came: notices end with their account, so
 * this one waits until its console is opened again.
 */
export function tellWhenBack(scope: string, tell: () => void): void {
  if (scope === present) tell()
  else owed.set(scope, [...(owed.get(scope) ?? []), tell])
}

/** For the console itself, which is mounted anew for every account and enterprise. */
export function useOwedNotices(): void {
  useEffect(() => {
    present = workspaceScopeKey()
    const notices = owed.get(present) ?? []
    owed.delete(present)
    for (const tell of notices) tell()
    return () => {
      present = ''
    }
  }, [])
}
