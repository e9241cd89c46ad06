/*
 * Decides whether a referral link may be opened and returns it in normalised form. It throws one
 * error for a wrong address and another for wrong parameters.
 */
import { webSiteOrigins } from '#common/product.ts'

const templates = ['brand', 'industry', 'friend']
const parameters = ['ref', 'template', 'product', 'campaign']

/** A referral landing link that may be opened in the user's browser. */
export function promotionURL(value: string, apiOrigin: string): string {
  const url = new URL(value)
  const hosts = [...webSiteOrigins, apiOrigin].map(origin => new URL(origin).hostname)
  const isLanding =
    url.protocol === 'https:' &&
    !url.username &&
    !url.password &&
    url.port === '' &&
    hosts.includes(url.hostname) &&
    url.pathname === '/r' &&
    url.hash === ''
  if (!isLanding) throw new Error('推广页面地址无效')

  const keys = [...url.searchParams.keys()]
  // Names are matched exactly and may occur once. For ref=R-0123456789ab the pattern fails,
  // because it takes upper-case hexadecimal digits only.
  const fits =
    /^R-[0-9A-F]{12}$/.test(url.searchParams.get('ref') ?? '') &&
    templates.includes(url.searchParams.get('template') ?? '') &&
    keys.every(key => parameters.includes(key)) &&
    new Set(keys).size === keys.length
  if (!fits) throw new Error('推广页面参数无效')
  return url.href
}
