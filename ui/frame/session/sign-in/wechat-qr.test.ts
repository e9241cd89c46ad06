/*
 * Runs the QR polling against a fake bridge and fake time, checking the pace of the status calls,
 * the codes that can't be used any more and the end of an attempt. `setUp` starts an attempt at
 * once and records each bridge action in order; the tests then swap the answers of the `status`
 * mock and move the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createWechatQr, isCovered, qrLine } from './wechat-qr.ts'

// `createWechatQr` takes `Date.now` as its clock when it is called, so the fake time has to be in
// place before `setUp`.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const image = 'data:image/png;base64,AAAA'
const waiting = { status: 'waiting', expires_in: 120, image }

function setUp() {
  const status = vi.fn(async (): Promise<object> => ({ status: 'waiting', expires_in: 120 }))
  const calls: string[] = []
  const onSession = vi.fn()
  const onPhoneNeeded = vi.fn()
  const wechatLogin = vi.fn(async ({ action }: { action: string }) => {
    calls.push(action)
    return (action === 'status' ? await status() : waiting) as typeof waiting
  })
  const qr = createWechatQr({ bridge: () => ({ wechatLogin }), onSession, onPhoneNeeded })
  qr.refresh()
  const asked = () => status.mock.calls.length
  /** Milliseconds until the next status call. */
  async function untilAsked() {
    const before = asked()
    let waited = 0
    // The cap ends the loop when polling has stopped; the result is then 20000.
    for (; asked() === before && waited < 20_000; waited += 100) await vi.advanceTimersByTimeAsync(100)
    return waited
  }
  return { qr, status, calls, onSession, onPhoneNeeded, asked, untilAsked, line: () => qrLine(qr.store.read()) }
}

test('the cloud is asked every 1.5 seconds, less often while it fails, and the code stays in view', async () => {
  const { qr, status, untilAsked, line } = setUp()
  expect([await untilAsked(), await untilAsked()]).toEqual([1500, 1500])
  status.mockRejectedValue(new Error('登录验证暂不可用，请检查网络后重试'))
  // The first wait was set before any failure. After one failure it is 1500 * 2 = 3000, after two
  // 1500 * 4 = 6000, and the exponent stops at 2.
  expect([await untilAsked(), await untilAsked(), await untilAsked(), await untilAsked()]).toEqual([
    1500, 3000, 6000, 6000,
  ])
  expect([line(), isCovered(qr.store.read())]).toEqual(['连接暂不可用，正在重试', true])
  status.mockResolvedValue({ status: 'waiting', expires_in: 120 })
  // The first wait still dates from the last failure; the success then resets the count.
  expect([await untilAsked(), await untilAsked()]).toEqual([6000, 1500])
  expect(qr.store.read()).toMatchObject({ image, message: '' })
})

test.each([
  ['its time is over', async () => ({ status: 'waiting', expires_in: 1 }), '二维码已过期，请刷新'],
  [
    'the cloud has dropped it',
    () => Promise.reject(new Error('本次微信登录已失效，请刷新二维码')),
    '二维码已过期，请刷新',
  ],
  ['it was used already', async () => ({ status: 'consumed', expires_in: 9 }), '二维码已过期，请刷新'],
  ['there is none', async () => ({ status: 'unavailable', expires_in: 9 }), '二维码暂不可用'],
])('a code that leads nowhere offers a new one: %s', async (_, answer, sentence) => {
  const { qr, status, calls, asked, line } = setUp()
  status.mockImplementation(answer)
  await vi.advanceTimersByTimeAsync(60_000)
  // One call each: with `expires_in` 1 the answer at 1500 ms puts the deadline at 2500, so the
  // turn at 3000 ends without asking.
  expect([asked(), line(), isCovered(qr.store.read())]).toEqual([1, sentence, true])
  qr.refresh()
  expect(calls).toEqual(['start', 'status', 'cancel', 'start'])
  expect(line()).toBe('微信扫一扫')
})

test('a missing phone number ends the asking but keeps the attempt; a late answer after the end is dropped', async () => {
  const { qr, status, calls, onSession, onPhoneNeeded } = setUp()
  status.mockResolvedValueOnce({ status: 'needs_phone', expires_in: 100 })
  await vi.advanceTimersByTimeAsync(60_000)
  expect([onPhoneNeeded.mock.calls.length, calls]).toEqual([1, ['start', 'status']])

  let answer = (_: object) => {}
  status.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
  qr.refresh()
  await vi.advanceTimersByTimeAsync(1500)
  // The status call is still pending here, so its answer finds the attempt no longer running.
  qr.stop()
  answer({ status: 'complete', session: {} })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(onSession).not.toHaveBeenCalled()
  expect(calls).toEqual(['start', 'status', 'cancel', 'start', 'status', 'cancel'])
})
