import { test } from 'vitest'
import { type RunningProgram, startProgram } from './program.ts'

/** A journey has the program to itself; it is ended with the test. */
export const journey = test.extend<{ program: RunningProgram }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the parameter's names
  program: async ({}, use) => {
    const program = await startProgram()
    await use(program)
    await program.stop()
  },
})
