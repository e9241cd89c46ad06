/*
 * Runs the planner through a whole companion page, with the calendar replaced by a fixture and the
 * mentor by scripted answers. The tests follow a request from asking to scheduling, and cover
 * unclear results, failures, a change of account and the size limit. `planning` builds the page
 * and returns both the page's state and the stored data, so a test can compare the two.
 */
import { expect, test } from 'vitest'
import type { CompanionState, CompanionTopic, DiagnosisSnapshot } from '#common/companion/state.ts'
import { TOPIC_CONTRACT, type TopicRequest } from '#common/companion/topics.ts'
import { Failure } from '#common/failure.ts'
import { companionFixture } from '../fixture.ts'
import { createCompanionPage } from '../page/companion-page.ts'

/**
 * A valid answer has to repeat the id of its request, so it is built from the request. Its ten
 * topics are numbered 0 to 9, which lets the tests recognise them by title.
 */
const answerTo = ({ requestId }: TopicRequest) => ({
  contract: TOPIC_CONTRACT,
  requestId,
  topics: Array.from({ length: 10 }, (_, index) => ({
    ...{ id: `${index}`, title: `选题${index}`, angle: '角度', goal: '目标', rationale: '理由' },
    ...{ evidence: [], suggestedTypes: ['digital'] },
  })),
})

/** A page whose mentor answers in these ways, one after another. */
async function planning(answers: ((request: TopicRequest) => unknown)[], stored?: Partial<CompanionState>) {
  const fixture = companionFixture(stored)
  const asked: TopicRequest[] = []
  const forgotten: string[] = []
  const page = createCompanionPage({
    ...fixture.needs,
    mentor: {
      generator: () => ({
        async generateTopics(request) {
          asked.push(request)
          // The request is recorded first, so its count minus one picks the answer: the second
          // request gets `answers[1]`. A request beyond the list gets undefined.
          return answers[asked.length - 1]?.(request)
        },
      }),
      checkPrompt: () => {},
      forget: ({ requestId }) => void forgotten.push(requestId),
    },
  })
  page.show()
  // Showing the page starts loading; a test that acted before it ended would work on a state
  // without the stored data.
  await expect.poll(() => page.store.read().loading).toBe(false)
  return { ...fixture, page, asked, forgotten, state: page.store.read }
}

/**
 * Its code isn't `TOPICS_FAILED`, so the planner keeps the request pending for a later lookup.
 */
const unclear = () => {
  throw new Failure('原请求结果待核对，请稍后查询，不要重复生成。', { code: 'TOPICS_PENDING' })
}
/**
 * This is the one code on which `generate` clears the pending request by itself.
 */
const failed = () => {
  throw new Failure('本次选题未完成', { code: 'TOPICS_FAILED' })
}

test('an unclear request is asked for again by its name, and its ten topics go into the calendar day by day', async () => {
  const { page, asked, state, read } = await planning([unclear, answerTo])
  await page.planner.generate()
  expect(state()).toMatchObject({
    trouble: { cause: '原请求结果待核对，请稍后查询，不要重复生成。' },
    pending: read().pending,
  })
  await page.planner.generate()
  // `toBe` checks identity: the second call passes on the very same request, not a new one with
  // equal content.
  expect(asked[1]).toBe(asked[0])
  expect(state()).toMatchObject({ trouble: null, pending: null, batchId: asked[0]?.requestId })
  expect(read().batches).toHaveLength(1)

  // Chooses topics 4, 3 and 2 in this order, to show that the calendar still gets them as listed.
  // With a cadence of 2, the dates are 1, 3 and 5 May.
  for (const { id } of [...state().candidates].slice(2, 5).reverse()) page.planner.choose(id, true)
  page.set({ startDay: '2026-05-01', cadence: 2 })
  await page.planner.adopt()
  expect(read().topics.map(({ title, date }) => [title, date])).toEqual([
    ['选题2', '2026-05-01'],
    ['选题3', '2026-05-03'],
    ['选题4', '2026-05-05'],
  ])
  expect(state()).toMatchObject({ planning: false, span: 'week', anchor: '2026-05-01' })
})

test('a request that has surely failed, or that the user gives up, makes room for a new one', async () => {
  // The second answer has no usable topics, but that doesn't prove a failure. The request
  // therefore stays pending until `drop` removes it, and the mentor is told to forget that one
  // alone.
  const { page, asked, forgotten, read } = await planning([failed, () => ({ text: 'no topics' }), answerTo])
  await page.planner.generate()
  expect(read().pending).toBeNull()
  await page.planner.generate()
  expect(read().pending).toBe(asked[1])
  await page.planner.drop()
  expect([read().pending, forgotten]).toEqual([null, [asked[1]?.requestId]])
  await page.planner.generate()
  expect(new Set(asked.map(({ requestId }) => requestId)).size).toBe(3)
  expect(read().batches).toHaveLength(1)
})

test('topics that were thought of for one account never reach another', async () => {
  const { page, account, calls } = await planning([
    request => {
      // The account changes while the mentor is still thinking, after the request was stored.
      account.generation++
      return answerTo(request)
    },
  ])
  await page.planner.generate()
  // Nothing follows `pending`: neither the batch nor its topics are written for the new account.
  expect(calls).toEqual(['read', 'pending'])
})

test('a full calendar still fits into a request', async () => {
  // Each topic is far above what a request may take of it: the angle has 4,000 characters and the
  // copy 40,000, where 200 and 1,000 are kept.
  const topics = Array.from({ length: 5000 }, (_, index) => ({
    ...{
      id: `t${index}`,
      title: '标题'.repeat(50),
      angle: '角度'.repeat(2000),
      date: '2026-01-01',
      targets: ['digital'],
    },
    ...{ source: 'viral', copy: '原文'.repeat(20_000), sourceRefs: ['library:1'], status: 'idea', outputs: [] },
  })) as unknown as CompanionTopic[]
  const works = Array.from({ length: 200 }, (_, index) => ({ id: `w${index}`, title: '作品'.repeat(100) }))
  const diagnosis = { id: 'd', works, insights: [{ title: '洞察' }], knowledge: [{ content: '知识'.repeat(30_000) }] }
  const diagnoses = [diagnosis as unknown as DiagnosisSnapshot]
  const { page, asked } = await planning([answerTo], { topics, diagnoses })
  await page.planner.generate()
  expect(JSON.stringify(asked[0]).length).toBeLessThan(100_000)
  // The last topic has to survive the cut, which shows that the list is shortened from its old
  // end.
  expect(asked[0]?.context.recentContent.at(-1)?.id).toBe('t4999')
  // All 200 works remain, reduced to their ids, and the insights stay whole, while the 60,000
  // characters of knowledge are left out.
  expect(asked[0]?.context.diagnosis).toMatchObject({ insights: diagnosis.insights, works: { length: 200 } })
})
