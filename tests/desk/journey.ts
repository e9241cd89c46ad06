import { test } from 'vitest'
import type { RunningProgram } from '../support/program.ts'
import { startDesk } from './index.ts'

/** A journey through the creation layer where its screens are still missing: it starts at the desk. */
export const deskJourney = test.extend<{ program: RunningProgram }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the parameter's names
  program: async ({}, use) => {
    const program = await startDesk()
    await use(program)
    await program.stop()
  },
})
