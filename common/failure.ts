/** A failure whose message is a sentence that the user reads; code and status are for the callers between. */
export class Failure extends Error {
  readonly code: string | undefined
  readonly status: number | undefined

  constructor(message: string, more: { code?: string; status?: number; cause?: unknown } = {}) {
    super(message, more.cause === undefined ? undefined : { cause: more.cause })
    this.name = 'Failure'
    this.code = more.code
    this.status = more.status
  }
}

/** The `code` of any error, the file system's included. */
export function codeOf(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code
  return typeof code === 'string' ? code : undefined
}

/** The HTTP status that a failure carries; 0 where it has none. */
export function statusOf(error: unknown): number {
  const status = (error as { status?: unknown } | null | undefined)?.status
  return typeof status === 'number' ? status : 0
}

/** Whether a failure says that the cloud doesn't have something (any more). */
export const isGone = (error: unknown): boolean => statusOf(error) === 404 || statusOf(error) === 410

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

/** What a failure says to the user, or the other sentence where it only says something to developers. */
export const sentenceOf = (error: unknown, otherwise: string): string =>
  error instanceof Failure || /\p{Script=Han}/u.test(messageOf(error)) ? messageOf(error) || otherwise : otherwise

/** Removes what the message channel puts in front of a rejected call's own sentence. */
export function withoutTransportPrefix(message: string): string {
  return message.replace(/^Error invoking remote method '[^']*': (?:Error: )?/, '')
}

/** The sentence of a rejected bridge call, or the other one where it has none. */
export const cleanBridgeError = (error: unknown, otherwise: string): string =>
  (error instanceof Error && withoutTransportPrefix(error.message).trim()) || otherwise
