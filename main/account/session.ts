import type { AccountSnapshot, PublicUser } from '#common/account.ts'
import { codeOf, Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import {
  type CredentialReceipt,
  type CredentialVault,
  invalidAnswer,
  isText,
  type LoginReceipt,
  loginReceipt,
  publicUser,
  type StoredCredential,
  sessionChanged,
  type UpdateCredentials,
  unavailable,
} from './credentials.ts'
import { createPhoneLogin } from './phone-login.ts'
import { createAuthRequests } from './requests.ts'
import { createScanLogin } from './scan-login.ts'
import { exclusively, type SignInHost } from './sign-in.ts'
import { createWechatLogin } from './wechat-login.ts'

/** An access token that ends sooner than this is renewed before it is handed out. */
const LEAST_LIFETIME_MS = 30_000

/** The current session. One read from the vault has no user until the cloud has confirmed it. */
type Held = Pick<StoredCredential, 'refresh_token'> &
  Partial<UpdateCredentials> & {
    refreshing?: Promise<CredentialReceipt>
    /**
     * Refreshed tokens that the vault could not store yet. They are the only valid ones: the cloud has revoked the old
     * refresh token.
     */
    unsaved?: UpdateCredentials
  }

export type AuthOptions = {
  /** The checked API origin. */
  origin: string
  vault: CredentialVault
  fetcher?: typeof fetch
  clock?(): number
  onChange?(snapshot: AccountSnapshot): void
}

export type AccountSession = ReturnType<typeof createAuth>

/** The signed-in account: the only holder of its tokens. */
export function createAuth({ origin, vault, fetcher = fetch, clock = Date.now, onChange = () => {} }: AuthOptions) {
  const requests = createAuthRequests({ origin, fetcher })
  /** Serialises vault access and changes of the held session. Network requests never run in it. */
  const inOrder = serialQueue()
  let current: Held | null = null
  let loaded = false
  let generation = 0
  let reason: AccountSnapshot['reason'] = 'initial'
  let changing = false

  const snapshot = (): AccountSnapshot => ({ generation, user: current?.user ? { ...current.user } : null, reason })

  function check(expected: number) {
    if (expected !== generation) throw sessionChanged()
  }
  function checkSettled() {
    if (changing) throw new Failure('登录状态正在更新，请稍后重试', { code: 'AUTH_STATE_CHANGING', status: 409 })
  }

  function announce(next: AccountSnapshot['reason']) {
    scan.drop()
    generation++
    reason = next
    try {
      onChange(snapshot())
    } catch {
      // The change is committed; a listener that fails can't undo it.
    }
  }

  const prepareStorage = () => stored(async () => vault.prepare?.())

  const load = (expected: number) =>
    inOrder(async () => {
      check(expected)
      if (loaded) return
      current = heldFrom(await stored(() => vault.load()))
      loaded = true
    })

  /** Stores a session and makes it the current one. `renewed`: the session whose tokens were refreshed. */
  const commit = (next: UpdateCredentials, renewed?: Held) =>
    inOrder(async (): Promise<CredentialReceipt> => {
      if (renewed) {
        if (current !== renewed) throw sessionChanged()
        if (renewed.user && renewed.user.id !== next.user.id) throw invalidAnswer()
        renewed.unsaved = next
      }
      const { refresh_token, access_token, expires_at } = next
      await stored(() => vault.save({ refresh_token, access_token, expires_at }))
      current = { ...next }
      loaded = true
      if (!renewed) announce('login')
      else if (!renewed.user) announce('restored')
      return { token: access_token, generation }
    })

  const end = (expected: number, why: 'logout' | 'expired') =>
    inOrder(async () => {
      check(expected)
      const failure = await vault.clear().then(
        () => null,
        cause => unavailable({ cause }),
      )
      current = null
      loaded = true
      announce(why)
      if (failure) throw failure
      return snapshot()
    })

  async function invalidate(expected: number): Promise<AccountSnapshot> {
    check(expected)
    return current ? end(expected, 'expired') : snapshot()
  }

  const credentialsFrom = ({ user, access_token, refresh_token, expires_in }: LoginReceipt): UpdateCredentials => ({
    user,
    access_token,
    refresh_token,
    expires_at: clock() + expires_in * 1000,
  })

  async function refresh(held: Held): Promise<CredentialReceipt> {
    const checkHeld = () => {
      if (current !== held) throw sessionChanged()
    }
    await prepareStorage()
    checkHeld()
    if (held.unsaved) return commit(held.unsaved, held)
    let answer: unknown
    try {
      answer = await requests.post('/v1/auth/refresh', { refresh_token: held.refresh_token })
    } catch (error) {
      checkHeld()
      if (!isUnauthorised(error)) throw error
      const ended = await invalidate(generation)
      return { token: null, generation: ended.generation }
    }
    return commit(credentialsFrom(loginReceipt(answer)), held)
  }

  async function credentials(force = false, expected = generation): Promise<CredentialReceipt> {
    await inOrder.idle()
    check(expected)
    checkSettled()
    if (!loaded) {
      await load(expected)
      check(expected)
    }
    const held = current
    if (!held) return { token: null, generation }
    const { access_token, expires_at = 0, unsaved } = held
    if (!held.refreshing && !force && !unsaved && access_token && expires_at - clock() > LEAST_LIFETIME_MS)
      return { token: access_token, generation }
    held.refreshing ??= refresh(held).finally(() => {
      held.refreshing = undefined
    })
    return held.refreshing
  }

  /** Sets the current session's user, as confirmed by the cloud. */
  const confirmUser = (user: PublicUser, expected: number) =>
    inOrder(() => {
      check(expected)
      if (!current) throw sessionChanged()
      if (current.user && current.user.id !== user.id) throw invalidAnswer()
      current.user = user
      if (reason === 'initial') announce('restored')
      return { ...user }
    })

  async function session(): Promise<PublicUser | null> {
    let receipt = await credentials()
    for (let attempt = 1; ; attempt++) {
      const { token, generation: expected } = receipt
      check(expected)
      if (token === null) return null
      const answer = await requests.me(token).catch(error => {
        check(expected)
        throw error
      })
      check(expected)
      if (answer.ok) return confirmUser(publicUser(answer.body), expected)
      if (answer.status !== 401) throw unavailable({ code: 'AUTH_REQUEST_FAILED', status: answer.status })
      if (attempt === 2) {
        await invalidate(expected)
        return null
      }
      receipt = await credentials(true, expected)
    }
  }

  const host: SignInHost = {
    post: requests.post,
    prepareStorage,
    accept: receipt => commit(credentialsFrom(receipt)),
    snapshot,
    generation: () => generation,
    changing: () => changing,
    setChanging(value) {
      changing = value
    },
    clock,
  }
  const phone = createPhoneLogin(host)
  const scan = createScanLogin(host)

  return {
    snapshot,
    credentials,
    token: async (force = false) => (await credentials(force)).token,
    /** Ends a session that the cloud no longer accepts. */
    invalidate,
    /** The signed-in user as the cloud names it now, or null. */
    session,

    sendSms: phone.sendSms,
    async login(input: unknown) {
      if (!changing) scan.drop()
      return phone.login(input)
    },
    testLogin: phone.testLogin,
    startScan: scan.startScan,
    scanStatus: scan.scanStatus,
    cancelScan: scan.cancelScan,
    wechatLogin: createWechatLogin(host),

    /** Signs out here only when the cloud has signed out, too, or doesn't know the session any more. */
    logout: () =>
      exclusively(
        host,
        () => new Failure('登录状态正在更新'),
        async () => {
          await current?.refreshing
          await inOrder.idle()
          const expected = generation
          await load(expected)
          const token = (current?.unsaved ?? current)?.refresh_token
          if (token !== undefined)
            await requests.post('/v1/auth/logout', {}, token).catch(error => {
              check(expected)
              if (!isUnauthorised(error)) throw error
            })
          await end(expected, 'logout')
        },
      ),

    async exportForUpdate(): Promise<UpdateCredentials | null> {
      checkSettled()
      await credentials()
      // A stored session that the cloud hasn't confirmed yet, as after a start without a network.
      if (current && !current.user) await session()
      await inOrder.idle()
      checkSettled()
      if (!current?.user || !current.access_token) return null
      const { user, refresh_token, access_token, expires_at = 0 } = current
      return { user: { ...user }, refresh_token, access_token, expires_at }
    },

    /** Requires a valid session for saving a file. `phone` is always null: the full number is never held. */
    async downloadIdentity(): Promise<{ phone: null; generation: number }> {
      const receipt = await credentials()
      check(receipt.generation)
      if (receipt.token === null)
        throw new Failure('登录已失效，请重新登录', { code: 'AUTH_SESSION_EXPIRED', status: 401 })
      return { phone: null, generation: receipt.generation }
    },

    /** Settles when no refresh, scan or commit is under way. */
    async whenIdle() {
      await Promise.allSettled([current?.refreshing, scan.whenIdle()])
      await inOrder.idle()
    },
  }
}

const isUnauthorised = (error: unknown) => error instanceof Failure && error.status === 401

/**
 * Runs one vault operation. Its own failures carry a sentence for the user; every other one reads as an unavailable
 * service.
 */
async function stored<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    throw codeOf(error) === 'AUTH_STORAGE_UNAVAILABLE' ? error : unavailable({ cause: error })
  }
}

function heldFrom(record: Partial<StoredCredential> | null): Held | null {
  if (!isText(record?.refresh_token)) return null
  const { refresh_token, access_token, expires_at } = record
  return isText(access_token) && Number.isFinite(expires_at)
    ? { refresh_token, access_token, expires_at }
    : { refresh_token }
}
