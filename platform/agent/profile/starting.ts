import { messageOf } from '#common/failure.ts'
import { within } from '#common/waiting.ts'

/** A plugin may wait for a service that nobody offers. */
const LONGEST_START_MS = 30_000

/** Names the entry whose plugin doesn't start. */
export async function whenStarted(id: string, ready: Promise<void>): Promise<void> {
  try {
    await within(LONGEST_START_MS, ready, () => new Error('a service that it needs is missing'))
  } catch (error) {
    throw new Error(`The plugin ${id} did not start: ${messageOf(error)}`, { cause: error })
  }
}
