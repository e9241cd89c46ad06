import { Failure } from '#common/failure.ts'
import type { RemoteSocket, RemoteSocketEvents } from './carrier.ts'

/**
 * A definite refusal: the phone shows the sentence and may send a new request. Every other failure leaves the outcome
 * open.
 */
export class Refusal extends Failure {
  constructor(status: 404 | 413 | 422, message: string) {
    super(message, { status })
    this.name = 'Refusal'
  }
}

/** The connection that a call came over. */
export type Caller = {
  /** The account session that the connection belongs to. */
  readonly generation: number
  /** False once the connection has ended or the account has changed. */
  current(): boolean
}

/** A request of the phone for the helper's page. */
export type PageRequest = {
  path: string
  method: string
  body?: string | Uint8Array<ArrayBuffer>
  contentType?: string
  signal?: AbortSignal
}

/** What the phone reaches of the agent host. */
export type HostAccess = {
  remoteRequest(request: PageRequest): Promise<Response>
  openRemoteSocket(input: RemoteSocketEvents & { path: string }): Promise<RemoteSocket>
  /** Gives the helper a task, or tells how earlier ones stand. */
  mobileLaunch(input: unknown): Promise<unknown>
}

/** The procedures that the phone may call besides using the helper's page. They survive a lost connection. */
export type RemoteCalls = {
  /** Carries out one call, `body` as it arrived, and returns its result; a refusal is a `Refusal`. */
  rpc(body: Uint8Array, caller: Caller): Promise<unknown>
  /** Looks an earlier call up by its idempotency key. */
  byKey(key: string): Promise<unknown>
  /** Forgets all calls: the account has changed, or the program ends. */
  forget(): void
}
