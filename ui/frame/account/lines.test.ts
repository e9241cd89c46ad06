/*
 * Checks the wording that the account page derives from its queries, with plain objects in place
 * of query results. The cases cover loading, failure and data for the storage and profile lines,
 * and they hold profileOf to the account's own answer.
 */
import { expect, test } from 'vitest'
import type { StorageUsage } from '#common/cloud/answers/account.ts'
import { connectionOf, profileLine, profileOf, storageLines } from './lines.ts'

/**
 * Binary gigabytes: 1024 ** 3 bytes must read as 1.0.
 */
const GB = 1024 ** 3
const usage = (used_bytes: number, more: Partial<StorageUsage> = {}): StorageUsage => ({
  used_bytes,
  warning: false,
  ...more,
})
const cleaned = '系统已自动清理最早上传的素材，为新创作腾出空间。'
/**
 * `used` is the expected figure with one decimal; it may exceed the limit, as 6.24 GB reads "6.2/5
 * GB".
 */
const warning = (used: string) => ({
  title: '云端空间即将用满',
  text: `云端已用 ${used}/5 GB。请清理不用或已过期的数字人形象及项目素材；空间不足时，系统会自动清理最早上传的素材，生成中的素材暂缓。`,
})

// Each row holds the data, the error flag and the expected lines. An error without data must not
// read as loading, and a cleanup drops the "no news" prefix.
test.each([
  [undefined, false, { now: '正在读取空间信息…' }],
  [undefined, true, { now: '空间信息暂时无法读取，请刷新重试。' }],
  [usage(0), false, { now: '暂无新消息 · 云端空间已用 0.0/5 GB' }],
  [usage(GB, { last_auto_cleanup_at: 5 }), false, { happened: cleaned, now: '云端空间已用 1.0/5 GB' }],
  [usage(6.24 * GB, { warning: true }), false, { warning: warning('6.2') }],
  [usage(5 * GB, { warning: true, last_auto_cleanup_at: 5 }), false, { happened: cleaned, warning: warning('5.0') }],
])('the cloud space reads as it stands: %j, failed %s', (data, isError, lines) => {
  // `toEqual` ignores properties that are undefined, so a row can leave out `happened`.
  expect(storageLines({ data, isError })).toEqual(lines)
})

test("a profile counts only when it is the account's own", () => {
  const answer = { profile: { user_id: 'me', name: '小满面包房', role_label: null } }
  const data = profileOf(answer, 'me')
  expect(profileLine({ data, isError: false }, 'name')).toBe('小满面包房')
  expect(profileLine({ data, isError: false }, 'role')).toBe('未设置')
  expect(profileLine({ data, isError: true }, 'name')).toBe('暂时无法读取')
  // Covers another user's profile, an answer without a profile, and no answer.
  for (const other of [answer, {}, null]) expect(() => profileOf(other, 'somebody else')).toThrow()
})

test('only a connection that is known to stand counts as ready', () => {
  // "sleeping" is a state that connectionOf has no entry for, so it falls back to the unavailable
  // line.
  const line = (state: string, isError = false) => connectionOf({ data: { state }, isError }).text
  expect(line('online')).toBe('电脑连接已就绪')
  expect([line('sleeping'), line('online', true), connectionOf({ data: undefined, isError: false }).text]).toEqual(
    Array(3).fill('电脑连接暂时不可用'),
  )
})
