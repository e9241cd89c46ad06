/*
 * Serves the phone's page and keeps its visitors signed in. Signing in spends a code, stores a
 * visitor under the hash of a random token and hands the token itself to the browser as a cookie.
 * Later requests are matched by hashing that cookie again and comparing the expiry with the clock.
 * The page's files come from a build held in memory, which the first request for a file starts.
 * Each route here checks where a request comes from before it does anything else.
 */
import type { IncomingHttpHeaders } from 'node:http'
import { join } from 'node:path'
import type { PublicUser } from '#common/account.ts'
import { phoneNumber } from '../core/accounts.ts'
import type { Core } from '../core/core.ts'
import { type Call, file, json, Reply, type Route, refusal, route } from '../core/route.ts'
import { newToken, sha256 } from '../core/secrets.ts'
import { mediaTypeOf } from '../facts/index.ts'
import type { PhoneState, PhoneVideo } from './client.ts'
import type { createDesktops } from './desktops.ts'

const COOKIE = 'morvia_phone'
const DAYS = 30

/**
 * `id` is the SHA-256 of the cookie's token, `until` a time in milliseconds, and `user` the
 * account as it was at sign-in.
 */
type Visitor = { id: string; user: PublicUser; until: number }

/**
 * Refuses other web pages. A browser on this machine lets any page reach the cloud, and a request that gets through can
 * have the helper act on the user's computer.
 */
function refuseForeign({ host = '', origin, 'sec-fetch-site': site = 'none' }: IncomingHttpHeaders) {
  const isOwn = /^127\.0\.0\.1(:\d+)?$/.test(host) && (origin === undefined || origin === `http://${host}`)
  // A missing header counts as `none`, which browsers send for addresses typed by the user. Both
  // `cross-site` and `same-site` are refused, so a page on another local port doesn't get through.
  if (!isOwn || !['same-origin', 'none'].includes(String(site))) throw refusal(403, '请从手机页面打开')
}

/** Identifies users of the phone's page by cookie, and those of an app by bearer token. */
export function createVisitors({ store, accounts, clock }: Pick<Core, 'store' | 'accounts' | 'clock'>) {
  const visitors = store.table<Visitor>('phones')

  function byCookie({ cookie = '' }: IncomingHttpHeaders): Visitor | undefined {
    const pair = cookie.split('; ').find(each => each.startsWith(`${COOKIE}=`))
    // The store holds only hashes, so its contents can't be used as cookies. Without a matching
    // pair nothing is looked up.
    const visitor = pair && visitors.get(sha256(pair.slice(COOKIE.length + 1)))
    // Expiry is enforced here and not left to the browser's `Max-Age`.
    return visitor && visitor.until > clock() ? visitor : undefined
  }

  return {
    /** The signed-in visitor of the page, if any. */
    byCookie,
    /** Fails without a valid cookie or token, and for other web pages. */
    userOf(headers: IncomingHttpHeaders): PublicUser {
      refuseForeign(headers)
      // Any other scheme gives null, and then the cookie is tried. A bearer token that is present
      // but wrong doesn't fall back to the cookie.
      const bearer = /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? null
      // A token takes precedence: browsers send cookies automatically.
      return (bearer === null && byCookie(headers)?.user) || accounts.userOf(bearer)
    },
    /** Signs a visitor in; returns the cookie. */
    add(user: PublicUser): string {
      const token = newToken()
      // The stored expiry and the cookie's `Max-Age` both come from `DAYS`: 2,592,000,000
      // milliseconds here and 2,592,000 seconds there. Change them together.
      visitors.put({ id: sha256(token), user, until: clock() + DAYS * 86_400_000 })
      return `${COOKIE}=${token}; Path=/; Max-Age=${DAYS * 86_400}; HttpOnly; SameSite=Strict`
    },
    remove(headers: IncomingHttpHeaders): string {
      const visitor = byCookie(headers)
      // The stored visitor goes too, so a copy of the cookie stops working at once. Without a
      // valid visitor only the browser's cookie is cleared.
      if (visitor) visitors.remove(visitor.id)
      // The name and path must match those set at sign-in, or the browser would keep the old
      // cookie.
      return `${COOKIE}=; Path=/; Max-Age=0; HttpOnly; SameSite=Strict`
    },
  }
}

/**
 * Also the list of what may be served: a built file with another extension is answered with 404.
 */
const types: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
}

/** Builds the page; returns its files by name. Built on first request, because few runs of the cloud need it. */
async function buildPage(folder: string): Promise<Map<string, string | Uint8Array>> {
  // Imported here so that Vite is loaded only when a page is built.
  const { build } = await import('vite')
  const built = await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    root: folder,
    base: '/~phone/',
    build: {
      write: false,
      target: 'es2020',
      modulePreload: false,
      cssCodeSplit: false,
      assetsInlineLimit: 1_000_000,
      rolldownOptions: {
        input: { page: join(folder, 'index.html'), 'web-view': join(folder, 'web-view.ts') },
        output: { entryFileNames: '[name].js', chunkFileNames: '[name].js', assetFileNames: '[name][extname]' },
      },
    },
  })
  // Vite's result may also be a list or a watcher; only a single result has `output`.
  if (!('output' in built)) throw new Error('The build has no output')
  // Chunks hold their text in `code`, assets such as the HTML and CSS in `source`.
  return new Map(built.output.map(made => [made.fileName, made.type === 'chunk' ? made.code : made.source]))
}

/** The routes of the phone's page, which stands in for an app. */
export function pageRoutes({
  core: { accounts, assets, root },
  desktops,
  visitors,
}: {
  core: Core
  desktops: ReturnType<typeof createDesktops>
  visitors: ReturnType<typeof createVisitors>
}): Route[] {
  let built: ReturnType<typeof buildPage> | null = null

  async function part(name: string): Promise<Reply> {
    // Keeps the promise, not its result, so requests that arrive during the build share it.
    built ??= buildPage(join(root, 'platform/cloud/phone/page'))
    const content = (await built).get(name)
    // The last extension counts: `web-view.js` gives `js`.
    const type = types[name.split('.').pop() ?? '']
    if (content === undefined || !type) throw refusal(404, '页面不存在')
    return file(type, Buffer.from(content))
  }

  /** Refuses requests from other pages. */
  const own =
    <Answer>(handle: (call: Call) => Answer) =>
    (call: Call) => {
      // Runs before the handler, so a refused request has no effect.
      refuseForeign(call.headers)
      return handle(call)
    }
  const withCookie = (cookie: string) => {
    const { status, headers, body } = json(200, {})
    return new Reply(status, { ...headers, 'Set-Cookie': cookie }, body)
  }

  return [
    route({ method: 'GET', path: '/~phone', open: true, handle: own(() => part('index.html')) }),
    route({
      method: 'GET',
      path: '/~phone/state',
      open: true,
      handle: own(({ headers }): PhoneState => {
        // Being signed out is a normal answer here, with both fields null, so the page can ask
        // before sign-in. Only the cookie counts, not a bearer token.
        const user = visitors.byCookie(headers)?.user ?? null
        const desktop = user && desktops.find(user.id)
        return { user, desktop: desktop ? { name: desktop.name } : null }
      }),
    }),
    route({
      method: 'GET',
      path: '/~phone/videos',
      open: true,
      handle: own(({ headers }): PhoneVideo[] => {
        // Unlike the state route, this one fails for a visitor who isn't signed in.
        const { id: owner } = visitors.userOf(headers)
        const films = assets.list(owner).filter(({ format }) => mediaTypeOf(format).startsWith('video/'))
        return films.map(({ id, name }) => ({ id, name, still: assets.ticket(owner, id).still }))
      }),
    }),
    route({
      method: 'POST',
      path: '/~phone/code',
      open: true,
      handle: own(({ body }) => accounts.sendCode(phoneNumber(body.phone))),
    }),
    route({
      method: 'POST',
      path: '/~phone/sign-in',
      open: true,
      handle: own(({ body }) => {
        const phone = phoneNumber(body.phone)
        // Comes before the account is fetched and the cookie made, so a failure here signs nobody
        // in.
        accounts.spendCode(phone, body.challenge_id, body.code)
        return withCookie(visitors.add(accounts.withPhone(phone)))
      }),
    }),
    route({
      method: 'POST',
      path: '/~phone/sign-out',
      open: true,
      handle: own(({ headers }) => withCookie(visitors.remove(headers))),
    }),
    route({
      method: 'GET',
      path: '/~phone/<file>',
      open: true,
      handle({ headers, params }) {
        refuseForeign(headers)
        return part(params.file)
      },
    }),
  ]
}
