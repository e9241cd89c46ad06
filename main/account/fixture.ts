/*
 * Builds an account session for tests on top of fakes: a vault that is one record in memory, a
 * cloud that answers from a table of routes, and a clock that moves only when a test moves it.
 * `setUp` returns these fakes beside the session, so a test changes them in place and the session
 * meets the change at its next call. `heldAnswer` serves races, where a test acts while a request
 * is still open.
 */
import type { AccountSnapshot } from '#common/account.ts'
import type { CredentialVault, LoginReceipt, StoredCredential } from './credentials.ts'
import { createAuth } from './session.ts'

export const idOf = (digit: string) => digit.repeat(32)

export const receipt = (name: string, user = 'ann', expires_in = 3600): LoginReceipt => ({
  user: { id: user, phone_masked: '138****0000' },
  access_token: `${name}-access`,
  refresh_token: `${name}-refresh`,
  expires_in,
})

type Sent = { path: string; body: unknown; token: string | null; headers: Headers }
type Answer = { status?: number; body?: unknown; text?: string }

/** An account session with a fake cloud, vault and clock, which each test controls. */
export function setUp({ stored = null }: { stored?: Partial<StoredCredential> | null } = {}) {
  const disk = { record: stored as unknown, broken: false }
  const breakable = async () => {
    if (disk.broken) throw Object.assign(new Error('disk'), { code: 'AUTH_STORAGE_UNAVAILABLE' })
  }
  const vault: CredentialVault = {
    load: async () => disk.record as StoredCredential,
    async save(record) {
      // Comes before the assignment, so a failed save leaves the former record in place.
      await breakable()
      disk.record = record
    },
    async clear() {
      disk.record = null
    },
  }

  const sent: Sent[] = []
  const answers: Record<string, (request: Sent) => Answer | Promise<Answer>> = {}
  const fetcher = async (url: string | URL | Request, init: RequestInit = {}) => {
    const headers = new Headers(init.headers)
    const request = {
      path: new URL(String(url)).pathname,
      body: typeof init.body === 'string' ? JSON.parse(init.body) : undefined,
      token: headers.get('Authorization')?.replace('Bearer ', '') ?? null,
      headers,
    }
    // Logged before it is answered, so requests that fail are counted too.
    sent.push(request)
    const answer = answers[request.path]
    // A route without an answer fails the way `fetch` does when the connection breaks.
    if (!answer) throw new TypeError('fetch failed')
    // `text` wins over `body`, which lets a test send something that isn't JSON.
    const { status = 200, body = {}, text = JSON.stringify(body) } = await answer(request)
    return new Response(text, { status })
  }

  // In milliseconds: a receipt of 3600 seconds taken now ends at 4_600_000.
  const clock = { now: 1_000_000 }
  const changes: AccountSnapshot[] = []
  const listener = { heard: (_snapshot: AccountSnapshot) => {} }
  const auth = createAuth({
    origin: 'https://cloud.test',
    vault,
    fetcher,
    clock: () => clock.now,
    onChange(snapshot) {
      changes.push(snapshot)
      listener.heard(snapshot)
    },
  })

  return {
    auth,
    disk,
    vault,
    answers,
    clock,
    changes,
    listener,
    sent,
    /** The number of requests to a path. */
    count: (path: string) => sent.filter(request => request.path === path).length,
    /** Signs in by text message. */
    async signIn(name = 'first', user = 'ann') {
      answers['/v1/auth/sms/login'] = () => ({ body: receipt(name, user) })
      return auth.login({ phone: '13800000000', challenge_id: idOf('a'), code: '123456' })
    },
  }
}

/** An answer that the test sends later; `asked` settles once the request has arrived. */
export function heldAnswer() {
  // Placeholders: a promise runs its executor at once, so both functions are replaced before
  // `heldAnswer` returns.
  let reached = () => {}
  let give = (_answer: Answer) => {}
  const asked = new Promise<void>(resolve => {
    reached = resolve
  })
  const answer = new Promise<Answer>(resolve => {
    give = resolve
  })
  return {
    asked,
    give: (value: Answer) => give(value),
    answer() {
      reached()
      return answer
    },
  }
}
