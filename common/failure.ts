/** An error whose message is shown to the user as it is; `code` and `status` are for the code that handles it. */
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

/** The `code` of a failure that is the user's own wish: no notice about it is needed. */
export const GIVEN_UP = 'GIVEN_UP'

/** What the page is told when the system refuses access to a file: the error's code doesn't reach it. */
export const FILE_ACCESS_DENIED = '没有权限读写这个文件或文件夹，请换一个位置'

/** The `code` of any error, file-system errors included. */
export function codeOf(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code
  return typeof code === 'string' ? code : undefined
}

/** The HTTP status that a failure carries; 0 where it has none. */
export function statusOf(error: unknown): number {
  const status = (error as { status?: unknown } | null | undefined)?.status
  return typeof status === 'number' ? status : 0
}

/** Whether the cloud doesn't have the requested thing (any more). */
export const isGone = (error: unknown): boolean => statusOf(error) === 404 || statusOf(error) === 410

/** Whether a request for a thing says that it is gone. Any other failure is thrown: it says nothing about the thing. */
export async function isMissing(answer: Promise<unknown>): Promise<boolean> {
  try {
    await answer
    return false
  } catch (error) {
    if (isGone(error)) return true
    throw error
  }
}

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

/** The failure's message if it was written for users, else the other sentence. */
export const sentenceOf = (error: unknown, otherwise: string): string =>
  error instanceof Failure || /\p{Script=Han}/u.test(messageOf(error)) ? messageOf(error) || otherwise : otherwise

/** Removes the prefix that the message channel puts before a rejected call's message. */
export function withoutTransportPrefix(message: string): string {
  return message.replace(/^Error invoking remote method '[^']*': (?:Error: )?/, '')
}

/** The message of a rejected bridge call without the channel's prefix, or the other sentence if it has none. */
export const cleanBridgeError = (error: unknown, otherwise: string): string =>
  (error instanceof Error && withoutTransportPrefix(error.message).trim()) || otherwise
