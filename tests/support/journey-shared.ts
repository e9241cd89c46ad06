import { test } from 'vitest'
import { within } from '#common/waiting.ts'
import { hurriedClock } from './moves.ts'
import { type RunningProgram, startProgram } from './program.ts'

export { patient } from './journey.ts'

/** As long as a busy machine may need; then it hangs. */
const MOST_MS = 60_000

/** The program that waits for the next test of this process. */
let idle: RunningProgram | null = null

async function enter(clock?: () => number): Promise<RunningProgram> {
  const program = idle
  idle = null
  if (!program) return startProgram({ clock })
  try {
    await within(MOST_MS, program.renew(clock), () => new Error('The program has not become ready'))
    return program
  } catch (error) {
    console.info('A new program is started:', error)
    await program.stop()
    return startProgram({ clock })
  }
}

async function leave(program: RunningProgram, { failed }: { failed: boolean }) {
  if (!failed && program.isRunning) idle = program
  else await program.stop()
}

const shared = test.extend<{ $worker: { lastStop: undefined } }>({
  lastStop: [
    // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the parameter's names
    async ({}, use) => {
      await use(undefined)
      const program = idle
      idle = null
      await program?.stop()
    },
    { scope: 'worker', auto: true },
  ],
})

/**
 * The fixtures of journey.ts for tests that need no first start. They share a program, which spares each of them some
 * seconds: every test finds a new cloud, a new account and an empty browser. After a failure, and after a test that has
 * ended the program, the next one gets a new program. What a test sets in Playwright beyond routes and listeners (the
 * page's size, its clock, scripts for every page) would stay: such tests have a program to themselves.
 */
export const journey = shared.extend<{ program: RunningProgram }>({
  program: async ({ task }, use) => {
    const program = await enter()
    await use(program)
    await leave(program, { failed: task.result?.state === 'fail' })
  },
})

/** The same for a user who is signed in already, with a cloud in which time flies. */
export const hurriedJourney = shared.extend<{ program: RunningProgram }>({
  program: async ({ task }, use) => {
    const program = await enter(hurriedClock())
    await program.signIn()
    await use(program)
    await leave(program, { failed: task.result?.state === 'fail' })
  },
})
