import { afterAll, vi } from 'vitest'

const { waitFor } = vi

/** Raises the default timeout of `vi.waitFor`, which is too short on a busy machine. */
vi.waitFor = (check, options) =>
  waitFor(check, { timeout: 60_000, ...(typeof options === 'number' ? { timeout: options } : options) })
afterAll(() => {
  vi.waitFor = waitFor
})
