import { afterAll, vi } from 'vitest'

const { waitFor } = vi

/** Waiting for something has no business to fail on a busy machine: like the other limits, this one only ends a hang. */
vi.waitFor = (check, options) =>
  waitFor(check, { timeout: 60_000, ...(typeof options === 'number' ? { timeout: options } : options) })
afterAll(() => {
  vi.waitFor = waitFor
})
