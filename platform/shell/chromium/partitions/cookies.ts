/*
 * Carries cookies between HTTP headers and the browser's cookie store. cookieMatches picks the
 * stored cookies that fit a URL, and parseCookie turns a received header into an entry to store;
 * neither keeps any state.
 */
import type { Protocol } from '../browser/protocol.ts'

type Cookie = Protocol.Network.Cookie
type NewCookie = Protocol.Network.CookieParam

/** Whether the browser would send this cookie to the URL. */
export function cookieMatches(cookie: Cookie, { hostname, pathname, protocol }: URL): boolean {
  const domain = cookie.domain.replace(/^\./, '')
  // A leading dot lets subdomains share the cookie; the dot in the suffix test keeps
  // badexample.com from matching .example.com.
  const atHost = hostname === domain || (cookie.domain.startsWith('.') && hostname.endsWith(`.${domain}`))
  // The path / becomes empty and so covers every pathname, while /x covers /x and /x/y but not
  // /xy.
  const path = cookie.path.replace(/\/$/, '')
  const underPath = pathname === path || pathname.startsWith(`${path}/`)
  return atHost && underPath && (!cookie.secure || protocol === 'https:')
}

/** Parses a `Set-Cookie` header for the browser's cookie store. */
export function parseCookie(header: string, url: string, now = Date.now()): NewCookie | null {
  const [pair = '', ...rest] = header.split(';').map(part => part.trim())
  const equals = pair.indexOf('=')
  // The index is -1 without an equals sign and 0 with an empty name.
  if (equals < 1) return null
  const attributes = new Map(
    rest.map(part => {
      const [name = '', ...value] = part.split('=')
      return [name.toLowerCase(), value.join('=')]
    }),
  )
  const cookie: NewCookie = { url, name: pair.slice(0, equals), value: pair.slice(equals + 1) }
  cookie.secure = attributes.has('secure')
  cookie.httpOnly = attributes.has('httponly')
  if (attributes.get('path')?.startsWith('/')) cookie.path = attributes.get('path')
  if (attributes.get('domain')) cookie.domain = attributes.get('domain')
  const sameSite = (['Strict', 'Lax', 'None'] as const).find(
    name => name.toLowerCase() === attributes.get('samesite')?.toLowerCase(),
  )
  if (sameSite) cookie.sameSite = sameSite
  // Number('') would be 0 and end the cookie at once, so a missing or empty Max-Age becomes NaN
  // and Expires decides.
  const age = Number(attributes.get('max-age') || Number.NaN)
  const date = Date.parse(attributes.get('expires') ?? '')
  if (Number.isFinite(age)) cookie.expires = now / 1000 + age
  else if (Number.isFinite(date)) cookie.expires = date / 1000
  return cookie
}
