/*
 * Tests the checks around an upload with a fake usage reader, dialog and notice, so that no cloud
 * or page is needed. The first test covers the question before the upload, the table the notice
 * after it.
 */
import { expect, test, vi } from 'vitest'
import type { StorageUsage } from '#common/cloud/answers/account.ts'
import { NO_SUCH_SERVICE } from '#common/cloud/exchange.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { autoCleanupNotice, createStorageChecks } from './storage-checks.ts'

const usage = (warning: boolean, cleanups = 0): StorageUsage => ({
  used_bytes: 5 * 1024 ** 3,
  warning,
  auto_cleanup_count_7d: cleanups,
})

test('a full cloud asks before the upload, and one that tells nothing lets it go on', async () => {
  const ask = vi.fn(async () => false)
  const before = (read: () => Promise<StorageUsage>) =>
    createStorageChecks({ usage: read, ask }).checkStorageBeforeUpload()
  expect(await before(async () => usage(false))).toEqual(usage(false))
  expect(ask).not.toHaveBeenCalled()
  await expect(before(async () => usage(true))).rejects.toThrow('已取消上传')
  // Each of these means that the usage can't be told, and gives null. The 503 below is a passing
  // failure instead, and must reach the caller.
  const unknown = [
    new CloudCallError({ status: 404, message: '' }),
    new CloudCallError({ status: 502, code: NO_SUCH_SERVICE, message: '' }),
    new Error("Error invoking remote method 'dovrel:cloud-request': Error: 不允许的云端请求"),
  ]
  for (const error of unknown) expect(await before(() => Promise.reject(error))).toBeNull()
  await expect(before(() => Promise.reject(new CloudCallError({ status: 503, message: '中断' })))).rejects.toThrow(
    '中断',
  )
})

/**
 * Usage before, usage now, and part of the expected notice. One more cleanup (0 to 1) takes
 * precedence over the new warning, and a warning that stood before the upload isn't repeated.
 */
const reports: [StorageUsage, StorageUsage, string | undefined][] = [
  [usage(false), usage(true, 1), autoCleanupNotice],
  [usage(false), usage(true), '云端已用 5.0/5 GB'],
  [usage(true), usage(true), undefined],
]
test.each(reports)('after the upload %#', async (before, now, sentence) => {
  const notice = vi.fn(() => '')
  const { reportStorageAfterUpload } = createStorageChecks({ usage: async () => now, notice })
  await reportStorageAfterUpload(before, async () => {})
  await reportStorageAfterUpload(before, () => Promise.reject(new Error('登录账号已变化')))
  // One notice for two calls: the second call's account check fails, which must silence it.
  expect(notice.mock.calls.length).toBe(sentence ? 1 : 0)
  if (sentence) expect(notice).toHaveBeenCalledWith(expect.stringContaining(sentence), expect.anything())
})
