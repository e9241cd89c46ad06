import { afterAll, vi } from 'vitest'
import { dismissAllToasts } from '#ui/kit/notices/toasts.ts'

const environment = { ...process.env }

/** The tests of several files share a process with its modules: what one file leaves would reach the next. */
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  for (const name of Object.keys(process.env)) if (!(name in environment)) delete process.env[name]
  Object.assign(process.env, environment)
  dismissAllToasts()
})
