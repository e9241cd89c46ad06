import { outsideHosts } from './product.ts'

const host = outsideHosts.customerService.replaceAll('.', '\\.')
const form = new RegExp(`^https://${host}(?::443)?/kfid/[A-Za-z0-9_-]+(?:\\?[^\\s#]*)?$`)

/** Returns the link if it opens one of the product's customer-service accounts, and throws otherwise. */
export function checkWecomServiceLink(url: unknown): string {
  if (typeof url !== 'string' || url.length > 500 || !form.test(url)) throw new Error('微信客服入口地址无效')
  return url
}
