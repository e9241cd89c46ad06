import type { RemoteFailure } from '#common/agent/wire.ts'
import { notYet } from './not-yet.ts'

/** A host method's value; a refusal is an error that carries the host's code as `remoteCode`. */
export type HostCall = (method: string, args: unknown, signal?: AbortSignal) => Promise<unknown>
export type RefusedCall = Error & { remoteCode?: RemoteFailure['code'] }

export type MobileLauncher = {
  launch(input: unknown): Promise<unknown>
  status(key: unknown): Promise<unknown>
  history(): Promise<unknown>
  close(): void
}

/** Gives the helper the tasks that come from the phone. */
export function createMobileLauncher(_: {
  root: string
  rpc: HostCall
  current(): boolean
  manageConversations: boolean
}): MobileLauncher {
  const closed = notYet('手机生意帮手')
  return { launch: closed, status: closed, history: closed, close: () => {} }
}

export type RemoteSocket = { send(bytes: Uint8Array, text: boolean): Promise<void>; close(code?: number): void }
export type RemoteSocketEvents = {
  onOpen(): unknown
  onMessage(bytes: Uint8Array, text: boolean): unknown
  onClose(code: number): void
}

/** Carries the phone's live connection to the host's web server. */
export function createHarnessRemoteSocket(
  _: RemoteSocketEvents & { origin: string; cookie: string; current(): boolean },
): RemoteSocket {
  throw new Error('手机实时连接尚未开放，请等待后续版本')
}
