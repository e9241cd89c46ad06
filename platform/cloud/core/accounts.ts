import { randomInt } from 'node:crypto'
import type { PublicUser } from '#common/account.ts'
import { isId } from '#common/checks.ts'
import type { Counts } from './core.ts'
import { refusal } from './route.ts'
import { newId, newToken, sha256 } from './secrets.ts'
import type { Store } from './store.ts'

type User = { id: string; phone: string }
/** One sign-in on one machine. Only digests of its tokens are kept; times in milliseconds. */
type Session = { id: string; user: string; refresh: string; access: { token: string; until: number }[] }
type Challenge = { phone: string; code: string; until: number }

export type LoginReceipt = { user: PublicUser; access_token: string; refresh_token: string; expires_in: number }

const CODE_SECONDS = 300

/** The phone number as it is stored: without spaces and hyphens, and mainland numbers without their country code. */
export function phoneNumber(value: unknown): string {
  const digits = typeof value === 'string' ? value.replace(/[\s-]/g, '').replace(/^\+?86(?=1\d{10}$)/, '') : ''
  if (!/^\+?\d{10,29}$/.test(digits)) throw refusal(422, '请输入有效的手机号')
  return digits
}

const publicUser = ({ id, phone }: User): PublicUser => ({
  id,
  phone_masked: `${phone.slice(0, 3)}****${phone.slice(-4)}`,
})

/** Users, text-message codes, sessions and their tokens. */
export function createAccounts(needs: {
  store: Store
  clock: () => number
  counts: Counts
  onSms: (phone: string, code: string) => void
  /** How long an access token lives. */
  tokenSeconds: () => number
}) {
  const { store, clock, counts, onSms, tokenSeconds } = needs
  const users = store.table<User>('users')
  const sessions = store.table<Session>('sessions')
  const challenges = new Map<string, Challenge>()

  const expired = () => refusal(401, '登录已失效，请重新登录')

  function issue(user: User, id: string, access: Session['access']): LoginReceipt {
    const now = clock()
    const tokens = { access_token: newToken(), refresh_token: newToken(), expires_in: tokenSeconds() }
    const fresh = { token: sha256(tokens.access_token), until: now + tokens.expires_in * 1000 }
    // Earlier access tokens stay valid until they expire: requests may be under way with them.
    const valid = access.filter(({ until }) => until > now)
    sessions.put({ id, user: user.id, refresh: sha256(tokens.refresh_token), access: [...valid, fresh] })
    return { user: publicUser(user), ...tokens }
  }

  const userWith = (phone: string): User =>
    users.all().find(known => known.phone === phone) ?? users.put({ id: newId(), phone })

  function sessionOf(refreshToken: unknown): Session | undefined {
    const digest = typeof refreshToken === 'string' ? sha256(refreshToken) : ''
    return sessions.all().find(({ refresh }) => refresh === digest)
  }

  return {
    sendCode(phone: string) {
      const id = newId()
      const code = String(randomInt(1_000_000)).padStart(6, '0')
      challenges.set(id, { phone, code, until: clock() + CODE_SECONDS * 1000 })
      onSms(phone, code)
      return { challenge_id: id, expires_in: CODE_SECONDS, retry_after: 60 }
    },

    /** Spends a code; it never works again. */
    spendCode(phone: string, challengeId: unknown, code: unknown) {
      const challenge = isId(challengeId) ? challenges.get(challengeId) : undefined
      if (!challenge || challenge.phone !== phone || challenge.code !== code || challenge.until <= clock())
        throw refusal(400, '验证码错误、已失效或账号不可用，请重新获取或联系管理员')
      challenges.delete(String(challengeId))
    },

    /** Signs in by phone number. The first time creates the user. */
    signIn: (phone: string): LoginReceipt => issue(userWith(phone), newId(), []),

    /** The user with this phone number, created if there is none yet. */
    withPhone: (phone: string): PublicUser => publicUser(userWith(phone)),
    publicOf(id: string): PublicUser | undefined {
      const user = users.get(id)
      return user && publicUser(user)
    },

    /** A refresh token works once: the answer carries the next one. */
    refresh(refreshToken: unknown): LoginReceipt {
      const session = sessionOf(refreshToken)
      const user = session && users.get(session.user)
      if (!user) throw expired()
      counts.refreshes++
      return issue(user, session.id, session.access)
    },

    /** False when no session has this refresh token (any more). */
    signOut(refreshToken: unknown): boolean {
      const session = sessionOf(refreshToken)
      if (session) sessions.remove(session.id)
      return session !== undefined
    },

    /** Fails with 401 unless the token is known and alive. */
    userOf(accessToken: string | null): PublicUser {
      const digest = accessToken === null ? '' : sha256(accessToken)
      const now = clock()
      const session = sessions
        .all()
        .find(({ access }) => access.some(({ token, until }) => token === digest && until > now))
      const user = session && users.get(session.user)
      if (!user) throw expired()
      return publicUser(user)
    },

    /** Ends a text-message code or all access tokens of a user; their refresh tokens stay good. */
    expire(id: string): boolean {
      if (challenges.delete(id)) return true
      for (const session of sessions.all()) if (session.user === id) sessions.put({ ...session, access: [] })
      return users.get(id) !== undefined
    },
  }
}

/** A sign-in by QR code. `phone` is the number of the user who confirms it on a phone. */
export type Attempt = { id: string; secret: string; status: string; until: number; phone: string }

const MINUTES = 5

/** The open sign-ins by QR code. `move` plays the phone's part. */
export function createSignIns({ clock }: { clock: () => number }) {
  const attempts = new Map<string, Attempt>()
  return {
    start(id: string, secret: string): Attempt {
      const attempt = { id, secret, status: 'waiting', until: clock() + MINUTES * 60_000, phone: '13800138000' }
      attempts.set(id, attempt)
      return attempt
    },

    /** The attempt with this id and secret, which only its starter knows; null when there is none. */
    find(id: unknown, secret: unknown): Attempt | null {
      const attempt = attempts.get(String(id))
      return attempt && attempt.secret === secret ? attempt : null
    },

    secondsLeft: ({ until }: Attempt) => Math.max(0, Math.floor((until - clock()) / 1000)),
    end: (id: string) => attempts.delete(id),

    /** Sets the status of an attempt, by default the newest. */
    move({ id, status, phone }: { id?: string; status: string; phone?: string }) {
      const attempt = id === undefined ? [...attempts.values()].at(-1) : attempts.get(id)
      if (!attempt) throw refusal(404, 'No sign-in is under way')
      attempt.status = status
      if (phone !== undefined) attempt.phone = phone
    },

    expire(id: string): boolean {
      const attempt = attempts.get(id)
      if (attempt) attempt.until = clock()
      return attempt !== undefined
    },
  }
}
