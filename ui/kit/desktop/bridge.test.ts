/*
 * Runs the bridge's browser substitute against a stubbed window that has only an open function,
 * and a fetch that answers 503.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { outsideHosts } from '#common/product.ts'
import { getDesktopBridge } from './bridge.ts'

const open = vi.fn()
beforeEach(() => {
  open.mockClear()
  vi.stubGlobal('window', { open })
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }))
})
afterEach(() => void vi.unstubAllGlobals())

test('without the program every operation answers, or says in a sentence why it can not', async () => {
  // Left out because it returns an unsubscribe function instead of a promise, so the catch below
  // would fail on it.
  const { onSessionChanged: _, ...operations } = getDesktopBridge()
  for (const [name, operation] of Object.entries(operations)) {
    const answer = (operation as (input: object) => Promise<unknown>)({ url: '' })
    // Only rejections are checked; operations that resolve pass. The name tells which one failed.
    await answer.catch(({ message }) => expect(message, name).toMatch(/桌面客户端|^浏览器预览|客服入口/))
  }
})

test('only a link of customer service is opened as one', async () => {
  const { openCustomerService } = getDesktopBridge()
  await expect(openCustomerService({ url: 'https://elsewhere.test/kfid/a' })).rejects.toThrow('微信客服入口地址无效')
  const url = `https://${outsideHosts.customerService}/kfid/a`
  await openCustomerService({ url })
  // A single recorded call also proves that the rejected link opened nothing.
  expect(open.mock.calls).toEqual([[url, '_blank', 'noopener,noreferrer']])
})
