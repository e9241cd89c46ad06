/*
 * Checks which answers with contacts are accepted and which links may be opened. A small fetcher
 * stands in for the cloud and checks the request itself, so a wrong address or header makes
 * `entries` fail.
 */
import { expect, test } from 'vitest'
import { createSupport } from './support.ts'

const link = 'https://work.weixin.qq.com/kfid/kf_1-a'
const presales = { role: 'presales', available: true, url: link }
const aftersales = { role: 'aftersales', available: false }

// The last column is the expected refusal, or null where the answer must come back unchanged.
test.each([
  [200, { items: [aftersales, presales], hours: '9-18' }, null],
  [500, {}, '暂时无法获取客服入口，请稍后重试'],
  [200, { items: [presales] }, '客服入口响应无效'],
  [200, { items: [presales, presales] }, '客服账号配置无效'],
  [200, { items: [presales, { ...aftersales, available: true }] }, '微信客服入口地址无效'],
])('contacts %#', async (status, answer, refusal) => {
  const fetcher: typeof fetch = async (url, init) => {
    expect(url).toBe('https://api.morvia.example/v1/support/entries?source=desktop')
    expect(new Headers(init?.headers).has('authorization')).toBe(false)
    return Response.json(answer, { status })
  }
  const entries = createSupport({ origin: 'https://api.morvia.example', fetcher }).entries()
  if (refusal) await expect(entries).rejects.toThrow(refusal)
  else expect(await entries).toEqual(answer)
})

// Port 443 is the default of HTTPS and so means the same host, while 444 doesn't. The last link is
// refused for its length of 501 characters.
test.each([
  [link, true],
  [link.replace('.com', '.com:443').concat('?scene=1'), true],
  [link.replace('.com', '.com:444'), false],
  [link.replace('https', 'http'), false],
  [link.replace('.com', '.com.elsewhere.example'), false],
  [`${link}#part`, false],
  [link.padEnd(501, 'a'), false],
])('customer service at %s: %s', (url, accepted) => {
  // Checking a link sends no request, so no fetcher is given.
  const { officialUrl } = createSupport({ origin: '' })
  if (accepted) expect(officialUrl(url)).toBe(url)
  else expect(() => officialUrl(url)).toThrow('微信客服入口地址无效')
})
