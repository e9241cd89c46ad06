import { webSiteOrigins } from '#common/product.ts'

/** What the main window's page may load: itself, pictures and media of the cloud. It connects to nothing by itself. */
export function contentSecurityPolicy(apiOrigin: string, mediaOrigins: readonly string[]): string {
  const cloud = [apiOrigin, ...mediaOrigins].join(' ')
  return [
    "default-src 'self'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: ${cloud} ${webSiteOrigins.join(' ')}`,
    `media-src 'self' data: blob: ${cloud}`,
    "connect-src 'self'",
    "font-src 'self' data:",
    "object-src 'none'",
    "base-uri 'none'",
    "frame-src 'self'",
  ].join('; ')
}
