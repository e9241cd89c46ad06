import { AVATAR_HOSTS, webSiteOrigins } from '#common/product.ts'

/** What the main window's page may load: itself, pictures and media of the cloud. It connects to nothing by itself. */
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
    "frame-src 'self'",
  ].join('; ')
}

/** What a page may have opened in the user's browser: a web page, and no sign-in in its address. */
export function outsideAddress(url: string): string | null {
  const address = URL.parse(url)
  return address?.protocol === 'https:' && !address.username && !address.password ? address.href : null
}
