import { HELPER_PATH } from '#common/phone/calls.ts'

/** Where the phone's app takes files from this page. Messages are JSON texts. */
export type PhoneExport = {
  postMessage(text: string): void
  onmessage: ((event: { data: unknown }) => void) | null
}

/** Only inside the phone's app: its web view knows no downloads, and files are saved through this. */
export function phoneExport(): PhoneExport | null {
  const { MorviaHelperExport: found } = globalThis as { MorviaHelperExport?: Partial<PhoneExport> }
  return typeof found?.postMessage === 'function' && location.pathname === HELPER_PATH ? (found as PhoneExport) : null
}
