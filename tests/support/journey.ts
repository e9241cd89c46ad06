import { test } from 'vitest'
import { startHurried } from './moves.ts'
import { type RunningProgram, startProgram } from './program.ts'

const startedBy = (start: () => Promise<RunningProgram>) =>
  test.extend<{ program: RunningProgram }>({
    // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the parameter's names
    program: async ({}, use) => {
      const program = await start()
      await use(program)
      await program.stop()
    },
  })

/** A test with a program of its own. */
export const journey = startedBy(startProgram)

/** The same for a signed-in user and a cloud with a fast clock. */
export const hurriedJourney = startedBy(() => startHurried())

/** The same in full resolution, for tests that compare screenshots. */
export const fineJourney = startedBy(() => startHurried({ fine: true }))

/** The timeout of tests that wait for several jobs, which take twenty times as long on a busy machine. */
export const patient = { timeout: 600_000 }
