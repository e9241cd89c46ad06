/*
 * Tests how outside pictures and pages become JPEG data URLs, in a real browser shell that the
 * tests share. One test feeds bytes to the decoder, the other captures a page over a pretended
 * network. Results are recoded to PNG to learn their size, which also proves that they can be
 * decoded.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createCapture } from '#main/articles/outside/capture.ts'
import { createBrowserDecoder } from '#main/articles/outside/images.ts'
import { pretendInternet } from '#platform/node/fixture.ts'
import { startShell } from '#platform/shell/chromium/fixture.ts'
import type { DesktopShell, Page } from '#platform/shell/index.ts'

let setting: Awaited<ReturnType<typeof startShell>>
beforeAll(async () => {
  setting = await startShell()
})
afterAll(() => setting.end())

/**
 * Only the JPEG prefix is removed; with another type the prefix would stay and spoil the bytes.
 */
const bytesOf = (dataUrl: string) => Buffer.from(dataUrl.replace(/^data:image\/jpeg;base64,/, ''), 'base64')
const red = 'R0lGODdhAgABAIAAAP8AAP///ywAAAAAAgABAAACAgQKADs='

test('the isolated page decodes what a browser can show, and says so of anything else', async () => {
  const decode = createBrowserDecoder(setting.shell)
  const picture = await decode(Buffer.from(red, 'base64'))
  expect(await setting.shell.recode(bytesOf(picture), { type: 'png' })).toMatchObject({ width: 2, height: 1 })
  await expect(decode(Buffer.from('<svg onload="alert(1)">'))).rejects.toThrow('图片文件无法解码')
})

test('a public page is photographed without its scripts; what isn’t public is never asked for', async () => {
  // One name leads to a public address and the other to one in the private 10.x range, so only the
  // first may be captured.
  const { network } = await pretendInternet({ 'news.example': ['8.8.8.8'], 'home.example': ['10.0.0.1'] }, () => {})
  const content = '<body style="background:#f60"><script>document.body.remove()</script><h1>新闻'
  // Tests can't reach the internet: this page replaces the one from outside.
  const createWindow: DesktopShell['createWindow'] = async options => {
    const window = await setting.shell.createWindow(options)
    // Takes no notice of the address it is given and shows the prepared content.
    const load = () => window.page.load(`data:text/html;charset=utf-8,${encodeURIComponent(content)}`)
    // The copies inherit from the real page and window, so what isn't replaced here still reaches
    // the originals.
    const page: Page = Object.assign(Object.create(window.page), { load })
    return Object.assign(Object.create(window), { page, destroy: window.destroy })
  }
  const { partition, recode } = setting.shell
  const capture = createCapture({ shell: { partition, recode, createWindow }, network })
  const url = 'https://news.example/today'
  const { src, ...rest } = await capture(url)
  expect(rest).toEqual({ alt: '参考资料页面', sourceUrl: url })
  expect(await recode(bytesOf(src), { type: 'png' })).toMatchObject({ width: 960, height: 730 })
  // The replaced `load` would show its content for this address too, so the refusal can't come
  // from a failed load.
  await expect(capture('https://home.example/')).rejects.toThrow('参考链接无法截图，请检查地址')
})
