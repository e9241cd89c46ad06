/*
 * Drives the diagnosis panel with a scripted cloud and a mocked mentor, to check when a paid
 * request is kept, repeated or dropped. `opened` builds a page on a fixture and waits until the
 * panel has loaded; its `again` builds another page on the same fixture, which stands for a new
 * start: the stored records remain, the page's own state doesn't. Cloud answers are used up in
 * order across both pages, so the order of an answer list is the order of the expected requests.
 */
import { expect, test, vi } from 'vitest'
import type { MentorReceipt } from '#common/agent/receipts.ts'
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { Failure } from '#common/failure.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { companionFixture } from '../fixture.ts'
import { ANALYSIS_FAILED, type Analysis } from '../mentor-client/analysis.ts'
import { createCompanionPage } from './companion-page.ts'
import { advisedOf, lastOf } from './diagnosis.ts'

/**
 * Overlapping ranges yield the same ids, so `likes` tells which capture a work was taken from.
 */
const worksOf = (from: number, count: number, likes = 1) =>
  Array.from({ length: count }, (_, index) => ({ id: `w${from + index}`, likes }))
/**
 * `more` replaces whole fields: an `account` given there without `input` leaves the snapshot with
 * none.
 */
const captured = (id: string, more: object = {}) => ({
  status: 'succeeded',
  id,
  snapshot: {
    platform: 'douyin',
    account: { id: 'x', input: 'xiaoman' },
    capturedAt: 1,
    works: worksOf(0, 3),
    ...more,
  },
})

/** The panel with a cloud that gives these answers in turn. */
async function opened(
  answers: unknown[],
  diagnoses: DiagnosisSnapshot[] = [],
  analyse = async (_: Analysis): Promise<MentorReceipt> => ({ status: 'unknown' }),
) {
  const fixture = companionFixture({ diagnoses })
  const sent: string[] = []
  // A look-up carries its key as the last part of its path, an order as the fourth argument. The
  // default joins both, so a single entry proves that one key was used throughout.
  const keys = new Set<string | undefined>()
  const open = async () => {
    const page = createCompanionPage({
      ...fixture.needs,
      diagnosis: {
        ...fixture.needs.diagnosis,
        analyse,
        cloud: (async (method: string, path: string, _?: unknown, key = path.split('/').at(-1)) => {
          // Answered apart, so that loading the panel neither uses up a scripted answer nor
          // appears in `sent`.
          if (path.endsWith('capabilities')) return { platforms: [] }
          sent.push(method)
          keys.add(key)
          // A function runs only when its request arrives, which lets a test change something
          // while the request is under way.
          const answer = answers.shift()
          if (answer instanceof Error) throw answer
          return typeof answer === 'function' ? answer() : answer
        }) as CloudCall,
      },
    })
    page.show()
    // The panel looks for the analysed snapshot among the page's diagnoses, so these must be
    // loaded before it opens.
    await expect.poll(() => page.store.read().loading).toBe(false)
    const leave = page.diagnosis.show()
    // Capabilities are requested after the stored requests have been read, so once they are here,
    // `capture` and `analysis` are restored too.
    await expect.poll(() => page.diagnosis.store.read().capabilities).not.toBeNull()
    return { page, panel: page.diagnosis, state: page.diagnosis.store.read, leave }
  }
  return { ...fixture, ...(await open()), sent, keys, again: open }
}

const trouble = (status: number) => new CloudCallError({ status, message: `出错 ${status}` })

// The 503 leaves open whether the order arrived, so the capture stays stored and the next page
// sends a GET. The 422 is a clear refusal: keeping that capture would block every later one.
test('an unclear capture is looked up after a new start, and a refused one makes room', async () => {
  const { panel, state, sent, again, read } = await opened([trouble(503), captured('s1'), trouble(422)])
  panel.set({ account: 'xiaoman' })
  await panel.captureSnapshot()
  expect(state()).toMatchObject({ error: '出错 503', busy: null })

  const later = await again()
  expect(later.state()).toMatchObject({ account: 'xiaoman', capture: state().capture })
  await later.panel.captureSnapshot()
  expect(read().diagnoses).toMatchObject([{ id: 's1', insights: [], account: { input: 'xiaoman' } }])
  await later.panel.captureSnapshot()
  expect(later.state()).toMatchObject({ error: '出错 422', capture: null })
  expect(sent).toEqual(['POST', 'GET', 'POST'])
})

test('whoever leaves while an account is captured finds it chosen when he is back', async () => {
  let answer = () => {}
  const late = new Promise(resolve => {
    answer = () => resolve(captured('s1', { platform: 'xiaohongshu' }))
  })
  const { panel, leave, again } = await opened([() => late])
  panel.choosePlatform('xiaohongshu')
  panel.set({ account: 'xiaoman' })
  const capture = panel.captureSnapshot()
  // Leaving remembers platform and account outside the page. The finished capture then drops its
  // record, so the next page can't restore the choice from there.
  leave()
  answer()
  await capture
  expect((await again()).state()).toMatchObject({ platform: 'xiaohongshu', account: 'xiaoman', capture: null })
})

test('a capture that never arrived goes out again as it was, and one that can’t be paid makes room', async () => {
  // The first POST gets 503. The three rounds then get 502 for the GET; 404 and 503 for GET and
  // POST; 404 and the snapshot. The last POST gets 402.
  const answers = [trouble(503), trouble(502), trouble(404), trouble(503), trouble(404), captured('s1'), trouble(402)]
  const { panel, state, sent, keys, again, read } = await opened(answers)
  panel.set({ account: 'xiaoman' })
  await panel.captureSnapshot()
  const later = await again()
  for (const _ of ['look-up fails', 'sent in vain', 'sent']) await later.panel.captureSnapshot()
  // The first page's state still holds the capture, as only the later page has dropped it.
  expect([sent, [...keys]]).toEqual([['POST', 'GET', 'GET', 'POST', 'GET', 'POST'], [state().capture?.key]])
  expect([read().diagnoses.length, later.state().capture]).toEqual([1, null])
  await later.panel.captureSnapshot()
  expect(later.state()).toMatchObject({ error: '出错 402', capture: null })
})

// One character below the minimum of 3 and one above the maximum of 2048. The check precedes
// storing, so no record remains.
test.each(['ab', 'x'.repeat(2049)])('an account that can’t be one is neither stored nor sent', async account => {
  const { panel, state, sent, records } = await opened([])
  panel.set({ account })
  await panel.captureSnapshot()
  expect(state()).toMatchObject({ error: '账号采集请求无效', capture: null })
  expect([sent, records.keys()]).toEqual([[], []])
})

test('a next page joins the works of its own account, and takes no advice away', async () => {
  const shown = { ...captured('s1').snapshot, id: 's1', works: worksOf(0, 120), insights: [] } as DiagnosisSnapshot
  const stranger = captured('s3', { account: { id: 'y' } })
  // The pages share w100 to w119. Together they have 250 works, of which 200 are kept, and the
  // shared ones take the newer likes.
  const { panel, state, read } = await opened([captured('s2', { works: worksOf(100, 150, 7) }), stranger], [shown])
  await panel.captureSnapshot('40')
  const works = read().diagnoses[1]?.works as { id: string; likes: number }[]
  expect(works).toHaveLength(200)
  expect([works[99], works[100], works[199]]).toEqual([
    { id: 'w99', likes: 1 },
    { id: 'w100', likes: 7 },
    { id: 'w199', likes: 7 },
  ])
  const advised = { ...shown, insights: [{}] }
  const [, joined = shown] = read().diagnoses
  expect(advisedOf([advised, joined], joined)).toBe(advised)
  expect(advisedOf([advised, joined], { ...joined, account: { id: 'y' } })).not.toBe(advised)
  // The stranger's page is rejected before the capture is dropped, so the request stays pending
  // until it is given up.
  await panel.captureSnapshot('80')
  expect(state().error).toBe('分页账号身份不匹配')
  expect(state().capture).not.toBeNull()
  await panel.giveUpCapture()
  expect(state()).toMatchObject({ error: '', capture: null })
})

test.each([
  ['', 'rival'],
  ['xiaom', 'rival'],
  [' xiaoman ', 'own again'],
  ['https://example.com/user/x?from=next-door', 'own again'],
  ['https://example.com/user/next-door?from=x', 'rival'],
])('with “%s” in the field, the diagnosis “%s” is shown', (account, shown) => {
  const run = (id: string, more: object) =>
    ({ ...captured(id).snapshot, id, insights: [], ...more }) as DiagnosisSnapshot
  // Ordered from oldest to newest. “ xiaoman ” matches the input of “own”, whose account id x then
  // leads to the newer “own again”. An id after the question mark doesn't count, and “elsewhere”
  // is on another platform.
  const runs = [
    run('own', {}),
    run('own again', { account: { id: 'x' } }),
    run('rival', { account: { id: 'next-door' } }),
    run('elsewhere', { platform: 'xiaohongshu' }),
  ]
  expect(lastOf(runs, { platform: 'douyin', account })?.id).toBe(shown)
})

test('what was captured for one account never reaches the next', async () => {
  const signInAgain = () => {
    // The sign-in changes while the answer is on its way: nothing may be saved, and the next
    // account sees no error.
    account.generation++
    return captured('s1')
  }
  const { panel, state, read, account } = await opened([signInAgain])
  panel.set({ account: 'xiaoman' })
  await panel.captureSnapshot()
  expect([read().diagnoses, state().error]).toEqual([[], ''])
})

test('an analysis is never asked of the mentor of the next account', async () => {
  const analyse = vi.fn(async (_: Analysis): Promise<MentorReceipt> => ({ status: 'unknown' }))
  const shown = { ...captured('s1').snapshot, id: 's1', insights: [] } as unknown as DiagnosisSnapshot
  const { panel, state, account, records } = await opened([], [shown], analyse)
  const { set } = records
  // Changes the sign-in as soon as a record is written, which is after the task has begun but
  // before the mentor is asked.
  records.set = async (name, text) => {
    await set(name, text)
    account.generation++
  }
  await panel.analyseDiagnosis()
  expect([analyse.mock.calls, state().error]).toEqual([[], ''])
})

test('an analysis that has surely failed, as without a balance, makes room for a new one', async () => {
  const analyse = vi.fn(async (_: Analysis): Promise<MentorReceipt> => ({ status: 'unknown' }))
  const shown = { ...captured('s1').snapshot, id: 's1', insights: [] } as unknown as DiagnosisSnapshot
  const { panel, state, again } = await opened([], [shown], analyse)
  // Only this code drops the pending analysis; after other errors it stays and is asked again.
  analyse.mockRejectedValueOnce(new Failure('余额不足', { code: ANALYSIS_FAILED }))
  await panel.analyseDiagnosis()
  expect(state()).toMatchObject({ error: '余额不足', analysis: null })
  expect((await again()).state().analysis).toBeNull()
})

test('an analysis that broke off is the same one after a new start, and a new one begins without ticks or memory', async () => {
  const answerOf = (...actions: string[]): MentorReceipt => {
    const texts = { title: '', evidence: '', hypothesis: '', principle: '', knowledgeTitle: '', strategy: '' }
    const insights = [{ ...texts, direction: '讲价格', evidenceIds: ['sample'] }]
    return { status: 'succeeded', answer: JSON.stringify({ insights, actions }) }
  }
  const analyse = vi.fn(async (_: Analysis) => answerOf('改简介', '回评论'))
  const shown = { ...captured('s1').snapshot, id: 's1', insights: [] } as unknown as DiagnosisSnapshot
  // Newest on the platform, so it would be shown if the account field were empty.
  const rival = { ...shown, id: 's2', account: { id: 'y', input: 'next-door' } }
  const { panel, state, again, read } = await opened([], [shown, rival], analyse)
  panel.set({ account: 'xiaoman' })
  analyse.mockRejectedValueOnce(new Error('导师仍在分析，稍后查询原请求'))
  await panel.analyseDiagnosis()
  expect(state().error).toBe('导师仍在分析，稍后查询原请求')

  const later = await again()
  // The first page was never left, so the account comes from the snapshot to which the pending
  // analysis points.
  expect(later.state().account).toBe('xiaoman')
  await later.panel.analyseDiagnosis()
  const [[first], [second]] = analyse.mock.calls as [[Analysis], [Analysis]]
  // Same id and prompt, so the mentor can recognise the request instead of starting another.
  expect(second).toEqual(first)
  const analysed = read().diagnoses.at(-1) as DiagnosisSnapshot
  expect(analysed).toMatchObject({ id: 's1', actions: ['改简介', '回评论'], insights: [{ direction: '讲价格' }] })

  for (const index of [0, 1]) later.panel.setDone(later.panel.doneKey(analysed, index), true)
  // The first action is unchanged and keeps its tick; the second differs, so the tick at index 1
  // is cleared.
  analyse.mockResolvedValueOnce(answerOf('改简介', '补地址'))
  await later.panel.analyseDiagnosis()
  expect(later.state().done).toEqual([later.panel.doneKey(analysed, 0)])
  // The saved insights and actions don't enter the prompt, so a repeated analysis asks exactly the
  // same.
  expect(analyse.mock.lastCall?.[0].prompt).toBe(first.prompt)
})
