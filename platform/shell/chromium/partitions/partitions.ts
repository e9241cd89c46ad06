import type { Ask, Partition as PublicPartition } from '../../index.ts'
import { isBlankHost, serveBlank } from '../browser/blank.ts'
import { type Browsers, MAIN_PROFILE } from '../browser/browsers.ts'
import type { Browser } from '../browser/launch.ts'
import type { Protocol } from '../browser/protocol.ts'
import { type Addresses, createAddresses } from '../serving/addresses.ts'
import type { Handler, Site } from '../serving/server.ts'
import { cookieMatches, parseCookie } from './cookies.ts'
import { createLabels } from './labels.ts'

const MAX_REDIRECTS = 20

/** A set of cookies, storage and rules, with what the shell itself needs of it. */
export type Partition = PublicPartition & {
  readonly addresses: Addresses
  readonly rules: {
    allow(ask: Ask): boolean | Promise<boolean>
    filter: ((url: string) => boolean | Promise<boolean>) | null
  }
  handler(scheme: string): Handler | null
  /** The program's headers for a response, with lower-case names. */
  headersFor(url: string, own: Record<string, string>): Record<string, string>
  /** The id of the partition's browser context; undefined for the browser's own profile. */
  contextIn(browser: Browser): Promise<string | undefined>
}

function createPartition(options: {
  name: string
  addresses: () => Addresses
  /** The browser that holds this partition's cookies. */
  browser: () => Promise<Browser>
  /** The site of the window's page. */
  site: () => string
  /** Ends the browser for offscreen pages when it has none. */
  restOffscreen: () => Promise<void>
}): Partition {
  const { name } = options
  /** What is stored on the disk lies in the browser's own profile, as a view is a frame of the window's page. */
  const isStored = name === '' || name.startsWith('persist:')
  const handlers = new Map<string, Handler>()
  const contexts = new Map<Browser, Promise<string>>()
  const rules: Partition['rules'] = { allow: () => false, filter: null }
  let headers: Parameters<PublicPartition['headers']>[0] = () => ({})

  function contextIn(browser: Browser): Promise<string | undefined> {
    if (isStored) return Promise.resolve(undefined)
    const context =
      contexts.get(browser) ??
      browser.send('Target.createBrowserContext').then(({ browserContextId }) => browserContextId)
    contexts.set(browser, context)
    return context
  }
  const store = async () => {
    const browser = await options.browser()
    return { browser, browserContextId: await contextIn(browser) }
  }

  async function cookies(url: string) {
    const { browser, browserContextId } = await store()
    const all = await browser.send('Storage.getCookies', { browserContextId })
    return all.cookies.filter(cookie => !cookie.partitionKey && cookieMatches(cookie, new URL(url)))
  }

  async function setCookies(cookies: Protocol.Network.CookieParam[]) {
    const { browser, browserContextId } = await store()
    // The browser sends only such cookies in a frame of another site, as views are, and only the plain ones for its
    // downloads.
    const partitionKey = { topLevelSite: options.site(), hasCrossSiteAncestor: true }
    const inFrames = cookies.map(cookie => ({ ...cookie, partitionKey, secure: true, sameSite: 'None' }) as const)
    await browser.send('Storage.setCookies', { cookies: [...cookies, ...inFrames], browserContextId })
  }

  async function fetchHop(url: string, init: RequestInit): Promise<Response> {
    const sent = new Headers(init.headers)
    const cookie = (await cookies(url)).map(({ name, value }) => `${name}=${value}`).join('; ')
    if (cookie) sent.set('cookie', cookie)
    const response = await fetch(url, { ...init, headers: sent, redirect: 'manual' })
    const received = response.headers.getSetCookie().flatMap(header => parseCookie(header, url) ?? [])
    if (received.length) await setCookies(received)
    return response
  }

  return {
    rules,
    contextIn,
    get addresses() {
      return options.addresses()
    },
    handler: scheme => handlers.get(scheme) ?? null,
    headersFor: (url, own) =>
      Object.fromEntries(Object.entries(headers(url, own)).map(([key, value]) => [key.toLowerCase(), value])),

    serve(scheme, handler) {
      if (handler) handlers.set(scheme, handler)
      else handlers.delete(scheme)
    },
    allow(rule) {
      rules.allow = rule
    },
    filter(rule) {
      rules.filter = rule
    },
    headers(rule) {
      headers = rule
    },
    async fetch(url, init = {}) {
      let target = url
      let request = init
      for (let hop = 0; hop <= MAX_REDIRECTS; hop++) {
        const response = await fetchHop(target, request)
        const location = response.headers.get('location')
        if (init.redirect === 'manual' || !location || response.status < 300 || response.status >= 400) return response
        if (init.redirect === 'error') break
        await response.body?.cancel()
        target = new URL(location, target).href
        if (response.status === 303 || (response.status < 303 && request.method === 'POST')) {
          request = { ...request, method: 'GET', body: null }
        }
      }
      throw new TypeError('fetch failed: redirected')
    },
    cookies: async url => (await cookies(url)).map(({ name, value }) => ({ name, value })),
    async clearCookies() {
      const { browser, browserContextId } = await store()
      await browser.send('Storage.clearCookies', { browserContextId })
    },
    async clear() {
      const own = [...contexts]
      contexts.clear()
      for (const [browser, context] of own) {
        await browser.tell('Target.disposeBrowserContext', { browserContextId: await context })
      }
      // A stored one with a name belongs to views, which leave nothing but cookies in the window's profile.
      if (name) return
      const browser = await options.browser()
      // The command needs a page of the context whose data it clears.
      const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', hidden: true })
      const page = await browser.attach(targetId)
      await page.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' })
      await browser.tell('Target.closeTarget', { targetId })
    },
    rest: options.restOffscreen,
  }
}

/** The registry of partitions, which also maps the hosts of requests to them. */
export function createPartitions(options: {
  userData: () => string
  schemes: readonly string[]
  browsers: () => Browsers
  /** Serves the shell's own hidden page, whose origin belongs to no partition. */
  ownHandler: Handler
}) {
  const partitions = new Map<string, Partition>()
  let labels: ReturnType<typeof createLabels> | null = null

  function once(create: (labelOf: ReturnType<typeof createLabels>) => Addresses) {
    let addresses: Addresses | null = null
    return () => {
      labels ??= createLabels(options.userData())
      addresses ??= create(labels)
      return addresses
    }
  }
  const ownAddresses = once(labelOf => createAddresses(labelOf('~own'), ['file']))

  return {
    ownAddresses,
    partition(name = ''): Partition {
      const known = partitions.get(name)
      if (known) return known
      const created: Partition = createPartition({
        name,
        addresses: once(labelOf => {
          const isServed = (scheme: string) => created.handler(scheme) !== null
          return createAddresses(labelOf(name, name ? undefined : MAIN_PROFILE), options.schemes, isServed)
        }),
        browser: () => options.browsers().main(),
        site: () => `http://${options.schemes.at(-1)}.localhost`,
        restOffscreen: () => options.browsers().restOffscreen(),
      })
      partitions.set(name, created)
      return created
    },
    site(host: string): Site | null {
      const plain = { headers: () => ({}), toBrowser: (url: string) => url }
      if (isBlankHost(host)) return { ...plain, prefix: `http://${host}`, isPublic: true, handler: serveBlank }
      const own = ownAddresses().host(host)
      if (own) return { ...plain, prefix: own.prefix, handler: options.ownHandler }
      for (const { addresses, handler, headersFor } of partitions.values()) {
        const found = addresses.host(host)
        const { toBrowser } = addresses
        if (found) return { prefix: found.prefix, handler: handler(found.scheme), headers: headersFor, toBrowser }
      }
      return null
    },
  }
}
