import { afterAll, vi } from 'vitest'
import { forgetCloudTime } from '#common/cloud/time.ts'
import { dismissAllToasts } from '#ui/kit/notices/toasts.ts'

const environment = { ...process.env }

/** Resets global state after each test file, since several files share a process and its modules. */
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  for (const name of Object.keys(process.env)) if (!(name in environment)) delete process.env[name]
  Object.assign(process.env, environment)
  dismissAllToasts()
  forgetCloudTime()
})
