/*
 * Captures a shop's account under a series of keys and compares the snapshots. Each new key makes
 * a new capture, a cursor leads to the next page, and orders hold or fail the capture job behind
 * it.
 */
import { expect, test } from 'vitest'
import { cloudForEachTest } from './fixture.ts'

const here = cloudForEachTest()

test('an account is captured once per key, page by page, and has more followers each time', async () => {
  const token = here.signIn()
  const capture = async (key: string, more = {}) => {
    const body = { platform: 'douyin', account: '街角小馆', ...more }
    return (await here.ask('POST', '/v1/ip-companion/snapshots', { token, key, body })).value
  }
  const byKey = async (key: string) =>
    (await here.ask('GET', `/v1/ip-companion/snapshots/by-key/${key}`, { token })).value

  const first = await capture('capture-1')
  here.pass(60_000)
  // A minute later the same key still gives the first snapshot, with its old follower count.
  expect([await capture('capture-1'), await byKey('capture-1')]).toEqual([first, first])
  const { account, works, nextCursor } = first.snapshot
  const next = (await capture('capture-2', { cursor: nextCursor })).snapshot
  expect(next.account).toMatchObject({ id: account.id, name: '街角小馆' })
  expect(next.account.followers).toBeGreaterThan(account.followers)
  const ids = [...works, ...next.works].map(({ id }) => id)
  // The first page has 40 works and the second 20 others, which makes 60 different ids; a missing
  // cursor marks the last page.
  expect([works.length, new Set(ids).size, next.nextCursor]).toEqual([40, 60, undefined])

  const notes = (await capture('capture-3', { platform: 'xiaohongshu' })).snapshot.works
  expect(notes.every(({ views }: { views: null }) => views === null)).toBe(true)

  // The job stays at this stage until `end` is called, so `running` can be observed reliably.
  const hold = here.order({ do: 'hold-jobs', kind: 'account_capture', stage: 'generating' })
  expect(await capture('capture-4')).toMatchObject({ status: 'running' })
  hold.end()
  expect(await byKey('capture-4')).toMatchObject({ status: 'succeeded' })
  here.order({ do: 'fail-job', kind: 'account_capture' })
  expect(await capture('capture-5')).toMatchObject({ status: 'failed' })
})
