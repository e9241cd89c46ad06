import { HELPER_PATH } from '#common/phone/calls.ts'

/** The message port through which the phone's app receives files. Messages are JSON strings. */
export type PhoneExport = {
  postMessage(text: string): void
  onmessage: ((event: { data: unknown }) => void) | null
}

/** The port to the phone's app, whose web view supports no downloads; null everywhere else. */
export function phoneExport(): PhoneExport | null {
  const { MorviaHelperExport: found } = globalThis as { MorviaHelperExport?: Partial<PhoneExport> }
  return typeof found?.postMessage === 'function' && location.pathname === HELPER_PATH ? (found as PhoneExport) : null
}
