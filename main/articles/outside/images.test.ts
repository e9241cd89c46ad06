/*
 * Runs the image importer against a pretended internet and a shell whose `recode` is a mock, so
 * the checks on address, status, type and size are real while no picture is decoded. The paths in
 * `answers` choose what the server sends, and `setUp` builds a fresh importer with its own mock
 * for each test case.
 */
import { expect, test, vi } from 'vitest'
import { pretendInternet } from '#platform/node/fixture.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import { createImageImporter } from './images.ts'

/** The head of a PNG of this size; nothing that could be drawn. */
function png(width: number, height: number, length = 40) {
  // The size lies where a PNG header keeps it, with the width at byte 16 and the height at byte
  // 20; `length` pads the file to try the byte limit.
  const bytes = Buffer.alloc(length)
  bytes.write('\x89PNG\r\n\x1a\n', 'latin1')
  bytes.writeUInt32BE(width, 16)
  bytes.writeUInt32BE(height, 20)
  return bytes
}

/**
 * Two entries sit at the byte limit, 2,000,000 and one more. `/bomb` is tiny in bytes but claims
 * 8001 × 10,000 = 80,010,000 pixels, just over the 80,000,000 allowed.
 */
const answers: Record<string, [type: string, body: Buffer, status?: number]> = {
  '/good': ['image/png; charset=x', png(800, 600)],
  '/largest': ['IMAGE/PNG', png(1, 1, 2_000_000)],
  '/gone': ['image/png', png(1, 1), 404],
  '/page': ['text/html', png(1, 1)],
  '/large': ['image/png', png(1, 1, 2_000_001)],
  '/bomb': ['image/png', png(8001, 10_000)],
}

async function setUp(resolve?: () => Promise<string[]>) {
  // `home` has a public and a private address: a single private one is enough for a refusal.
  const { network } = await pretendInternet(
    { shop: ['8.8.8.8'], home: ['8.8.8.8', '10.0.0.1'] },
    (request, response) => {
      // Promises 99 bytes, sends one and drops the connection, so reading the body fails after a
      // good header.
      if (request.url === '/cut') {
        response
          .writeHead(200, { 'content-type': 'image/png', 'content-length': 99 })
          .write('x', () => response.destroy())
        return
      }
      const [type, body, status = 200] = answers[request.url ?? ''] ?? ['', Buffer.alloc(0)]
      response.writeHead(status, { 'content-type': type }).end(body)
    },
  )
  const recode = vi.fn(async () => ({ bytes: Buffer.from('jpeg'), width: 1, height: 1 }))
  const shell = { recode } as unknown as DesktopShell
  // Spread only when given, since an undefined `resolve` would replace the network's own.
  return { importImage: createImageImporter({ shell, network: { ...network, ...(resolve && { resolve }) } }), recode }
}

test('a public picture becomes a JPEG of a bearable size', async () => {
  const { importImage, recode } = await setUp()
  const src = `data:image/jpeg;base64,${Buffer.from('jpeg').toString('base64')}`
  // The source URL comes back normalised, with a lowercase scheme and no default port.
  expect(await importImage('HTTPS://shop:443/good')).toEqual({ src, sourceUrl: 'https://shop/good' })
  expect(recode).toHaveBeenCalledWith(answers['/good']?.[1], { fit: 1920, type: 'jpeg', quality: 0.85 })
  await importImage('https://shop/largest')
  // Base64 grows by a third: 2,100,000 bytes become 2,800,000 characters, too long for an article.
  recode.mockResolvedValue({ bytes: Buffer.alloc(2_100_000), width: 1, height: 1 })
  await expect(importImage('https://shop/good')).rejects.toThrow('图片过大，请压缩后插入')
})

test.each([
  ['no such name', () => Promise.reject(new Error('getaddrinfo ENOTFOUND shop')), '/good'],
  ['a connection that ends in the middle', undefined, '/cut'],
])('%s is told in words that the user understands', async (_, resolve, path) => {
  const { importImage } = await setUp(resolve)
  await expect(importImage(`https://shop${path}`)).rejects.toThrow('图片链接连接失败，请检查网络，或换一张图片')
})

test.each([
  ['nonsense', '图片链接无效'],
  ['http://shop/good', '请使用公开的 HTTPS 图片链接'],
  ['https://192.168.1.1/good', '图片地址不能是内网地址'],
  ['https://home/good', '图片地址不能是内网地址'],
  ['https://shop/gone', '图片链接暂时无法读取'],
  ['https://shop/page', '链接没有返回可用图片'],
  ['https://shop/large', '请选择2MB以内的图片'],
  ['https://shop/bomb', '图片文件无法解码'],
])('%s is refused: %s', async (url, sentence) => {
  const { importImage, recode } = await setUp()
  await expect(importImage(url)).rejects.toThrow(sentence)
  // Each refusal has to come before the shell is given any bytes.
  expect(recode).not.toHaveBeenCalled()
})
