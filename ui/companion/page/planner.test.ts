/*
 * Drives the AI topic planner through a whole page built on a fixture, with the mentor replaced by
 * scripted answers. A test lists the answers in the order of the requests, acts on the page, then
 * checks the page's state, the stored calendar or the toasts. Opening a page again keeps the same
 * fixture, so pending requests, stored batches and the planner module's own maps carry over from
 * one page to the next.
 */
import { afterEach, expect, test } from 'vitest'
import type { CompanionState, CompanionTopic, DiagnosisSnapshot } from '#common/companion/state.ts'
import { TOPIC_CONTRACT, type TopicRequest } from '#common/companion/topics.ts'
import { Failure } from '#common/failure.ts'
import { dismissAllToasts, toastStore } from '#ui/kit/notices/toasts.ts'
import { companionFixture } from '../fixture.ts'
import { createCompanionPage } from './companion-page.ts'

// Toasts live in a store shared by the tests here, and some stay until dismissed, so leftovers
// would show up in later expectations.
afterEach(dismissAllToasts)

/**
 * Exactly ten topics with distinct ids, because the planner refuses a stored batch of any other
 * size. The answer echoes the request's id, which differs from one order to the next.
 */
const answerTo = ({ requestId }: TopicRequest) => ({
  contract: TOPIC_CONTRACT,
  requestId,
  topics: Array.from({ length: 10 }, (_, index) => ({
    id: `${index}`,
    title: `选题${index}`,
    angle: '角度',
    goal: '目标',
    rationale: '理由',
    evidence: [],
    suggestedTypes: ['digital'],
  })),
})

/** A page whose mentor answers in these ways, one after another. */
async function planning(answers: ((request: TopicRequest) => unknown)[], stored?: Partial<CompanionState>) {
  const fixture = companionFixture(stored)
  const asked: TopicRequest[] = []
  const forgotten: string[] = []
  const open = async () => {
    const page = createCompanionPage({
      ...fixture.needs,
      mentor: {
        generator: () => ({
          async generateTopics(request) {
            asked.push(request)
            // The script's position is the number of requests so far, counted over all pages of
            // the test: the request just pushed as second takes answers[1].
            return answers[asked.length - 1]?.(request)
          },
        }),
        checkPrompt: () => {},
        forget: ({ requestId }) => void forgotten.push(requestId),
      },
    })
    const hide = page.show()
    await expect.poll(() => page.store.read().loading).toBe(false)
    return { page, hide, state: page.store.read }
  }
  return { ...fixture, ...(await open()), again: open, asked, forgotten }
}

const unclear = () => {
  throw new Failure('原请求结果待核对，请稍后查询，不要重复生成。', { code: 'TOPICS_PENDING' })
}
/**
 * Of the failure codes, generate clears the pending request on this one alone; after the other it
 * keeps the request to ask again.
 */
const failed = () => {
  throw new Failure('本次选题未完成', { code: 'TOPICS_FAILED' })
}

test('who fills in what is missing comes back to the planner, with what the topics are to be about', async () => {
  const { page, hide, again } = await planning([answerTo])
  page.planner.setDirection({ direction: '讲价格' })
  page.planner.awaitReturn()
  hide()
  const back = await again()
  await back.page.arrive({ view: 'calendar' })
  expect([back.state().planning, toastStore.read()]).toEqual([true, []])
  await back.page.planner.generate()
  expect(back.state()).toMatchObject({ direction: '讲价格', candidates: { length: 10 } })
  // Stored topics end the remembered direction, so a third page starts with an empty field.
  expect((await again()).state().direction).toBe('')
})

test('an unclear request is asked for again by its name, and its ten topics go into the calendar day by day', async () => {
  const { page, asked, state, read } = await planning([unclear, answerTo])
  await page.planner.generate()
  expect(state()).toMatchObject({
    trouble: { cause: '原请求结果待核对，请稍后查询，不要重复生成。' },
    pending: read().pending,
  })
  await page.planner.generate()
  expect(asked[1]).toBe(asked[0])
  expect(state()).toMatchObject({ trouble: null, pending: null, batchId: asked[0]?.requestId })
  expect(read().batches).toHaveLength(1)

  // Ticked from last to first, yet adopt walks the candidates and not the ticks: indexes 2, 3 and
  // 4 get May 1, 3 and 5 at a cadence of 2.
  for (const { id } of [...state().candidates].slice(2, 5).reverse()) page.planner.choose(id, true)
  page.set({ startDay: '2026-05-01', cadence: 2, shownStates: ['published'] })
  await page.planner.adopt()
  expect(read().topics.map(({ title, date }) => [title, date])).toEqual([
    ['选题2', '2026-05-01'],
    ['选题3', '2026-05-03'],
    ['选题4', '2026-05-05'],
  ])
  // The calendar showed published topics only; the new ones are in sight nevertheless.
  const shownStates = ['published', 'idea']
  expect(state()).toMatchObject({ planning: false, span: 'week', anchor: '2026-05-01', shownStates })
})

test('a request that has surely failed, or that the user gives up, makes room for a new one', async () => {
  const { page, asked, forgotten, read } = await planning([failed, () => ({ text: 'no topics' }), answerTo])
  await page.planner.generate()
  expect(read().pending).toBeNull()
  await page.planner.generate()
  // An answer without topics doesn't count as a definite failure, so the request stays until
  // abandon clears it and has the mentor forget it.
  expect(read().pending).toBe(asked[1])
  await page.planner.abandon()
  expect([read().pending, forgotten]).toEqual([null, [asked[1]?.requestId]])
  await page.planner.generate()
  expect(new Set(asked.map(({ requestId }) => requestId)).size).toBe(3)
  expect(read().batches).toHaveLength(1)
})

test('whoever comes back goes on waiting for the same topics, and is told of them elsewhere', async () => {
  const told = () => toastStore.read().map(({ text }) => text)
  let answer = () => {}
  const late = (request: TopicRequest) =>
    new Promise(resolve => {
      answer = () => resolve(answerTo(request))
    })
  const { page, hide, again, asked, read } = await planning([late, late])
  const first = page.planner.generate()
  await expect.poll(() => asked.length).toBe(1)
  hide()
  const later = await again()
  later.page.set({ planning: true })
  expect(later.state().thinking).toBe(true)
  answer()
  await expect.poll(() => later.state().candidates.length).toBe(10)
  await first
  // Both pages waited for one request, but the older wait yields null, so its generate stops
  // before storing: one request, one batch.
  expect([asked.length, read().batches.length, told()]).toEqual([1, 1, []])

  const second = later.page.planner.generate()
  await expect.poll(() => asked.length).toBe(2)
  later.hide()
  answer()
  await second
  expect(told()).toEqual(['10 条选题想好了'])
})

test('ten more topics leave a list alone that is being chosen from, and a notice that stays leads to them', async () => {
  const tick = (isChosen = true) => page.planner.choose(state().candidates[3]?.id ?? '', isChosen)
  const { page, asked, state, read } = await planning([
    answerTo,
    answerTo,
    request => {
      tick()
      return answerTo(request)
    },
    async request => {
      tick()
      // Adopting while the mentor still thinks ends the choosing, so this fourth list replaces the
      // shown one, unlike the second and third.
      await page.planner.adopt()
      return answerTo(request)
    },
  ])
  page.set({ planning: true })
  await page.planner.generate()
  const { batchId, candidates } = state()
  const kept = { batchId, candidates, chosen: [candidates[3]?.id], pending: null, planning: true }
  const notice = { duration: Number.POSITIVE_INFINITY, action: { label: '去挑选' } }

  // Ticked before the order, and only since then.
  tick()
  await page.planner.generate()
  expect(state()).toMatchObject(kept)
  // Unticking leaves nothing chosen, so generate starts with isChoosing false; only the tick made
  // during the third request then protects the list.
  tick(false)
  await page.planner.generate()
  expect(state()).toMatchObject(kept)
  expect(read().batches).toHaveLength(3)
  expect(toastStore.read()).toMatchObject([notice, notice])
  await page.arrive({ view: 'calendar', batch: batchId })
  expect(state()).toMatchObject(kept)

  await page.planner.generate()
  expect(state().batchId).toBe(asked[3]?.requestId)
})

test('a look at the advice of a diagnosis leaves the ten topics in the planner', async () => {
  const diagnosis = { id: 'd', works: [], insights: [{ direction: '讲价格' }] } as unknown as DiagnosisSnapshot
  const { page, state } = await planning([answerTo], { diagnoses: [diagnosis] })
  await page.planner.generate()
  const { candidates, batchId } = state()
  await page.arrive({ view: 'calendar', diagnosis: 'd' })
  expect(state()).toMatchObject({ planning: true, direction: '讲价格', candidates: [] })
  page.changeView()
  // The list was emptied by the visit to the advice, and open refills an empty list from the
  // newest stored batch.
  page.planner.open()
  expect(state()).toMatchObject({ planning: true, candidates, batchId })
})

test('topics that were thought of for one account never reach another', async () => {
  const { page, account, calls } = await planning([
    request => {
      account.generation++
      return answerTo(request)
    },
  ])
  await page.planner.generate()
  // The read comes from opening the page and the pending from registering the request. Storing
  // would add another read and a save_batch, so their absence shows that the answer was dropped
  // once the account's generation had changed.
  expect(calls).toEqual(['read', 'pending'])
})

test('a full calendar still fits into a request', async () => {
  const topics = Array.from({ length: 5000 }, (_, index) => ({
    id: `t${index}`,
    title: '标题'.repeat(50),
    angle: '角度'.repeat(2000),
    date: '2026-01-01',
    targets: ['digital'],
    source: 'viral',
    copy: '原文'.repeat(20_000),
    sourceRefs: ['library:1'],
    status: 'idea',
    outputs: [],
  })) as unknown as CompanionTopic[]
  const works = Array.from({ length: 200 }, (_, index) => ({ id: `w${index}`, title: '作品'.repeat(100) }))
  // Knowledge of 60,000 characters and 200 titles of 200 each would fill the limit by themselves;
  // the request leaves out both and keeps the works' ids.
  const diagnosis = { id: 'd', works, insights: [{ title: '洞察' }], knowledge: [{ content: '知识'.repeat(30_000) }] }
  const diagnoses = [diagnosis as unknown as DiagnosisSnapshot]
  const { page, asked } = await planning([answerTo], { topics, diagnoses })
  await page.planner.generate()
  expect(JSON.stringify(asked[0]).length).toBeLessThan(100_000)
  expect(asked[0]?.context.recentContent.at(-1)?.id).toBe('t4999')
  expect(asked[0]?.context.diagnosis).toMatchObject({ insights: diagnosis.insights, works: { length: 200 } })
})
