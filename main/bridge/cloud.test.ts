import { expect, test, vi } from 'vitest'
import { cloudChannels, promotionURL } from './cloud.ts'

test('an upload is answered with its asset although a copy of it could not be kept', async () => {
  const full = { rememberUpload: () => Promise.reject(new Error('ENOSPC')) }
  const brandImages = { rememberUpload: vi.fn(async () => {}) }
  const channels = cloudChannels({
    cloud: { upload: async () => ({ id: 'uploaded' }) },
    services: { portrait: full, previewMedia: full, brandImages, support: {}, customerConsole: {} },
    warn() {},
  } as unknown as Parameters<typeof cloudChannels>[0])
  const upload = { kind: 'brand_image', name: '' } as const
  expect(await channels['dovrel:cloud-upload'](upload)).toEqual({ id: 'uploaded' })
  expect(brandImages.rememberUpload).toHaveBeenCalledWith(upload, { id: 'uploaded' })
})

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
  if (refusal) expect(() => promotionURL(address, api)).toThrow(refusal)
  else expect(promotionURL(address, api)).toBe(new URL(address).href)
})
