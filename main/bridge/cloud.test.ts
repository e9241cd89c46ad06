/*
 * Tests the cloud channels and the check of promotion links against stub services. The channel
 * tests build the handler table from partial objects, call one handler and compare its answer. The
 * link tests call promotionURL directly and expect either the normalised address or one of two
 * refusals.
 */
import { expect, test, vi } from 'vitest'
import { cloudChannels, promotionURL } from './cloud.ts'

test('an upload is answered with its asset although a copy of it could not be kept', async () => {
  // Stands for two of the three caches, so the loop has to get past two failures before it reaches
  // brandImages.
  const full = { rememberUpload: () => Promise.reject(new Error('ENOSPC')) }
  const brandImages = { rememberUpload: vi.fn(async () => {}) }
  // support and customerConsole have to be objects even when empty: cloudChannels reads their
  // methods while it builds the table.
  const channels = cloudChannels({
    cloud: { upload: async () => ({ id: 'uploaded' }) },
    services: { portrait: full, previewMedia: full, brandImages, support: {}, customerConsole: {} },
    warn() {},
  } as unknown as Parameters<typeof cloudChannels>[0])
  const upload = { kind: 'brand_image', name: '' } as const
  expect(await channels['dovrel:cloud-upload'](upload)).toEqual({ id: 'uploaded' })
  expect(brandImages.rememberUpload).toHaveBeenCalledWith(upload, { id: 'uploaded' })
})

/**
 * The 0 has to survive while both nulls go, which a filter on falsy values would get wrong.
 */
const figures = { date: '2026-12-28', cumulative: null, metrics: { ai_conv_cnt: 0, ai_msg_cnt: null } }
const flow = { nodes: null, trigger: { event: 'customer_message', first_only: null }, own: null }

// The automations row keeps its nulls, since that answer is saved back. The exports row keeps them
// because a cloud error skips the conversion.
test.each([
  ['/dashboard', figures, { date: '2026-12-28', metrics: { ai_conv_cnt: 0 } }],
  ['/outreach/mass_send', { items: [{ data: { operation: null } }] }, { items: [{ data: {} }] }],
  ['/automations', { items: [{ data: flow }] }, { items: [{ data: flow }] }],
  ['/usage/exports', { cloudError: { status: 503, details: null } }, { cloudError: { status: 503, details: null } }],
])('null in the answer of %s is absent, unless the answer is saved back', async (path, answer, expected) => {
  const channels = cloudChannels({
    cloud: { request: async () => answer },
    services: { support: {}, customerConsole: {} },
  } as unknown as Parameters<typeof cloudChannels>[0])
  const request = { method: 'GET', path: `/v1/private-customer${path}` }
  expect(await channels['dovrel:private-customer-request'](request)).toEqual(expected)
})

const api = 'https://api.morvia.example'
const good = 'ref=R-0123456789AB&template=brand'

// The address is checked before the parameters, which decides the message. Port 443 passes because
// URL drops the default port of https, whereas 8443 stays and is refused.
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
  if (refusal) expect(() => promotionURL(address, api)).toThrow(refusal)
  else expect(promotionURL(address, api)).toBe(new URL(address).href)
})
