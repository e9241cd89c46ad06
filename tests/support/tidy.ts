import { afterAll, vi } from 'vitest'
import { dismissAllToasts } from '#ui/kit/notices/toasts.ts'

/** Unit tests of several files share a process with its modules: what one file leaves would reach the next. */
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  dismissAllToasts()
})
