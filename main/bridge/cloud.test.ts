import { expect, test, vi } from 'vitest'
import { cloudChannels } from './cloud.ts'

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
