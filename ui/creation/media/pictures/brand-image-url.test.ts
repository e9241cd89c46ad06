/*
 * Checks which source wins for a brand image, when look-ups are shared, and that a change of
 * account cuts off those still running.
 */
import { expect, test, vi } from 'vitest'
import { brandImageKey, createBrandImageUrls } from './brand-image-url.ts'

const kept = { asset: {}, url: 'kept', cached: true }
const urlsWith = (getBrandImage: () => Promise<typeof kept | null>) =>
  createBrandImageUrls({ bridge: () => ({ getBrandImage }), media: async () => ({ url: 'signed' }) })

test.each([
  ['has the picture', async () => kept, 'kept'],
  ['has none', async () => null, 'signed'],
  ['cannot read it', () => Promise.reject(new Error('图片读取失败')), 'signed'],
  ['has another account', () => Promise.reject(new Error('登录账号已变化')), '登录账号已变化'],
])('when this machine %s', async (_, getBrandImage, outcome) => {
  const address = urlsWith(getBrandImage).url('a:1', 'a', 1, 'logo', false)
  // Turning a rejection into its message lets one column hold both URLs and errors.
  expect(await address.catch(error => error.message)).toBe(outcome)
})

test('one look-up a picture and size, and nothing of it reaches the next account', async () => {
  const getBrandImage = vi.fn(async () => kept)
  const { url, memo } = urlsWith(getBrandImage)
  // The two thumbnails share a look-up and the full size needs its own: three calls, two reads.
  await Promise.all([false, false, true].map(full => url('a:1', 'a', 1, 'logo', full)))
  expect(getBrandImage).toHaveBeenCalledTimes(2)

  const late = url('a:1', 'a', 1, 'shop', false)
  // Switches the account before the look-up for shop has settled, so its late answer must be
  // refused.
  void url('b:2', 'b', 2, 'logo', false)
  await expect(late).rejects.toThrow('登录账号已变化')
  expect(memo.known(brandImageKey('a:1', 'logo', false))).toBeUndefined()
})
