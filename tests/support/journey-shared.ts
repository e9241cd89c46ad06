import { test } from 'vitest'
import { within } from '#common/waiting.ts'
import { hurriedClock } from './moves.ts'
import { type RunningProgram, startProgram } from './program.ts'

export { patient } from './journey.ts'

/** Only guards against hanging: even a busy machine is faster. */
const MOST_MS = 60_000

/** The running program that the next test of this process will use. */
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
 * The fixtures of journey.ts with a shared program, which saves some seconds for each test. Every test gets a new
 * cloud, a new account, empty browser storage and a new connection of Playwright's. After a failure, and after a test
 * that has ended the program, a new one is started. The files of earlier accounts stay: see `newIn`.
 */
export const journey = shared.extend<{ program: RunningProgram }>({
  program: async ({ task }, use) => {
    const program = await enter()
    await use(program)
    await leave(program, { failed: task.result?.state === 'fail' })
  },
})

/** The same for a signed-in user and a cloud with a fast clock. */
export const hurriedJourney = shared.extend<{ program: RunningProgram }>({
  program: async ({ task }, use) => {
    const program = await enter(hurriedClock())
    await program.signIn()
    await use(program)
    await leave(program, { failed: task.result?.state === 'fail' })
  },
})
