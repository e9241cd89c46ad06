/*
 * Checks the two cookie functions without a browser: header lines go through parseCookie and are
 * compared by the fields a row names, and whole cookies are matched against addresses by host,
 * path and scheme.
 */
import { expect, test } from 'vitest'
import type { Protocol } from '../browser/protocol.ts'
import { cookieMatches, parseCookie } from './cookies.ts'

const url = 'https://a.example.com/x'

test.each([
  [
    'sid=a=b; HttpOnly; SameSite=strict',
    { name: 'sid', value: 'a=b', httpOnly: true, secure: false, sameSite: 'Strict' },
  ],
  ['a=1; Path=/; Max-Age=60; Expires=Thu, 01 Jan 1970 00:00:00 GMT', { path: '/', expires: 160 }],
  ['a=1; path=x; Domain=example.com; Secure', { domain: 'example.com', secure: true }],
  ['a=; Expires=Thu, 01 Jan 1970 00:00:50 GMT', { value: '', expires: 50 }],
])('%s', (header, expected) => {
  // The clock is fixed at 100,000 ms, so Max-Age=60 gives 100 + 60 = 160 seconds and beats the
  // Expires date beside it.
  expect(parseCookie(header, url, 100_000)).toMatchObject(expected)
})

test('a header without a name is none', () => {
  expect([parseCookie('=1', url), parseCookie('Secure', url)]).toEqual([null, null])
})

test.each([
  [{}, 'https://a.example.com/x/y', true],
  [{}, 'https://a.example.com/xy', false],
  [{}, 'https://b.a.example.com/x', false],
  [{ domain: '.example.com' }, 'https://a.example.com/x', true],
  [{ domain: '.example.com' }, 'https://badexample.com/x', false],
  [{ secure: true }, 'http://a.example.com/x', false],
  [{ path: '/' }, 'https://a.example.com/', true],
])('%o goes to %s: %s', (cookie, address, expected) => {
  // Without a leading dot the default domain fits its exact host, which is why b.a.example.com
  // gets nothing.
  const whole = { domain: 'a.example.com', path: '/x', secure: false, ...cookie } as Protocol.Network.Cookie
  expect(cookieMatches(whole, new URL(address))).toBe(expected)
})
