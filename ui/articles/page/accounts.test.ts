/*
 * Pins down how the state of a sync or a binding decides what the user is offered, and how
 * recorded articles become forms.
 */
import { expect, it } from 'vitest'
import { isMoving, isUnfinished, manualForms, newestPending, nextFor, wayForChanges } from './accounts.ts'

// The columns are the state, whether it is unfinished, whether it is polled, and the action
// offered. `not_submitted` is the one row that is unfinished yet not polled.
it.each([
  ['connecting', true, true, null],
  ['uploading', true, true, null],
  ['unknown', true, true, 'check'],
  ['verifying', true, true, 'check'],
  ['not_submitted', true, false, 'retry'],
  ['failed', false, false, 'retry'],
  ['conflict', false, false, 'copy'],
  ['missing', false, false, 'copy'],
  ['succeeded', false, false, null],
])('a sync that is %s', (state, unfinished, moving, next) => {
  expect([isUnfinished({ state }), isMoving({ state }), nextFor({ state })]).toEqual([unfinished, moving, next])
})

// The second column is the part of the advice that varies; an empty one means no advice, because a
// conflict offers a copy instead.
it.each([
  ['uploading', '等这次同步结束'],
  ['not_submitted', '等这次同步结束'],
  ['succeeded', '关闭这里'],
  ['failed', '关闭这里'],
  ['conflict', ''],
])('a sync of an earlier text that is %s', (state, first) => {
  const sync = { state, revisionId: 'earlier' }
  expect(wayForChanges(sync, 'now')).toBe(first && `请${first}，再点一次“同步到微信”`)
  expect(wayForChanges(sync, 'earlier')).toBe('')
})

// `expiresAt` is in seconds and `now` in milliseconds. At 25,000 binding `a` ended at 20,000 and
// `b` lasts until 30,000; at exactly 30,000 `b` is over too. `c` lasts longer but isn't pending.
it('takes up only a binding whose code can still be scanned', () => {
  const row = (id: string, status: string, expiresAt: number) => ({ id, status, expiresAt })
  const rows = [row('a', 'pending', 20), row('b', 'pending', 30), row('c', 'succeeded', 40)]
  expect(newestPending(rows, 25_000)?.id).toBe('b')
  expect(newestPending(rows, 30_000)).toBeNull()
})

// A figure of 0 is known and shows as "0", while null and missing ones become empty. Without an
// account there is still one form to fill in.
it('shows a recorded article with what is known of it', () => {
  const article = { id: 'a', title: '第一篇', publishedAt: '2026-05-01', reads: 0, likes: null }
  const account = { accountId: 'x', manualArticles: [{ ...article, source: 'manual', recordedAt: 1 }] }
  const [form] = manualForms(account as never)
  expect(form).toMatchObject({ id: 'a', title: '第一篇', reads: '0', likes: '', comments: '' })
  expect(manualForms(undefined)).toHaveLength(1)
})
