/*
 * Tests the commerce director against a small simulated cloud and a stored project, with fake
 * time. `createWorld` holds what outlives a crash, and `open` starts a controller on it with its
 * own copy of the draft in memory. Opening the same world twice therefore plays a restart or a
 * change of page. The central check is `world.planned.size`: the number of distinct plans the
 * cloud has accepted, which must not grow when a request is repeated. Tests replace single
 * external calls to make them fail, stall or answer late.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { Failure } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { type DirectorResult, directorFingerprint } from '#ui/creation/model/form/director.ts'
import { formWith, modelWith, picture } from '#ui/creation/model/form/fixture.ts'
import type { DirectorScript } from '#ui/creation/model/form/form.ts'
import { type CommerceBrief, type CreationForm, commerceBriefDefaults } from '#ui/creation/model/form/form.ts'
import { createCommerceDirector, type DirectorNeeds } from './controller.ts'
import { directorDraftOf } from './plan.ts'

// The controller waits with real timers in use; fake ones let minutes pass at once. They are
// removed after each test so that none leaks into the next.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
/**
 * The async variant also lets promise callbacks run between timers, which chains of waiting and
 * asking need in order to advance.
 */
const soon = (ms = 30_000) => vi.advanceTimersByTimeAsync(ms)
/**
 * A function, so that each call makes its own rejection when it is needed, instead of one made
 * early that nobody handles.
 */
const broken = () => Promise.reject(new Failure('云端连接中断', { status: 503 }))

/**
 * The asset id 'p' is that of the product picture in the world's form, so the shots refer to a
 * material that exists.
 */
const shot = (start: number, end: number) =>
  ({ start, end, visual: '推近', dialogue: '来坐坐', voice: 'voiceover', asset_ids: ['p'] }) as const
/**
 * Lasts 15 seconds, while the form in `createWorld` asks for 10. The difference is deliberate
 * input for the check that a script is fitted to the video.
 */
const script: DirectorScript = {
  theme: '新店',
  perspective: '老板',
  music: '',
  questions: [],
  shots: [shot(0, 5), shot(5, 15)],
}

/** The state that survives a crash: the project's stored draft, and a cloud that deduplicates plans by key. */
function createWorld() {
  const form = formWith({
    refs: [picture('p', 'product')],
    duration: 10,
    resolution: '720P',
    commerce: { ...commerceBriefDefaults(), directorEnabled: true, director: null },
  })
  const project: CreationProject = {
    id: 'a'.repeat(32),
    mode: 'product_oral',
    name: '',
    version: 1,
    source: null,
    source_revision: 0,
    outputs: [],
    draft: { form },
  }
  // Maps request keys to the body first sent with each. A repeated key adds no entry, so the size
  // counts plans and not requests.
  const planned = new Map<string, PlainRecord>()
  const take = (body: PlainRecord, key: string) => {
    if (!planned.has(key)) planned.set(key, body)
    return { status: 'pending' }
  }
  // A known key has its script at once; an unknown one gives 'not_found'. Tests that need a plan
  // in progress supply their own look-up.
  const look = (requestKey: string): DirectorResult =>
    planned.has(requestKey)
      ? { requestKey, stage: 'script', status: 'succeeded', script }
      : { requestKey, stage: 'visual', status: 'not_found' }
  return { project, planned, take, look }
}

type World = ReturnType<typeof createWorld>
type Calls = Partial<DirectorNeeds['api'] & Pick<DirectorNeeds, 'flush' | 'underWay'>>

/** Opens the page. The program crashes at the external call number `dieAt`. */
function open(world: World, calls: Calls = {}, dieAt = Number.POSITIVE_INFINITY) {
  const { project } = world
  // The page's copy in memory. Only the default `flush` writes it back to `project.draft`, so
  // whatever wasn't flushed is lost when the same world is opened again.
  let draft = project.draft
  let steps = 0
  // Wraps an external call so that the program can die before or after it. A whole `dieAt` of 2
  // means that the second call isn't carried out. With 1.5 the first call does its work, but its
  // answer doesn't arrive. Dying is played by a promise that doesn't settle.
  const outside =
    <Input extends unknown[], Answer>(work: (...input: Input) => Answer | Promise<Answer>) =>
    async (...input: Input): Promise<Answer> => {
      steps++
      // Since `steps` keeps growing, calls made after the death hang as well.
      if (steps >= dieAt) return new Promise(() => {})
      const answer = await work(...input)
      // With `dieAt` 1.5 and `steps` 1 this is 1.5 >= 1.5: the work is done and its result is
      // lost.
      return steps + 0.5 >= dieAt ? new Promise(() => {}) : answer
    }
  const told: string[] = []
  const director = createCommerceDirector({
    snapshot: () => ({ generation: 1, user: { id: 'u' } }),
    project: () => ({ ...project, draft }),
    form: () => draft.form as CreationForm,
    model: () => modelWith(),
    update(change) {
      draft = { ...draft, form: { ...(draft.form as CreationForm), ...change } }
    },
    patchDraft(fields) {
      draft = { ...draft, ...fields }
    },
    flush: outside(
      calls.flush ??
        (async () => {
          project.draft = draft
        }),
    ),
    api: {
      director: outside(calls.director ?? world.take),
      directorResult: outside(calls.directorResult ?? (async key => world.look(key))),
    },
    underWay: calls.underWay ?? new Map(),
    complain: sentence => told.push(sentence),
    uuid: () => crypto.randomUUID(),
    pause,
  })
  // The controller is opened while this object is built, and what `director.open()` returns is
  // kept as `close`.
  return {
    director,
    told,
    close: director.open(),
    draft: () => directorDraftOf({ draft }),
    form: () => draft.form as CreationForm,
    // Same bound as in `outside`, so it is true once a call has been cut off, whether before or
    // after its work.
    isDead: () => steps + 0.5 >= dieAt,
  }
}

test('whenever the program ends, the next start has the script of the same request', async () => {
  // Has no upper bound: the loop tries each crash point in turn and returns at the first one that
  // the page outlives.
  for (let dieAt = 1; ; dieAt += 0.5) {
    const world = createWorld()
    const first = open(world, {}, dieAt)
    // Not awaited, because after a crash this promise may not settle.
    void first.director.plan()
    await soon()
    const died = first.isDead()
    const second = open(world)
    await soon()
    // The repeated plan must find the earlier request and not send one under another key.
    void second.director.plan()
    await soon()
    // `dieAt` is compared with itself so that a failure message names the crash point.
    expect([dieAt, world.planned.size]).toEqual([dieAt, 1])
    expect(second.draft()).toMatchObject({ status: 'succeeded', message: '', script: { theme: '新店' } })
    // Guards against an empty proof. To pass 3, the first page must have died at `dieAt` 3, which
    // takes at least three external calls.
    if (!died) return expect(dieAt).toBeGreaterThan(3)
  }
})

test.each<[what: string, Calls, status: string, message: string]>([
  ['a lost answer is found', {}, 'succeeded', ''],
  ['the look-ups fail, too', { director: broken, directorResult: broken }, 'unknown', '云端连接中断'],
  [
    'a refusal keeps its reason',
    { director: async () => Promise.reject(new Failure('余额不足', { status: 402 })) },
    'not_found',
    '余额不足',
  ],
  [
    'a full disk lets nothing out',
    { flush: async () => Promise.reject(new Error('空间不足')) },
    'not_found',
    '空间不足',
  ],
])('%s', async (_, calls, status, message) => {
  const world = createWorld()
  // Only the first row has a plan that reaches the cloud; the others fail before or instead of it.
  const arrives = status === 'succeeded'
  // The cloud accepts the plan, but the caller sees a broken connection. The script can then be
  // found only by looking up the key.
  const loses: Calls['director'] = (body, key) => {
    world.take(body, key)
    return broken()
  }
  const page = open(world, { ...calls, ...(arrives && { director: loses }) })
  await page.director.plan()
  await soon()
  expect(page.draft()).toMatchObject({ status, message })
  // Looks the plan up again, as the next opened page would.
  await page.director.query()
  // The look-up must not wipe the reason shown to the user, such as '余额不足', with a bare
  // 'not_found'.
  expect(page.draft()).toMatchObject({ status, message })
  // Planning again never creates a second plan, even if the first one's outcome is unknown.
  await page.director.plan()
  // In the failing rows `world.take` isn't reached: the director call is replaced, or the failed
  // flush stops the plan before it is sent.
  expect(world.planned.size).toBe(arrives ? 1 : 0)
  page.close()
  const next = open(world)
  await soon()
  await next.director.plan()
  await soon()
  // With working calls on a new page, the first row still has its one plan and the others now get
  // theirs.
  expect(world.planned.size).toBe(1)
})

test('while the pictures are still being sent, the wait goes on, also on another page', async () => {
  const world = createWorld()
  // Given to both pages, so the second one can know of a request that the first has sent and that
  // is still open. By default each page gets a map of its own, as after a restart.
  const underWay: DirectorNeeds['underWay'] = new Map()
  // The promise's executor runs at once and replaces this placeholder, so `arrive` is the real
  // resolver by the time it is called.
  let arrive = () => {}
  const slow = new Promise<void>(resolve => {
    arrive = resolve
  })
  // The cloud learns of the plan only after `slow` resolves, as if the request were still being
  // sent.
  const calls: Calls = { underWay, director: (body, key) => slow.then(() => world.take(body, key)) }
  const first = open(world, calls)
  void first.director.plan()
  await soon()
  expect(first.draft()?.status).toBe('submitting')
  first.close()
  const second = open(world, calls)
  await soon()
  // The cloud would answer 'not_found' here, as it hasn't received the key yet. That mustn't be
  // taken for a lost request.
  expect(second.draft()?.status).toBe('submitting')
  // Even an explicit wish for a new plan must join the open request: the count below stays at 1.
  void second.director.plan(true)
  arrive()
  await soon()
  expect([second.draft()?.status, world.planned.size]).toEqual(['succeeded', 1])
})

test('an answer that comes after the script takes nothing back', async () => {
  const world = createWorld()
  const page = open(world, {
    director: async (body, key) => {
      world.take(body, key)
      // The plan is accepted at once, but the failing answer takes 60 seconds. Meanwhile the
      // look-ups find the script.
      await pause(60_000)
      return broken()
    },
  })
  void page.director.plan()
  await soon()
  page.director.edit({ ...script, theme: '我的店' })
  // Brings the time to 120 seconds, well past the late failure, which must neither change the
  // status nor undo the user's edit.
  await soon(90_000)
  expect(page.draft()).toMatchObject({ status: 'succeeded', message: '', script: { theme: '我的店' } })
})

test('a plan between its two parts, or in an unknown state, is not taken for one that has ended', async () => {
  const world = createWorld()
  // Each look-up takes the next status; once the list is empty, the world answers with the
  // finished script.
  const statuses = ['pending', 'interrupted', 'pending', 'paused']
  const page = open(world, {
    directorResult: async key => {
      const status = statuses.shift()
      return status ? { requestKey: key, stage: 'visual', status } : world.look(key)
    },
  })
  // A set keeps the order of first appearance and drops repeats, so the two 'pending' answers
  // count once. 'interrupted' must not show up as a status of its own.
  const seen = new Set<string | undefined>()
  page.director.store.subscribe(() => seen.add(page.director.store.read().draft?.status))
  await page.director.plan()
  await soon()
  expect([...seen]).toEqual(['submitting', 'pending', 'paused', 'succeeded'])
})

test('a plan that never ends can be given up, and another made; a script that comes after all is taken', async () => {
  const world = createWorld()
  const endless: DirectorNeeds['api']['directorResult'] = async requestKey => ({
    requestKey,
    stage: 'visual',
    status: 'paused',
  })
  // Read anew at each call, so the test can change the cloud's behaviour while the page stays
  // open.
  let look = endless
  const { director, draft, close } = open(world, { directorResult: key => look(key) })
  await director.plan()
  // Nine minutes aren't late yet; the tenth makes the plan late.
  await soon(9 * 60_000)
  expect(director.store.read().isLate).toBe(false)
  await soon(60_000)
  expect(director.store.read().isLate).toBe(true)

  // Giving up asks the cloud first. If that fails, the call rejects and the plan stays 'paused',
  // since a script might exist after all.
  look = broken
  await expect(director.giveUp()).rejects.toThrow('云端连接中断')
  expect(draft()?.status).toBe('paused')
  look = endless
  await director.giveUp()
  expect(draft()?.status).toBe('cancelled')

  // The next opening looks it up, and doesn't wait for it any more.
  close()
  director.open()
  await soon()
  expect(draft()?.status).toBe('cancelled')
  // Giving up keeps the request key, so a script that turns up later can still be fetched without
  // another plan.
  look = async key => world.look(key)
  await director.query()
  expect(draft()).toMatchObject({ status: 'succeeded', script: { theme: '新店' } })
  expect(world.planned.size).toBe(1)

  look = endless
  // `true` asks for another plan although a script is at hand. After giving that one up, a third
  // is made, which gives the count of 3.
  await director.plan(true)
  await director.giveUp()
  await director.plan(true)
  expect(world.planned.size).toBe(3)
})

test('a described person who was removed again plays no part: the paid script still fits', async () => {
  const person = {
    avatarMode: 'custom',
    ethnicity: '中国人',
    gender: '女',
    age: '30',
    avatarDescription: '短发',
  } as const
  const world = createWorld()
  const page = open(world)
  // Changes the brief in place, without going through `update`, so the controller has to notice
  // the difference when it plans.
  const choose = (change: Partial<CommerceBrief>) => Object.assign(page.form().commerce, change)
  await page.director.plan()
  await soon()
  choose(person)
  // The description stays in the brief, but the mode no longer uses it. The next plan must
  // therefore match the first one and cost nothing.
  choose({ avatarMode: 'image' })
  await page.director.plan()
  // A fingerprint as earlier versions have stored it.
  Object.assign(page.draft() ?? {}, { source: directorFingerprint('product_oral', page.form(), page.form().commerce) })
  await page.director.plan()
  expect([...world.planned.values()]).toMatchObject([{ commerce: { avatarDescription: '' } }])
  // Now the description counts again, so a plain `plan()` makes a second plan, this time with the
  // person in its body.
  choose({ avatarMode: 'custom' })
  await page.director.plan()
  await soon()
  expect([...world.planned.values()].at(-1)).toMatchObject({ commerce: person })
  expect(world.planned.size).toBe(2)
})

test('scripts fill the video until the user edits them, and every change asks for a new confirmation', async () => {
  const world = createWorld()
  const page = open(world)
  await page.director.plan()
  await soon()
  // The cloud's script ends at 15 seconds and the form asks for 10, so the last shot has been
  // fitted to end at 10.
  expect(page.draft()?.script?.shots.at(-1)?.end).toBe(10)
  // Plants a confirmed script directly in the brief, so that the next step can be seen to clear
  // it.
  const confirm = () => {
    const { commerce } = page.form()
    const director = { requestKey: 'k', source: 's', confirmed: true, script } as const
    Object.assign(commerce, { director })
  }

  confirm()
  page.director.edit(script)
  expect(page.form().commerce.director).toBeNull()
  await page.director.query()
  // The edited script ends at 15 and stays that way: neither the edit nor the later look-up fits
  // it to 10 seconds again.
  expect(page.draft()?.script).toEqual(script)

  const first = page.draft()
  confirm()
  await page.director.plan(true)
  expect(page.form().commerce.director).toBeNull()
  await soon()
  // The replaced script is kept under its own key, so it can be restored without a request.
  expect(page.draft()).toMatchObject({ previous: { key: first?.key, script } })

  // The newer script was paid for and corrected, too: the same button brings it back.
  const corrected = { ...script, theme: '周末新店' }
  page.director.edit(corrected)
  const second = page.draft()
  page.director.restorePrevious()
  expect(page.draft()).toMatchObject({ key: first?.key, status: 'succeeded', script })
  // Restoring swaps the two scripts, so doing it twice gives back the newer draft with its
  // correction, and the number of plans stays at 2.
  page.director.restorePrevious()
  expect(page.draft()).toEqual(second)
  expect(world.planned.size).toBe(2)
})
