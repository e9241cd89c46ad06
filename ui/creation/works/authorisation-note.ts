import type { SessionScope } from '#common/account.ts'

/** A work that waits for the agreement of the person in its pictures. */
export type AuthorisationNote = SessionScope & { projectId: string; jobId: string | null }

let note: AuthorisationNote | null = null
const listeners = new Set<() => void>()

/** Opening the work's project mounts the page anew; the fresh page finds here what it was opened for. */
export const authorisationNote = {
  read: () => note,
  write(next: AuthorisationNote | null) {
    note = next
    for (const listener of listeners) listener()
  },
  subscribe(listener: () => void) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
}
