/*
 * Tests where the URL of an asset is taken from: this machine's store, its cache of brand images,
 * or the cloud. The fakes count the cloud calls and can change the account in the middle of one.
 */
import { expect, test, vi } from 'vitest'
import { createMediaLookup } from './asset-media.ts'
import { fakeAccount } from './fixture.ts'

function setUp(kind: string) {
  const account = fakeAccount()
  // Acts as an empty cache: a look that is `localOnly` finds nothing, while one that may download
  // returns the picture.
  const getBrandImage = vi.fn(async ({ localOnly }: { localOnly?: boolean }): Promise<unknown> => {
    return localOnly ? null : { url: 'kept' }
  })
  const call = vi.fn(async () => ({ asset: { id: 'x', kind }, url: 'signed' }))
  const bridge = () => ({ getSession: account.getSession, getBrandImage }) as never
  const find = createMediaLookup({ bridge, call: call as never, localMedia: async () => ({ url: 'local' }) as never })
  return { account, getBrandImage, call, find }
}

test('a brand image comes from this machine, once with the help of the cloud and then without', async () => {
  const { getBrandImage, call, find } = setUp('brand_image')
  expect(await find('x')).toEqual({ url: 'kept' })
  expect(call).toHaveBeenCalledTimes(1)
  // From here the cache answers the first look, so the count of cloud calls stays at one.
  getBrandImage.mockResolvedValue({ url: 'kept' })
  await find('x')
  expect(call).toHaveBeenCalledTimes(1)
  // A broken cache falls back to the cloud's link, but a changed account must not: that error is
  // passed on.
  getBrandImage.mockRejectedValue(new Error('图片下载不完整'))
  expect(await find('x')).toMatchObject({ url: 'signed' })
  getBrandImage.mockRejectedValue(new Error('登录账号已变化'))
  await expect(find('x')).rejects.toThrow('登录账号已变化')
})

test("nobody gets the link of another account's asset", async () => {
  const { account, call, find } = setUp('video')
  expect(await find('x')).toMatchObject({ url: 'signed' })
  expect(await find('local-1')).toEqual({ url: 'local' })
  // The account changes while the link is being fetched. The check after the call then rejects,
  // and the link is dropped.
  call.mockImplementation(async () => {
    account.signIn('b')
    return { asset: { id: 'x', kind: 'video' }, url: 'signed' }
  })
  await expect(find('x')).rejects.toThrow('登录账号已变化')
})
