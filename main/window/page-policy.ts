import { AVATAR_HOSTS, webSiteOrigins } from '#common/product.ts'

/**
 * The content security policy of the main window's page: itself, and pictures and media of the cloud. It may not
 * connect to any server. The business helper's page, which this machine serves, is a frame of it.
 */
export function contentSecurityPolicy(apiOrigin: string, mediaOrigins: readonly string[]): string {
  const cloud = [apiOrigin, ...mediaOrigins].join(' ')
  const faces = AVATAR_HOSTS.map(host => `https://${host} https://*.${host}`).join(' ')
  return [
    "default-src 'self'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: ${cloud} ${webSiteOrigins.join(' ')} ${faces}`,
    `media-src 'self' data: blob: ${cloud}`,
    "connect-src 'self'",
    "font-src 'self' data:",
    "object-src 'none'",
    "base-uri 'none'",
    "frame-src 'self' http://127.0.0.1:*",
  ].join('; ')
}

/** The URL to open in the user's browser; null unless it is HTTPS and without credentials. */
export function outsideAddress(url: string): string | null {
  const address = URL.parse(url)
  return address?.protocol === 'https:' && !address.username && !address.password ? address.href : null
}
