/*
 * Drives the tour's controller through a small fake world that holds the account, the page, the
 * busy flag and the stored progress. The tests change the world between calls, then compare it and
 * the controller's state with what they expect.
 */
import { expect, test } from 'vitest'
import type { OnboardingProgress } from './controller.ts'
import { createTourController } from './controller.ts'

function setUp() {
  const world = {
    key: 'u:1',
    path: '/',
    busy: false,
    refuses: false,
    stored: null as OnboardingProgress | null,
    told: [] as string[],
    arrive: async () => {},
  }
  const tour = createTourController({
    session: () => ({ key: world.key, userId: 'u' }),
    busy: () => world.busy,
    loading: () => false,
    path: () => world.path,
    // A refused navigation resolves normally and only leaves the path unchanged, so the path is
    // the sole sign of it.
    async navigate(path) {
      await world.arrive()
      if (!world.refuses) world.path = path
    },
    read: () => world.stored,
    write: (_, progress) => {
      world.stored = progress
    },
    tell: (_, text) => void world.told.push(text),
    focusContext() {},
  })
  tour.restart()
  return { world, tour }
}

test('it starts once, is paused where the user stopped, and ends for good', async () => {
  const { world, tour } = setUp()
  expect(tour.mayStart()).toBe(true)
  tour.start()
  expect(tour.mayStart()).toBe(false)
  await tour.act('next')
  // The progress is stored as paused while the tour still runs.
  expect([world.path, world.stored]).toEqual(['/my-context', { step: 1, status: 'paused' }])
  await tour.act('next')
  world.busy = true
  tour.interrupt()
  await tour.open()
  expect(world.told).toEqual(['请等待当前任务完成后再查看引导'])
  world.busy = false
  await tour.open()
  expect(tour.state()).toMatchObject({ step: 2, phase: 'tour' })
  // The tour resumed at step 2, so three moves reach step 5, and the next one completes it.
  for (const _ of [3, 4, 5]) await tour.act('next')
  await tour.act('next')
  expect([tour.state().phase, world.stored]).toEqual(['idle', { step: 5, status: 'completed' }])
  // After completion it opens at the first step, not at the stored step 5.
  await tour.open()
  expect(tour.state().step).toBe(0)
})

test('a page that may not be left keeps its step, and another account ends the tour', async () => {
  const { world, tour } = setUp()
  tour.start()
  await tour.act('next')
  world.refuses = true
  await tour.act('next')
  expect(tour.state()).toMatchObject({ step: 1, phase: 'tour' })
  world.refuses = false
  let release = () => {}
  // Holds the navigation open until the test releases it, so that the account can change in
  // between.
  world.arrive = () =>
    new Promise(resolve => {
      release = resolve
    })
  const moving = tour.act('next')
  expect(tour.state().phase).toBe('navigation')
  world.key = 'other:2'
  tour.restart()
  release()
  await moving
  // The navigation that arrives late mustn't bring the former account's tour back.
  expect(tour.state()).toMatchObject({ step: 0, phase: 'idle' })
})
