/*
 * Tests the page's state and operations without rendering, against the needs of companionFixture.
 * The fixture's set changes the stored state behind the page's back, as the mentor would, while
 * page.set plays the user's steps. Single needs are replaced where a test must fail, delay or
 * watch a call. Addresses opened and toasts live outside the page, so they outlast the page of one
 * test; tests that raise toasts dismiss them at the end.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { CompanionTopic, CreationLink, DiagnosisSnapshot } from '#common/companion/state.ts'
import { Failure, GIVEN_UP } from '#common/failure.ts'
import { dismissAllToasts, toastStore } from '#ui/kit/notices/toasts.ts'
import { companionFixture } from '../fixture.ts'
import { createCompanionPage } from './companion-page.ts'

const topic = { id: 't1', title: '早点', date: '2026-05-04', outputs: [] } as unknown as CompanionTopic
const diagnosis = { id: 'd1', insights: [{ direction: '讲价格' }] } as unknown as DiagnosisSnapshot

/**
 * Waits for the first load, so that what a test stores afterwards is missing from the page's own
 * copy until it reads again.
 */
async function opened() {
  const fixture = companionFixture({ diagnoses: [diagnosis] })
  const page = createCompanionPage(fixture.needs)
  page.show()
  await expect.poll(() => page.store.read().loading).toBe(false)
  return { ...fixture, page, state: page.store.read }
}

test('a calendar that stands open goes on to the next day, and stays at a day that was chosen', async () => {
  // Vitest runs these callbacks in reverse order, so the page is hidden while the fake clock still
  // stands, and real time returns last.
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ now: new Date('2026-12-31T22:00:00') })
  const { needs } = companionFixture()
  const page = createCompanionPage(needs)
  onTestFinished(page.show())
  page.set({ startDay: '2027-01-09' })
  // Moves the clock without firing timers, like a computer that slept for days. The day then jumps
  // from 2026-12-31 to 2027-01-03: anchor equalled the old today and follows, while startDay had
  // been set to the 9th and stays.
  vi.setSystemTime(new Date('2027-01-03T08:00:00'))
  vi.advanceTimersToNextTimer()
  expect(page.store.read()).toMatchObject({ today: '2027-01-03', anchor: '2027-01-03', startDay: '2027-01-09' })
})

test('an address opens what the mentor has stored since, once', async () => {
  const { page, state, set } = await opened()
  // The page has loaded already, so its copy lacks t1 and the address succeeds only through a
  // second read.
  set({ topics: [topic], revision: 2 })
  await page.arrive({ view: 'calendar', topic: 't1' })
  expect(state()).toMatchObject({ selected: topic, anchor: '2026-05-04', span: 'day', error: '' })
  page.set({ selected: null })
  // The same address again, as a later render would pass it. It must not reopen the dialog that
  // the user closed.
  await page.arrive({ view: 'calendar', topic: 't1' })
  expect(state().selected).toBeNull()
})

test('an address opens once the topic that is being written is closed, unless its user has gone on by then', async () => {
  onTestFinished(dismissAllToasts)
  const { page, state, set } = await opened()
  const topics = ['left', 'awaited'].map(id => ({ ...topic, id }))
  set({ topics, revision: 2 })
  // Both rounds wait for the editor to close. In the first, changeView forgets the address, so
  // closing opens nothing; in the second the address still holds and its topic opens.
  for (const { id } of topics) {
    page.set({ edited: { title: '写了一半' } })
    const arrival = page.arrive({ view: 'calendar', topic: id })
    // The match includes the array's length, so the second round must not add another notice to
    // the first.
    expect(toastStore.read()).toMatchObject([{ text: '先写完手上的选题' }])
    if (id === 'left') page.changeView()
    expect(state().selected).toBeNull()
    page.set({ edited: null })
    await arrival
    expect(state().selected?.id).toBe(id === 'left' ? undefined : id)
  }
})

// The last case names a diagnosis that exists but has one insight, at index 0, so index 1 finds
// nothing. Planning stays false because the search throws before the planner is opened.
test.each([
  [{ topic: 't9' }, '原选题已不存在'],
  [{ batch: 'b9' }, '原候选批次已不存在'],
  [{ diagnosis: 'd1', insight: 1 }, '原诊断建议已不存在'],
])('an address to %o that is gone says so', async (place, error) => {
  const { page, state } = await opened()
  await page.arrive({ view: 'calendar', ...place })
  expect(state()).toMatchObject({ error, planning: false, selected: null })
})

test('an address that was opened for one account is nothing that the next one misses', async () => {
  const place = { view: 'calendar', topic: 't1' }
  const { page, state, set } = await opened()
  set({ topics: [topic], revision: 2 })
  await page.arrive(place)
  expect(state().selected).toEqual(topic)
  const { needs } = companionFixture()
  // Another owner's page gets the same address, and its store has no t1. Without the memory of who
  // opened it last, this would report a missing topic.
  const next = createCompanionPage({ ...needs, scope: { ownerId: 'b'.repeat(32), generation: 2 } })
  await next.arrive(place)
  expect([next.store.read().error, toastStore.read()]).toEqual(['', []])
})

test('a topic for another month, or of a kind that is hidden, is in sight once it is saved', async () => {
  const { page, state, set } = await opened()
  page.set({ anchor: '2026-05-04', shownStates: ['published'] })
  // 31 May is among the days shown around 4 May, so the anchor stays. A topic without outputs is
  // an idea, and that kind is added to the shown ones.
  await page.saveTopic({ title: '早点', date: '2026-05-31' })
  expect(state()).toMatchObject({ anchor: '2026-05-04', shownStates: ['published', 'idea'] })
  await page.saveTopic({ title: '早点', date: '2026-07-01' })
  expect(state().anchor).toBe('2026-07-01')
  // While it was edited, the mentor has moved it, and its text was finished.
  const outputs = [{ id: 'o1', target: 'copy', status: 'succeeded', projectId: 'p1' } as const]
  set({ topics: [{ ...topic, date: '2026-09-01', outputs }] })
  // The draft and the opened values are the same, so no field counts as changed and the mentor's
  // date stands. The anchor must follow the stored 1 September, not the 4 May of the draft, and
  // the finished text adds the kind "generated".
  await page.saveTopic(topic, topic)
  expect(state()).toMatchObject({ anchor: '2026-09-01', shownStates: ['published', 'idea', 'generated'] })
})

test('what was removed comes back with what was made from it, wherever the user is by now', async () => {
  const { needs, calls } = companionFixture()
  onTestFinished(dismissAllToasts)
  const page = createCompanionPage(needs)
  // Both outputs share project p1, so they come back in one record_outputs call. Just o2 was
  // published, hence a single mark_published.
  const made = { target: 'copy', status: 'succeeded', projectId: 'p1' } as const
  const outputs = [
    { ...made, id: 'o1' },
    { ...made, id: 'o2', published: true },
  ]
  // The page isn't shown, so no initial read appears among the calls.
  await page.removeTopic({ ...topic, outputs })
  toastStore.read()[0]?.action?.run()
  await expect.poll(() => calls).toEqual(['remove_topic', 'save_topic', 'record_outputs', 'mark_published'])
})

test('a change that the mentor has overtaken is refused, and the screen shows hers', async () => {
  const { needs, set } = companionFixture({ topics: [topic] })
  // Refuses saves alone; reads still go through, since the refresh after the refusal needs them.
  const operation: typeof needs.operation = (action, ...input) =>
    action === 'save_topic' ? Promise.reject(new Error('选题已被更新，请刷新')) : needs.operation(action, ...input)
  const page = createCompanionPage({ ...needs, operation })
  const hide = page.show()
  onTestFinished(hide)
  await expect.poll(() => page.store.read().loading).toBe(false)
  set({ topics: [{ ...topic, title: '晚点' }], revision: 1 })
  page.set({ edited: topic })
  await page.saveTopic(topic)
  // The refresh must leave the draft and the error in place, so the user can compare the text with
  // the mentor's newer title.
  expect(page.store.read()).toMatchObject({ edited: topic, error: '选题已被更新，请刷新' })
  expect(page.store.read().companion.topics[0]?.title).toBe('晚点')
})

test('a save tells what it changes, and nothing else of what may be a long text', async () => {
  const { needs } = companionFixture({ topics: [topic] })
  const inputs: unknown[] = []
  const operation: typeof needs.operation = (action, ...input) => {
    inputs.push(...input)
    return needs.operation(action, ...input)
  }
  await createCompanionPage({ ...needs, operation }).saveTopic({ ...topic, title: '晚点' }, topic)
  expect(inputs).toMatchObject([{ topic: { title: '晚点' } }])
  // An exact comparison, since toMatchObject would let unchanged fields slip through. Of the
  // opened values, the title alone differs, and its old value is sent.
  expect((inputs[0] as { before: unknown }).before).toEqual({ title: topic.title })
})

test('an advice of the diagnosis leads into the planner with its direction, the bare address out of it', async () => {
  const { page, state } = await opened()
  // Names no insight, so the first one is taken.
  await page.arrive({ view: 'calendar', diagnosis: 'd1' })
  expect(state()).toMatchObject({ planning: true, direction: '讲价格', routeDiagnosis: diagnosis, candidates: [] })
  await page.arrive({ view: 'calendar' })
  expect(state().planning).toBe(false)
})

test('what the projects have brought forth never takes back what was changed meanwhile', async () => {
  const { needs } = companionFixture()
  const page = createCompanionPage({
    ...needs,
    handOff: {
      ...needs.handOff,
      // Saves a topic in the middle of the sync and then returns the state from before it. Taking
      // that state over must not bring back the older revision.
      async syncOutputs(companion) {
        await page.operate('save_topic', { topic })
        return companion
      },
    },
  })
  // A sync drops its results unless the page is shown.
  page.show()
  await page.sync()
  expect(page.store.read().companion.revision).toBe(1)
})

test('a topic that is opened shows what has been finished meanwhile, and asks about no other', async () => {
  const asked: string[] = []
  const fixture = companionFixture()
  const links = ['t1', 't2'].map(topicId => ({ topicId, target: 'copy', projectId: topicId }) as CreationLink)
  const page = createCompanionPage({
    ...fixture.needs,
    handOff: {
      ...fixture.needs.handOff,
      async syncOutputs(companion) {
        asked.push(...companion.creationLinks.map(({ topicId }) => topicId))
        return companion
      },
    },
  })
  page.show()
  await expect.poll(() => page.store.read().loading).toBe(false)
  fixture.set({ topics: [topic], creationLinks: links, revision: 1 })
  // Asks about both topics. Opening t1 afterwards adds t1 alone, which gives t1, t2, t1.
  await page.sync()
  fixture.set({ revision: 2 })
  page.openTopic(topic)
  await expect.poll(() => asked).toEqual(['t1', 't2', 't1'])
  // The second sync hands over a state with just the links of t1. The page must still end up with
  // both links.
  await expect.poll(() => page.store.read().companion).toMatchObject({ revision: 2, creationLinks: links })
})

test('the result of a deleted project leads to the next project of its topic, made in the same way', async () => {
  onTestFinished(dismissAllToasts)
  const { page, needs, set } = await opened()
  const link: CreationLink = { topicId: 't1', target: 'copy', projectId: 'p1', version: 0, phase: 'ready' }
  set({ topics: [topic], creationLinks: [{ ...link, variant: 'rewrite' }], revision: 2 })
  await page.operate('read')
  // The page calls through the same handOff object, so a spy or a replaced function set after its
  // creation takes effect.
  const start = vi.spyOn(needs.handOff, 'start')
  await page.openOutput('copy', 'p1')
  expect(start).not.toHaveBeenCalled()
  // False means that the project is gone. The page then finds the link of p1 and starts its topic
  // again with the link's variant, "rewrite".
  needs.handOff.openOutput = async () => false
  await page.openOutput('copy', 'p1')
  expect(start).toHaveBeenCalledWith(topic, 'copy', expect.any(Function), 'rewrite')
})

test('a work is awaited as long as the view and the dialog in which it was ordered stand', async () => {
  const { page, needs } = await opened()
  const start = vi.spyOn(needs.handOff, 'start')
  const answers: boolean[] = []
  const other = { ...topic, id: 't2' }
  // Asks from within the start whether the user still waits. Going to another topic and back
  // counts as waiting again, because the same object is selected; after changeView it doesn't,
  // even with the same topic open.
  start.mockImplementation(async (_topic, _target, isAwaited) => {
    for (const shown of [topic, other, topic]) {
      page.openTopic(shown)
      answers.push(isAwaited())
    }
    page.changeView()
    page.openTopic(topic)
    answers.push(isAwaited())
    page.openTopic(other)
    return false
  })
  page.openTopic(topic)
  await page.create('creative', topic)
  expect(answers).toEqual([true, false, true, false])
  // The work's end must not close the dialog of the topic that the user went on to.
  expect(page.store.read().selected).toBe(other)
})

test('once its dialog is closed, a work that is being made is told of by notices, and blocks no other topic', async () => {
  onTestFinished(dismissAllToasts)
  const { page, state, needs } = await opened()
  const told = () => toastStore.read().map(({ text }) => text)
  // Takes the reject function of the pending start, so the test decides when the work fails.
  let fail = (_: Error) => {}
  needs.handOff.start = () => new Promise((_, reject) => (fail = reject))
  page.openTopic(topic)
  const making = page.create('creative', topic)
  // Closing the dialog ends the wait in the page, which is what brings up the notice.
  page.set({ selected: null })
  await expect.poll(told).toEqual(['正在准备创意视频…'])

  const edited = { title: '晚点' }
  page.set({ edited })
  await page.saveTopic(edited)
  expect(state()).toMatchObject({ opening: true, edited: null })

  // A new draft is open when the work fails. The error must go to a notice and leave the draft's
  // error text empty, or it would look like a failed save.
  page.set({ edited })
  fail(new Error('云端连接中断'))
  await making
  await expect.poll(told).toEqual(['云端连接中断'])
  expect(state()).toMatchObject({ opening: false, edited, error: '' })
})

test('a work whose opening the user has given up is not told of as a failure', async () => {
  const { page, state, needs } = await opened()
  // The dialog is still open, so the page passes this error on as it would a real failure. The
  // code alone makes it silent, and the topic stays selected.
  needs.handOff.start = () => Promise.reject(new Failure('已取消打开', { code: GIVEN_UP }))
  page.openTopic(topic)
  await page.create('creative', topic)
  expect(state()).toMatchObject({ opening: false, selected: topic, error: '' })
})

test('what fails after the page was left is told to its user, and to nobody who signs in meanwhile', async () => {
  const { needs, account } = companionFixture()
  // The page is never shown here, which stands for one that was left, so its errors have to appear
  // as toasts.
  const page = createCompanionPage({ ...needs, operation: () => Promise.reject(new Error('没有保存')) })
  const told = () => toastStore.read().map(({ text }) => text)
  onTestFinished(dismissAllToasts)
  await page.saveTopic({ title: '早点' })
  await expect.poll(told).toEqual(['没有保存'])
  // Stands for another sign-in: the account's generation no longer fits the one that the page was
  // made for.
  account.generation++
  await page.saveTopic({ title: '早点' })
  // Gives a late toast one turn of the event loop to appear; without it the check could pass too
  // early.
  await new Promise(setImmediate)
  expect(told()).toEqual(['没有保存'])
})
