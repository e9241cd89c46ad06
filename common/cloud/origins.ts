import { product } from '../product.ts'

/** Start-up settings that determine the cloud's URLs. */
export type CloudSettings = {
  /** The validated API origin. */
  apiOrigin: string
  /** Only in development runs with a local cloud. */
  developmentOrigin: string | null
}

/**
 * Validates `DOVREL_API_ORIGIN`: an HTTPS origin of the product, or 127.0.0.1 in development. Null if it is refused.
 */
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
 * Whether media may be loaded over this connection: HTTPS on the default port without credentials, or the development
 * origin. Callers check host and path.
 */
export function isMediaTransport(url: URL, developmentOrigin: string | null): boolean {
  if (url.username || url.password) return false
  return (
    (url.protocol === 'https:' && url.port === '') || (developmentOrigin !== null && url.origin === developmentOrigin)
  )
}
