/*
 * Runs promotionURL over a table of addresses, each with the refusal it must cause or null when it
 * has to be accepted. Most rows change one detail of a valid link, so a failing row points at a
 * single condition.
 */
import { expect, test } from 'vitest'
import { promotionURL } from './links.ts'

const api = 'https://api.morvia.example'
const good = 'ref=R-0123456789AB&template=brand'

test.each([
  [`https://morvia.example/r?${good}`, null],
  [`https://www.morvia.example:443/r?${good}&product=a&campaign=b`, null],
  [`${api}/r?${good}`, null],
  [`http://morvia.example/r?${good}`, '推广页面地址无效'],
  [`https://morvia.example:8443/r?${good}`, '推广页面地址无效'],
  [`https://a@morvia.example/r?${good}`, '推广页面地址无效'],
  [`https://morvia.example/r/x?${good}`, '推广页面地址无效'],
  [`https://morvia.example/r?${good}#x`, '推广页面地址无效'],
  [`https://example.com/r?${good}`, '推广页面地址无效'],
  ['https://morvia.example/r?ref=R-0123456789ab&template=brand', '推广页面参数无效'],
  [`https://morvia.example/r?${good}&ref=R-0123456789AB`, '推广页面参数无效'],
  [`https://morvia.example/r?${good}&next=1`, '推广页面参数无效'],
])('%s', (address, refusal) => {
  // Accepted links come back normalised, so the :443 in the second row is missing from the result.
  if (refusal) expect(() => promotionURL(address, api)).toThrow(refusal)
  else expect(promotionURL(address, api)).toBe(new URL(address).href)
})
