import type { AccountSnapshot, PublicUser } from '#common/account.ts'

/** The cloud's answer to every sign-in and refresh; `expires_in` in seconds. */
export type LoginReceipt = { user: PublicUser; access_token: string; refresh_token: string; expires_in: number }

/** What the vault keeps. Neither the user nor a phone number is ever stored. `expires_at` in milliseconds. */
export type StoredCredential = { refresh_token: string; access_token: string; expires_at: number }

/** What an update hands over to the next version. */
export type UpdateCredentials = StoredCredential & { user: PublicUser }

/** An access token and the session generation that it belongs to. */
export type CredentialReceipt = { token: string | null; generation: number }

/** The only place where tokens may touch the disk. */
export type CredentialVault = {
  load(): Promise<Partial<StoredCredential> | null>
  save(record: StoredCredential | UpdateCredentials): Promise<void>
  clear(): Promise<void>
  /** Proves that storing works now, before anything is spent that can't be asked for again. */
  prepare?(): Promise<void>
}

/** What the cloud client and the other services need of the account session. */
export type CredentialSource = {
  snapshot(): AccountSnapshot
  credentials(force?: boolean, expectedGeneration?: number): Promise<CredentialReceipt>
  invalidate(expectedGeneration: number): Promise<AccountSnapshot>
}
