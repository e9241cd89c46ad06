/*
 * Checks which authorization answers `validAuthorizationResponse` accepts. The cases override
 * parts of one valid answer: `answerOf` nests the callback address in the login URL's query, then
 * puts that URL in the answer. A table covers limits and refusals; a separate test covers a plain
 * HTTP return address.
 */
import { expect, test } from 'vitest'
import { outsideHosts, productionApiOrigin } from '../../product.ts'
import { validAuthorizationResponse } from './wechat-platform-policy.ts'

const apiOrigin = 'https://api-cn.morvia.example'

type Parts = { host?: string; query?: object; returnTo?: string; answer?: object }

function answerOf({ host = outsideHosts.wechatPlatform, query, returnTo = productionApiOrigin, answer }: Parts) {
  // Encodes the callback address, so its own query stays inside one value. Overrides come last:
  // `auth_type` replaces a default, while `extra` becomes a sixth parameter.
  const parameters = new URLSearchParams({
    component_appid: 'wx0123456789abcdEF',
    pre_auth_code: 'preauthcode@@@1',
    redirect_uri: `${returnTo}/v1/wechat-platform/callback?state=${'s'.repeat(20)}`,
    auth_type: '1',
    ...query,
  })
  const url = `https://${host}/cgi-bin/componentloginpage?${parameters}`
  return { id: 'a'.repeat(32), status: 'pending', expiresAt: 1, url, ...answer }
}

const callback = `${productionApiOrigin}/v1/wechat-platform/callback`
const png = 'data:image/png;base64,'

// The prefix has 22 characters, so 524,266 letters reach the limit exactly. The `user@` host
// leaves the origin unchanged, so that row depends on the credentials check.
test.each<[fits: boolean, Parts]>([
  [true, {}],
  [true, { returnTo: apiOrigin, query: { category_id_list: '1|9999' } }],
  [true, { answer: { qrImage: `${png}${'A'.repeat(524_288 - png.length)}` } }],
  [false, { answer: { qrImage: `${png}${'A'.repeat(524_289 - png.length)}` } }],
  [false, { answer: { qrImage: 'data:image/jpeg;base64,AAAA' } }],
  [false, { answer: { expiresAt: 0 } }],
  [false, { answer: { url: 'nonsense' } }],
  [false, { host: 'login.example' }],
  [false, { host: `user@${outsideHosts.wechatPlatform}` }],
  [false, { returnTo: 'https://login.example' }],
  [false, { query: { redirect_uri: `${callback}?state=${'s'.repeat(20)}&next=1` } }],
  [false, { query: { redirect_uri: `${callback}?state=short` } }],
  [false, { query: { auth_type: '2' } }],
  [false, { query: { category_id_list: '01' } }],
  [false, { query: { extra: '1' } }],
])('an authorization answer may be handed out: %s %o', (fits, parts) => {
  expect(validAuthorizationResponse(answerOf(parts), apiOrigin)).toBe(fits)
})

test('a plain HTTP return address is refused even when it is the configured origin', () => {
  const local = 'http://127.0.0.1:8080'
  // The origin list contains this address, so the HTTPS check has to refuse it.
  expect(validAuthorizationResponse(answerOf({ returnTo: local }), local)).toBe(false)
})
