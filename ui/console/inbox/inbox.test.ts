/*
 * Checks the inbox's small rules with literal values: which media a channel takes, how names,
 * sizes and texts are fitted, when a customer has waited too long, and how one filter choice
 * changes others. Nothing is rendered or sent, and the current time is passed in as a number, so
 * lateness can be tested to the millisecond.
 */
import { expect, test } from 'vitest'
import { uploadName } from '../shared/files/local-files.ts'
import { formatBytes } from '../shared/thread/attachments.tsx'
import { choose, isLate, isMarked, noFilter } from './list/conversations.ts'
import { messageTextOf } from './talk/conversation-actions.ts'
import { attachmentTrouble, imageTrouble } from './talk/media-send.ts'

const MB = 1_048_576

// The last column is the expected message, empty if the picture is accepted. Exactly 2 MB passes
// and one byte more fails, the ending counts in either case, and an empty file gets the same
// message as one that is too large.
test.each([
  ['照片.JPG', 2 * MB, 'wechat_kf', ''],
  ['照片.jpg', 2 * MB + 1, 'wechat_kf', '支持JPG、PNG格式，最大2MB'],
  ['动图.gif', 10 * MB, 'wecom', ''],
  ['动图.gif', 1, 'douyin', '支持JPG、PNG格式，最大5MB'],
  ['空.png', 0, 'wecom', '支持JPG、PNG、GIF格式，最大10MB'],
])('the picture %s of %i bytes on %s: "%s"', (name, size, platform, trouble) =>
  expect(imageTrouble({ name, size }, platform)).toBe(trouble),
)

// The .mov of 25 MB fails for its size and the one of 5 MB for its format, so the size is judged
// first. The limit depends on the channel: 15 MB of .mp4 pass on wecom but not on wechat_kf.
test.each([
  ['店.mov', 25 * MB, 'video', 'wecom', '视频大小不能超过20MB'],
  ['店.mov', 5 * MB, 'video', 'wecom', '该渠道不支持的附件格式'],
  ['店.mp4', 15 * MB, 'video', 'wechat_kf', '视频大小不能超过10MB'],
  ['店.mp4', 15 * MB, 'video', 'wecom', ''],
  ['价目.XLSX', 15 * MB, 'file', 'wechat_kf', ''],
  ['价目.txt', 0, 'file', 'wecom', '文件大小不能超过20MB'],
] as const)('the attachment %s of %i bytes as a %s on %s: "%s"', (name, size, kind, platform, trouble) =>
  expect(attachmentTrouble({ name, size }, kind, platform)).toBe(trouble),
)

test('a file name that is too long for the cloud keeps its beginning and its ending', () => {
  expect(uploadName({ name: '价目.xlsx' })).toBe('价目.xlsx')
  // 155 characters and the 5 of '.xlsx' make 160 in all.
  expect(uploadName({ name: `${'价'.repeat(200)}.xlsx` })).toBe(`${'价'.repeat(155)}.xlsx`)
})

test('sizes are told in their unit', () =>
  expect([1023, 1024, MB].map(formatBytes)).toEqual(['1023 B', '1.00 KB', '1.00 MB']))

test('a text is trimmed, cut to what the cloud takes, and never inside a character', () => {
  expect(messageTextOf('  在的 \n')).toEqual({ text: '在的', isCut: false })
  expect(messageTextOf('a'.repeat(3005))).toEqual({ text: 'a'.repeat(3000), isCut: true })
  // The emoji takes two UTF-16 units, so the text has 2999 + 2 = 3001. A cut at 3000 would leave
  // half of it, so it goes as a whole.
  expect(messageTextOf(`${'a'.repeat(2999)}🥐`)).toEqual({ text: 'a'.repeat(2999), isCut: true })
})

test('a customer has waited too long from the very second, or when the cloud says so', () => {
  const reminder = { phase: 'first', elapsed_seconds: 15, threshold_seconds: 20, overdue: false }
  // At 1000 ms, 15 of 20 seconds had passed. The other 5 end at 1000 + 5000 = 6000, which is late
  // already.
  expect([1000, 5999, 6000].map(now => isLate(reminder, 1000, now))).toEqual([false, false, true])
  // The page's clock stands still while no customer is waiting.
  expect(isLate(reminder, 90_000, 1000)).toBe(false)
  // The overdue flag decides alone, though no second has elapsed.
  expect(isLate({ ...reminder, elapsed_seconds: 0, overdue: true }, 0, 0)).toBe(true)
})

test('a colleague takes the place of a group, and the search stays', () => {
  const filter = { ...noFilter, group: 'ai', q: '林', withAi: 'yes', aiStatus: 'active' } as const
  // Choosing a member resets group and aiStatus, while q and withAi stay.
  const next = { ...filter, ...choose({ member: 'm' }) }
  expect(next).toEqual({ ...noFilter, group: 'all', member: 'm', q: '林', withAi: 'yes' })
  // The group 'all' isn't marked here, although next.group is 'all', since a member is chosen.
  expect(isMarked(next, 'all')).toBe(false)
})
