import type { AccountSnapshot, PublicUser } from '#common/account.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'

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
  /** Writes a probe, so that a one-time code isn't spent on a session that could not be stored. */
  prepare?(): Promise<void>
}

/** What the cloud client and the other services need of the account session. */
export type CredentialSource = {
  snapshot(): AccountSnapshot
  credentials(force?: boolean, expectedGeneration?: number): Promise<CredentialReceipt>
  invalidate(expectedGeneration: number): Promise<AccountSnapshot>
}

export const unavailable = (more: { code?: string; status?: number; cause?: unknown } = {}) =>
  new Failure('暂时无法连接账号服务，请重试', { code: 'AUTH_UNAVAILABLE', status: 503, ...more })

export const invalidAnswer = () => new Failure('登录响应无效，请重试', { code: 'AUTH_INVALID_RESPONSE', status: 502 })

export const sessionChanged = () =>
  new Failure('登录账号已变化，请在当前账号重新操作', { code: 'AUTH_SESSION_CHANGED', status: 401 })

export const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

export const isPositive = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0

/** The user in an answer of the cloud, reduced to the fields that may leave the account session. */
export function publicUser(value: unknown): PublicUser {
  if (!isRecord(value) || !isText(value.id) || typeof value.phone_masked !== 'string') throw invalidAnswer()
  return { id: value.id, phone_masked: value.phone_masked }
}

export function loginReceipt(value: unknown): LoginReceipt {
  if (!isRecord(value)) throw invalidAnswer()
  const { access_token, refresh_token, expires_in } = value
  if (!isText(access_token) || !isText(refresh_token) || !isPositive(expires_in)) throw invalidAnswer()
  return { user: publicUser(value.user), access_token, refresh_token, expires_in }
}

/** A sign-in that the cloud has accepted and that isn't committed yet. */
export type HeldReceipt = { receipt: LoginReceipt; expiresAt: number }

export function holdReceipt(answer: unknown, now: number): HeldReceipt {
  const receipt = loginReceipt(answer)
  return { receipt, expiresAt: now + receipt.expires_in * 1000 }
}

/** The receipt with the whole seconds that are left of it. */
export const remaining = ({ receipt, expiresAt }: HeldReceipt, now: number): LoginReceipt => ({
  ...receipt,
  expires_in: Math.max(1, Math.floor((expiresAt - now) / 1000)),
})
