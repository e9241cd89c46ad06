/*
 * Runs the agreement gate against a plain object that plays the device's storage. The tests follow
 * the notices from opening to confirmation, then the missing consent, then a storage that throws.
 * Results are read from the gate's store, the stored record and the last message.
 */
import { expect, test, vi } from 'vitest'
import { createAgreement, noticeVersion } from './agreement-gate.ts'

/**
 * Written out again, so a changed key in the gate makes these tests fail.
 */
const key = 'morvia.login-notice.dismissed-version'

function setUp(stored: Record<string, string> = {}) {
  const say = vi.fn()
  const storage = {
    getItem: (name: string) => stored[name] ?? null,
    setItem: (name: string, value: string) => void Object.assign(stored, { [name]: value }),
    removeItem: (name: string) => void delete stored[name],
  }
  // Each call is like mounting the sign-in form anew: what was confirmed in memory is gone, and
  // only `stored` carries over.
  const appear = () => createAgreement({ storage, say })
  return { say, storage, stored, appear, agreement: appear() }
}

test('the notices stand before every sign-in until they are confirmed', () => {
  // A dismissal of another version does not count, so the notices open.
  const { agreement, stored, appear } = setUp({ [key]: '2025-01-01.1' })
  expect(agreement.store.read().dialog).toBe('notice')
  agreement.close()
  expect([agreement.checkAgreement(), agreement.store.read().dialog]).toEqual([false, 'notice'])

  agreement.confirmNotice()
  // The array is filled from left to right, so the check runs before the dialog is read. `stored`
  // is empty because confirming without the checkbox also removes the old entry.
  expect([agreement.checkAgreement(), agreement.store.read().dialog, stored]).toEqual([true, null, {}])
  const next = appear()
  expect(next.store.read().dialog).toBe('notice')
  next.setHideNextTime(true)
  next.confirmNotice()
  expect(stored).toEqual({ [key]: noticeVersion })
  expect([appear().checkAgreement(), appear().store.read().dialog]).toEqual([true, null])
})

test('without the agreement the notices stay closed and the reason is told', () => {
  const { agreement, say } = setUp()
  agreement.close()
  // This clears the message too, so the text expected below must come from the check.
  agreement.setAgreed(false)
  expect([agreement.checkAgreement(), agreement.store.read().dialog]).toEqual([false, null])
  expect(say).toHaveBeenLastCalledWith('请先阅读并同意《用户协议》后登录。')
})

test('a device that keeps nothing still lets the user sign in', () => {
  const { storage, appear, say } = setUp()
  const refuse = () => {
    throw new Error('no storage')
  }
  // Changes the same object that `appear` uses, and has to happen before it, since creating an
  // agreement reads the storage at once.
  Object.assign(storage, { getItem: refuse, setItem: refuse, removeItem: refuse })
  const agreement = appear()
  agreement.confirmNotice()
  expect(say).toHaveBeenLastCalledWith('本次已确认；当前设备无法保存显示偏好，下次登录可能仍会提醒。')
  expect(agreement.checkAgreement()).toBe(true)
})
