import type { SessionScope } from '#common/account.ts'
import { createStore } from '#ui/kit/store.ts'

/** A work that waits for the agreement of the person in its pictures. */
export type AuthorisationNote = SessionScope & { projectId: string; jobId: string | null }

/** Opening the work's project mounts the page anew; the fresh page finds here what it was opened for. */
export const authorisation = createStore<{ note: AuthorisationNote | null }>({ note: null })
