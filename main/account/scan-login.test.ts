/*
 * Tests signing in by a scanned code, from the start through polling to the finish, with a fake
 * cloud. Held answers keep a request open while the test replaces or cancels the scan, which shows
 * that late answers are dropped. A scan that is gone reads as 'cancelled', and each test ends with
 * that check.
 */
import { expect, test } from 'vitest'
import { webSiteOrigins } from '#common/product.ts'
import { heldAnswer, idOf, receipt, setUp } from './fixture.ts'

const start = '/v1/auth/scan/start'
const status = '/v1/auth/scan/status'
const finish = '/v1/auth/scan/finish'

const scan = (id: string, more = {}) => ({
  id,
  polling_token: 'e'.repeat(48),
  expires_at: 5,
  qr_url: `${webSiteOrigins[0]}/v1/public/sales/registration/qr?login=${id}`,
  ...more,
})

test('a scanned code signs in once it is confirmed', async () => {
  const { auth, answers, count } = setUp()
  expect(await auth.scanStatus()).toEqual({ status: 'cancelled' })
  answers[start] = () => ({ body: scan(idOf('a')) })
  expect(await auth.startScan()).toEqual({ qr_url: scan(idOf('a')).qr_url, expires_at: 5 })
  answers[status] = () => ({ body: { status: 'scanned' } })
  // Two polls at the same time share one request, as the count below confirms.
  expect(await Promise.all([auth.scanStatus(), auth.scanStatus()])).toEqual(Array(2).fill({ status: 'scanned' }))
  expect(count(status)).toBe(1)
  answers[status] = () => ({ body: { status: 'confirmed' } })
  answers[finish] = ({ body }) => {
    expect(body).toEqual({ id: idOf('a'), polling_token: 'e'.repeat(48) })
    // Runs while the finish request is open, when cancelling is refused.
    expect(() => auth.cancelScan()).toThrow('登录正在确认，请稍候')
    // Fails for want of a phone number and must not disturb the scan that is being finished.
    auth.login({}).catch(() => {})
    return { body: receipt('scan') }
  }
  expect(await auth.scanStatus()).toEqual({ status: 'signed_in', session: auth.snapshot() })
  expect(auth.snapshot()).toMatchObject({ user: { id: 'ann' }, reason: 'login' })
  expect(await auth.scanStatus()).toEqual({ status: 'cancelled' })
})

test('only the newest code counts', async () => {
  const { auth, answers } = setUp()
  const late = heldAnswer()
  answers[start] = late.answer
  const first = auth.startScan()
  await late.asked
  answers[start] = () => ({ body: scan(idOf('b')) })
  await auth.startScan()
  // The older start is answered last and must not replace the newer code.
  late.give({ body: scan(idOf('a')) })
  await expect(first).rejects.toMatchObject({ code: 'AUTH_SESSION_CHANGED' })

  const confirmed = heldAnswer()
  answers[status] = confirmed.answer
  const poll = auth.scanStatus()
  await confirmed.asked
  auth.cancelScan()
  expect(await auth.scanStatus()).toEqual({ status: 'cancelled' })
  // Even a confirmation comes too late once the scan is cancelled.
  confirmed.give({ body: { status: 'confirmed' } })
  await expect(poll).rejects.toMatchObject({ code: 'AUTH_SESSION_CHANGED' })

  await auth.startScan()
  // Outside a running finish, a mere attempt to sign in by phone drops the scan, even if its input
  // is refused.
  await expect(auth.login({})).rejects.toThrow('请输入有效的手机号')
  expect(await auth.scanStatus()).toEqual({ status: 'cancelled' })
})

test.each([
  { qr_url: `https://cloud.test/v1/public/sales/registration/qr?login=${idOf('a')}` },
  { qr_url: `${webSiteOrigins[0]}/v1/public/sales/registration/qr?login=${idOf('a')}&next=x` },
  { qr_url: 'qr' },
  { polling_token: 'e'.repeat(32) },
  { expires_at: '5' },
])('a code that does not lead to our own web site is refused: %j', async more => {
  const { auth, answers } = setUp()
  // Each row breaks one field: another host, an extra parameter, no URL, a token of 32 characters
  // instead of 48, or a time given as text.
  answers[start] = () => ({ body: scan(idOf('a'), more) })
  await expect(auth.startScan()).rejects.toMatchObject({ code: 'AUTH_UNAVAILABLE', status: 503 })
  expect(await auth.scanStatus()).toEqual({ status: 'cancelled' })
})
