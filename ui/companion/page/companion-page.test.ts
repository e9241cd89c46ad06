import { expect, onTestFinished, test } from 'vitest'
import type { CompanionTopic, DiagnosisSnapshot } from '#common/companion/state.ts'
import { dismissAllToasts, toastStore } from '#ui/kit/notices/toasts.ts'
import { companionFixture } from '../fixture.ts'
import { createCompanionPage } from './companion-page.ts'

const topic = { id: 't1', title: '早点', date: '2026-05-04', outputs: [] } as unknown as CompanionTopic
const diagnosis = { id: 'd1', insights: [{ direction: '讲价格' }] } as unknown as DiagnosisSnapshot

async function opened() {
  const fixture = companionFixture({ diagnoses: [diagnosis] })
  const page = createCompanionPage(fixture.needs)
  page.show()
  await expect.poll(() => page.store.read().loading).toBe(false)
  return { ...fixture, page, state: page.store.read }
}

test('an address opens what the mentor has stored since, once', async () => {
  const { page, state, set } = await opened()
  set({ topics: [topic], revision: 2 })
  await page.arrive({ view: 'calendar', topic: 't1' })
  expect(state()).toMatchObject({ selected: topic, anchor: '2026-05-04', span: 'day', error: '' })
  page.set({ selected: null })
  await page.arrive({ view: 'calendar', topic: 't1' })
  expect(state().selected).toBeNull()
})

test.each([
  [{ topic: 't9' }, '原选题已不存在'],
  [{ batch: 'b9' }, '原候选批次已不存在'],
  [{ diagnosis: 'd1', insight: 1 }, '原诊断建议已不存在'],
])('an address to %o that is gone says so', async (place, error) => {
  const { page, state } = await opened()
  await page.arrive({ view: 'calendar', ...place })
  expect(state()).toMatchObject({ error, planning: false, selected: null })
})

test('an advice of the diagnosis leads into the planner with its direction', async () => {
  const { page, state } = await opened()
  await page.arrive({ view: 'calendar', diagnosis: 'd1' })
  expect(state()).toMatchObject({ planning: true, direction: '讲价格', routeDiagnosis: diagnosis, candidates: [] })
})

test('what the projects have brought forth never takes back what was changed meanwhile', async () => {
  const { needs } = companionFixture()
  const page = createCompanionPage({
    ...needs,
    handOff: {
      ...needs.handOff,
      async syncOutputs(companion) {
        await page.operate('save_topic', { topic })
        return companion
      },
    },
  })
  page.show()
  await page.sync()
  expect(page.store.read().companion.revision).toBe(1)
})

test('what fails after the page was left is told to its user, and to nobody who signs in meanwhile', async () => {
  const { needs, account } = companionFixture()
  const page = createCompanionPage({ ...needs, operation: () => Promise.reject(new Error('没有保存')) })
  const told = () => toastStore.read().map(({ text }) => text)
  onTestFinished(dismissAllToasts)
  await page.saveTopic({ title: '早点' })
  await expect.poll(told).toEqual(['没有保存'])
  account.generation++
  await page.saveTopic({ title: '早点' })
  await new Promise(setImmediate)
  expect(told()).toEqual(['没有保存'])
})
