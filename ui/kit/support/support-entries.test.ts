/*
 * Checks how the cloud's answer about customer service is validated, and which QR code state and
 * retry option follow from it. The functions are called directly, with plain state objects in
 * place of the hook. Only `window` is stubbed, because the QR address is built on the configured
 * cloud base.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { outsideHosts } from '#common/product.ts'
import { codeOf, normalizeSupportEntries, worthRetrying } from './support-entries.ts'

beforeEach(() => void vi.stubGlobal('window', { dovrelDevelopment: { cloudApiBase: 'https://cloud.test' } }))
afterEach(() => void vi.unstubAllGlobals())

const url = `https://${outsideHosts.customerService}/kfid/kfc-1?from=app`
const presales = { role: 'presales', available: true, automated_available: true, url }
/**
 * `available` is the string 'true' here, and only the boolean counts. The entry therefore loses
 * its link, its QR address and `automated_available`, although the answer supplies two of them.
 */
const aftersales = { role: 'aftersales', available: 'true', automated_available: true, url }

test('the contacts come in one order, and only what is truly available has a way to it', () => {
  // The items come in reverse order, the space makes `corp_id` fail its pattern, and 200
  // characters of working hours are cut to 160.
  const answer = { items: [aftersales, presales], corp_id: 'ww 1', work_hours: '时'.repeat(200) }
  expect(normalizeSupportEntries(answer, 'desktop')).toEqual({
    items: [
      expect.objectContaining({
        ...presales,
        name: 'Tamsi',
        qr_url: 'https://cloud.test/v1/support/qr/presales.png?source=desktop',
      }),
      expect.objectContaining({ name: 'Vensu', available: false, automated_available: false, url: '', qr_url: '' }),
    ],
    corp_id: '',
    work_hours: '时'.repeat(160),
  })
  expect(normalizeSupportEntries({ items: [presales, aftersales] }, 'desktop').work_hours).toBe('人工接待时段待配置')
})

// Three items fail on the count before any role is looked at. With two items, a role that occurs
// twice or not at all is a configuration error.
test.each([
  ['客服入口响应无效', null],
  ['客服入口响应无效', { items: [presales, aftersales, aftersales] }],
  ['客服账号配置无效', { items: [presales, presales] }],
  ['客服账号配置无效', { items: [presales, null] }],
  ['微信客服入口地址无效', { items: [{ ...presales, url: `${url}#x` }, aftersales] }],
  ['微信客服入口地址无效', { items: [{ ...presales, url: 'https://elsewhere.test/kfid/kfc-1' }, aftersales] }],
])('a strange answer is refused: %s', (sentence, answer) => {
  expect(() => normalizeSupportEntries(answer, 'desktop')).toThrow(sentence)
})

test('there is always something to scan, or a reason and another try', () => {
  const contacts = normalizeSupportEntries({ items: [presales, aftersales] }, 'desktop')
  const loaded = { contacts, loading: false, broken: [] }
  const broken = { ...loaded, broken: ['presales'] as const }
  const lost = { ...loaded, contacts: null }
  // In order: a valid answer, a picture that failed to load, no valid answer, and a request still
  // running, during which no retry is offered.
  const seen = [loaded, broken, lost, { ...lost, loading: true }].map(state => [
    codeOf(state, 'presales').state,
    worthRetrying(state, 'presales'),
  ])
  expect(seen).toEqual([
    ['cloud', false],
    ['failed', true],
    ['builtin', true],
    ['loading', false],
  ])
  // A valid answer said that this contact is unavailable, so the built-in code is shown without a
  // retry, unlike `lost`, which has no contacts.
  expect([codeOf(loaded, 'aftersales').state, worthRetrying(loaded, 'aftersales')]).toEqual(['builtin', false])
})
