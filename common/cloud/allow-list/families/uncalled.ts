import type { Family } from '../rows.ts'

/** Requests that may be sent, although nothing in the program sends them today. The compiler offers none of them. */
export const uncalled = {
  rows: {},
} as const satisfies Family
