import { product } from '../product.ts'

/** What the program was started with, as far as cloud addresses depend on it. */
export type CloudSettings = {
  /** The checked API origin. */
  apiOrigin: string
  /** Set only when a development run was pointed at a local cloud. */
  developmentOrigin: string | null
}

/** The rule for `DOVREL_API_ORIGIN`: a bare HTTPS origin of the product, or 127.0.0.1 in development. Null when refused. */
export function cloudSettings(value: string, development: boolean): CloudSettings | null {
  const url = URL.canParse(value) ? new URL(value) : null
  if (url?.pathname !== '/' || url.search || url.hash || url.username || url.password) return null
  if (/[?#]/.test(value)) return null
  if (url.protocol === 'https:' && (product.apiHosts as readonly string[]).includes(url.hostname) && url.port === '')
    return { apiOrigin: url.origin, developmentOrigin: null }
  if (development && url.protocol === 'http:' && url.hostname === '127.0.0.1')
    return { apiOrigin: url.origin, developmentOrigin: url.origin }
  return null
}

/**
 * Whether an address may carry media at all: HTTPS on the default port without credentials,
 * or exactly the configured development origin. Which hosts and paths are allowed is the caller's rule.
 */
export function isMediaTransport(url: URL, developmentOrigin: string | null): boolean {
  if (url.username || url.password) return false
  return (
    (url.protocol === 'https:' && url.port === '') || (developmentOrigin !== null && url.origin === developmentOrigin)
  )
}
