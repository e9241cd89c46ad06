import type { AccountSnapshot } from '#common/account.ts'
import { Failure } from '#common/failure.ts'
import type { LoginReceipt } from './credentials.ts'
import type { AuthRequests } from './requests.ts'

/** What every way of signing in gets from the account session. */
export type SignInHost = {
  post: AuthRequests['post']
  /** Checks that the session can be stored; call it before a request that uses up a one-time code. */
  prepareStorage(): Promise<void>
  /** Stores the receipt and signs its user in, in place of the previous one. */
  accept(receipt: LoginReceipt): Promise<unknown>
  snapshot(): AccountSnapshot
  generation(): number
  /** True while a sign-in or a logout is being committed. */
  changing(): boolean
  setChanging(value: boolean): void
  clock(): number
}

export const signingIn = () => new Failure('登录正在进行中')

/** Runs the commit of one sign-in or logout; while another one runs, it fails with `busy()`. */
export async function exclusively<T>(
  host: Pick<SignInHost, 'changing' | 'setChanging'>,
  busy: () => Error,
  work: () => Promise<T>,
): Promise<T> {
  if (host.changing()) throw busy()
  host.setChanging(true)
  try {
    return await work()
  } finally {
    host.setChanging(false)
  }
}

export const isSmsCode = (value: unknown): value is string => typeof value === 'string' && /^\d{6}$/.test(value)
