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

/** A journey has the program to itself; it is ended with the test. */
export const journey = startedBy(startProgram)

/** The same for a user who is signed in already, with a cloud in which time flies. */
export const hurriedJourney = startedBy(() => startHurried())

/** The same, drawn as finely as users see it: for journeys that compare pictures of the window. */
export const fineJourney = startedBy(() => startHurried({ fine: true }))

/** For journeys that wait for several jobs. It only ends a hang: on a busy machine they take twenty times as long. */
export const patient = { timeout: 600_000 }
