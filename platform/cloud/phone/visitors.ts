import type { IncomingHttpHeaders } from 'node:http'
import type { PublicUser } from '#common/account.ts'
import type { Core } from '../core/core.ts'
import { refusal } from '../core/route.ts'
import { newToken, sha256 } from '../core/secrets.ts'

const COOKIE = 'morvia_phone'
const DAYS = 30

type Visitor = { id: string; user: PublicUser; until: number }

/**
 * Refuses other web pages. A browser on this machine reaches the cloud for any of them, and whoever gets through can
 * have the helper work on the user's computer.
 */
export function refuseForeign({ host = '', origin, 'sec-fetch-site': site = 'none' }: IncomingHttpHeaders) {
  const isOwn = /^127\.0\.0\.1(:\d+)?$/.test(host) && (origin === undefined || origin === `http://${host}`)
  if (!isOwn || !['same-origin', 'none'].includes(String(site))) throw refusal(403, '请从手机页面打开')
}

/** Who is signed in on the phone's page, by its cookie, or in an app, by a bearer token. */
export function createVisitors({ store, accounts, clock }: Pick<Core, 'store' | 'accounts' | 'clock'>) {
  const visitors = store.table<Visitor>('phones')

  function byCookie({ cookie = '' }: IncomingHttpHeaders): Visitor | undefined {
    const pair = cookie.split('; ').find(each => each.startsWith(`${COOKIE}=`))
    const visitor = pair && visitors.get(sha256(pair.slice(COOKIE.length + 1)))
    return visitor && visitor.until > clock() ? visitor : undefined
  }

  return {
    /** The visitor of the page, if there is one. */
    byCookie,
    /** Fails for strangers and for other web pages. */
    userOf(headers: IncomingHttpHeaders): PublicUser {
      refuseForeign(headers)
      const bearer = /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? null
      // A cookie comes along by itself; a token says whom the caller means.
      return (bearer === null && byCookie(headers)?.user) || accounts.userOf(bearer)
    },
    /** The cookie of a new visitor. */
    add(user: PublicUser): string {
      const token = newToken()
      visitors.put({ id: sha256(token), user, until: clock() + DAYS * 86_400_000 })
      return `${COOKIE}=${token}; Path=/; Max-Age=${DAYS * 86_400}; HttpOnly; SameSite=Strict`
    },
    remove(headers: IncomingHttpHeaders): string {
      const visitor = byCookie(headers)
      if (visitor) visitors.remove(visitor.id)
      return `${COOKIE}=; Path=/; Max-Age=0; HttpOnly; SameSite=Strict`
    },
  }
}
