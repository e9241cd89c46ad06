/*
 * Checks the search and transcription clients against a scripted cloud, and the history against a
 * map. The fake logs each request as a short line, so the tests can tell a new submission from a
 * lookup or a resend by its method and key. Time is simulated through the recorded pauses, so the
 * polling limit is reached without real waiting.
 */
import { describe, expect, test } from 'vitest'
import { Failure } from '#common/failure.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import { createDiscoverySearchClient } from './discovery.ts'
import { historyFor, readSearchHistory, rememberSearch } from './history.ts'
import { createTranscriptions } from './transcriptions.ts'

const id = 'a'.repeat(32)
const refusal = (status?: number, message = '不行') => new Failure(message, { status })

/** A fake cloud that gives these answers in order and repeats the last one. */
function answering(...answers: unknown[]) {
  const sent: string[] = []
  async function request(method: string, path: string, _?: unknown, key?: string) {
    // A submission reads "POST k1" and a lookup "GET /by-key/k1"; the filter drops an empty path
    // or a missing key.
    sent.push([method, path.replace('/v1/discovery/searches', ''), key].filter(Boolean).join(' '))
    // The last answer stays in the array. Since `answers` is handed out as well, a test can
    // replace that entry midway.
    const answer = answers.length > 1 ? answers.shift() : answers[0]
    if (answer instanceof Error) throw answer
    return answer
  }
  return { sent, request: request as CloudCall, answers }
}

describe('a search of the video platform', () => {
  const running = { id, keyword: '花', status: 'running' }
  const found = (likes: unknown = null) => ({
    ...running,
    status: 'succeeded',
    result: { items: [{ source_id: '12345', title: '花', likes }] },
  })

  function setUp(...answers: unknown[]) {
    const cloud = answering(...answers)
    const world = { session: '1:u', pauses: [] as number[], keys: 0 }
    const client = createDiscoverySearchClient(cloud.request, 'desktop', async () => world.session, {
      // The clock is the sum of all pauses so far, so it advances only when the client waits.
      now: () => world.pauses.reduce((sum, ms) => sum + ms, 0),
      wait: async ms => world.pauses.push(ms),
      newKey: () => `k${++world.keys}`,
    })
    return { ...cloud, ...client, world }
  }

  // None of these tells whether the search has begun, so it must be looked up under its key rather
  // than submitted twice. The third answer fails because its keyword has a trailing space.
  test.each([refusal(500), refusal(), { ...running, keyword: '花 ' }])('is looked up after %s', async first => {
    const { search, sent } = setUp(first, found())
    await search(' 花 ')
    expect(sent).toEqual(['POST k1', 'GET /by-key/k1'])
  })

  test.each([refusal(402), refusal(422), refusal(503), { ...running, status: 'cancelled' }])(
    'begins anew after %s',
    async first => {
      const { search, sent } = setUp(first, found())
      await expect(search('花')).rejects.toThrow(/不行|搜索已停止/)
      await search('花')
      expect(sent).toEqual(['POST k1', 'POST k2'])
    },
  )

  // The 504 leads to a lookup, whose 404 shows that nothing arrived. The record keeps its key, so
  // the second call posts k1 again.
  test('that never arrived is sent again under its key', async () => {
    const { search, sent } = setUp(refusal(504), refusal(404), found())
    await expect(search('花')).rejects.toThrow()
    await search('花')
    expect(sent).toEqual(['POST k1', 'GET /by-key/k1', 'POST k1'])
  })

  test('that takes too long is taken up again, by two callers as by one', async () => {
    const { search, sent, world, answers } = setUp(running)
    await expect(search('花')).rejects.toMatchObject({ code: 'SEARCH_PENDING' })
    expect(world.pauses).toEqual([...Array(10).fill(500), ...Array(120).fill(1000)])
    answers[0] = found()
    await Promise.all([search('花'), search('花')])
    expect(new Set(sent)).toEqual(new Set(['POST k1', `GET /${id}`]))
    await Promise.all([search('花'), search('花')])
    // Both callers share one record: the first creates it and the second finds it, which makes k2
    // a single submission.
    expect(sent.filter(line => line.startsWith('POST'))).toEqual(['POST k1', 'POST k2'])
  })

  test('ends with its account, and the next one submits its own', async () => {
    const { search, sent, world } = setUp(running, found())
    // Runs as the progress callback, so the account changes after the first answer. The guard then
    // stops the search before any lookup is sent.
    const leave = () => Object.assign(world, { session: '2:v' })
    await expect(search('花', undefined, leave)).rejects.toThrow('登录账号已变化，请重新搜索')
    await search('花')
    expect(sent).toEqual(['POST k1', 'POST k2'])
  })

  // The fake repeats its answer, so the lookup that follows the failed first check fails in the
  // same way, and that sentence reaches the caller.
  test.each([
    [found(-1), undefined, '搜索结果格式无效'],
    [found('7'), undefined, '搜索结果格式无效'],
    [{ ...found(), keyword: '草' }, undefined, '搜索响应与当前请求不匹配'],
    [found(), 'b'.repeat(32), '追加响应与原搜索不匹配'],
  ])('never answers what does not fit (%#)', async (answer, afterId, sentence) => {
    await expect(setUp(answer).search('花', undefined, undefined, { afterId })).rejects.toThrow(sentence)
  })
})

// Each row holds the answers, the transcript or error message expected, and the number of
// requests. An empty transcript counts as unfinished, so the first row needs a second request.
test.each([
  [
    [
      { id, status: 'succeeded', transcript: '' },
      { id, status: 'succeeded', transcript: '话' },
    ],
    '话',
    2,
  ],
  [[{ id, status: 'running' }], '视频文案仍在提取，请稍后再次打开', 91],
  [
    [
      { id, status: 'running' },
      { id, status: 'failed' },
    ],
    '服务繁忙，请稍后再试',
    2,
  ],
  [[refusal(undefined, '不允许的云端请求')], '服务繁忙，请稍后再试', 1],
  [[refusal(422, '请粘贴有效的抖音或视频号作品链接')], '请粘贴有效的抖音或视频号作品链接', 1],
])('a transcription ends as it should (%#)', async (answers, ending, requests) => {
  const { request, sent } = answering(...answers)
  const receipt = createTranscriptions(request, async () => {}).extractWithReceipt('link')
  expect(
    await receipt.then(
      ({ transcript }) => transcript,
      ({ message }) => message,
    ),
  ).toBe(ending)
  expect(sent).toHaveLength(requests)
})

test('the history keeps ten keywords for each user, and gets over a broken record', () => {
  const kept = new Map([['morvia-agent:industry-search-history:v1:u', '{']])
  const storage = { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) }
  expect(readSearchHistory(storage, 'u', '花')).toEqual([])
  expect(readSearchHistory(storage, 'v', '花')).toEqual(['花'])
  for (const keyword of 'abcdefghijkc') rememberSearch(storage, 'u', keyword)
  // Twelve calls for eleven different letters: k pushes out a, and the repeated c moves to the
  // front instead of appearing twice.
  expect(readSearchHistory(storage, 'u').join('')).toBe('ckjihgfedb')
  // Matching ignores case, entries that aren't text or have outer white space are dropped, and
  // 'ca' from both lists appears once.
  expect(historyFor('a', ['AB', ' a', 7, 'a\n', 'ca'], ['ca', 'b', 'a'])).toEqual(['AB', 'ca', 'a'])
})
