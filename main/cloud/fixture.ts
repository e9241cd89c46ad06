/*
 * Builds a cloud client from scripted parts, so that tests can run it without a network or a real
 * account. Each request is recorded in `sent` and then takes the next entry of `answers`. The
 * account snapshot, the token counter and the time live in the closure of one `setUp` call, so
 * tests that each call it don't disturb one another.
 */
import type { AccountSnapshot } from '#common/account.ts'
import type { CredentialSource } from '../account/credentials.ts'
import { createCloudClient } from './index.ts'

export const id = 'a'.repeat(32)
export const otherId = 'b'.repeat(32)
export const json = (value: unknown, status = 200) => Response.json(value, { status })
export const page = (status: number) => new Response('<html>', { status })

type Sent = { call: string; token: string | null; headers: Headers; init: RequestInit }
/**
 * An `Error` is thrown as a failed fetch. A function gets the recorded request and can act, such
 * as signing in again, before it answers.
 */
type Answer = Response | Error | ((sent: Sent) => Response | Promise<Response>)

/** A cloud client for account `id` that gets these answers in order, without real delays. */
export function setUp(answers: Answer[] = [], environment: Record<string, string> = {}) {
  let now: AccountSnapshot = { generation: 1, user: { id, phone_masked: '' }, reason: 'login' }
  // The generation rises even when the same user signs in again, so a session noted with
  // generation 1 no longer fits after `signIn(id)`.
  const change = (user: string | null, reason: AccountSnapshot['reason']) => {
    now = { generation: now.generation + 1, user: user ? { id: user, phone_masked: '' } : null, reason }
    return now
  }
  let token = 1
  const account: CredentialSource = {
    snapshot: () => now,
    async credentials(force) {
      // Only a forced call moves on, from `token-1` to `token-2`; without a user the token is
      // null.
      if (force) token++
      return { token: now.user && `token-${token}`, generation: now.generation }
    },
    invalidate: async () => change(null, 'expired'),
  }

  const sent: Sent[] = []
  const fetcher: typeof fetch = async (address, init = {}) => {
    const url = new URL(String(address))
    const headers = new Headers(init.headers)
    const request = { call: `${init.method} ${url.pathname}`, token: headers.get('authorization'), headers, init }
    // Recorded before an answer is looked up, so that a request that fails or that nobody answers
    // can still be inspected.
    sent.push(request)
    const answer = answers.shift()
    if (!answer) throw new Error(`Nobody answers ${request.call}`)
    if (answer instanceof Error) throw answer
    return answer instanceof Response ? answer : answer(request)
  }

  const time = { now: 0, waits: [] as number[], onWait: () => {} }
  const client = createCloudClient({
    environment,
    fetcher,
    clock: () => time.now,
    async wait(ms) {
      time.waits.push(ms)
      time.onWait()
    },
  })
  client.configureAuth(account)
  return { client, account, fetcher, sent, time, signIn: (user: string) => change(user, 'login') }
}
