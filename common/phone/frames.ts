import { bytesOfBase64 } from '../base64.ts'
import { hasControlCharacters, isAmong, isId, isRecord, isWhole } from '../checks.ts'
import { Failure } from '../failure.ts'
import { pause } from '../waiting.ts'

/** The protocol between this computer and the cloud's relay: limits, messages and their checks. */

const KIB = 1024
const MIB = 1024 * KIB

/** The most bytes in one frame. */
export const CHUNK = 48 * KIB
/** The longest frame, in UTF-16 code units. */
export const LONGEST_MESSAGE = 70 * KIB
/** The largest body of a request, and of its answer. */
export const MAX_BODY = 32 * MIB
export const MAX_OUTPUT = 64 * MIB
/** The largest complete message on a channel. */
export const MAX_FRAME = 16 * MIB
/** The limits of one connection: channels, requests, and both together. Exceeding one closes the connection. */
export const MAX_CHANNELS = 4
export const MAX_REQUESTS = 8
export const MAX_UNDER_WAY = 12
/** The most chunks that may wait in one channel. */
export const MAX_QUEUED_CHUNKS = 8
/** The most unsent bytes in a socket's buffer. Senders wait until there are fewer. */
export const MAX_UNSENT = MAX_QUEUED_CHUNKS * CHUNK
/** The longest pause while a request's body arrives. */
export const UPLOAD_IDLE_MS = 30_000

export const MAX_PATH = 4096
const MAX_CONTENT_TYPE = 150

/** The only path that channels may open. */
export const CHANNEL_PATH = '/api/remote.mux'
/** Close code: another desktop of the account has taken over, or the cloud has ended the connection for good. */
export const REPLACED = 4001

/** The first frame of a phone's request. A body of `size` bytes follows. */
export type RequestFrame = {
  type: 'request'
  id: string
  method: string
  path: string
  size: number
  contentType: string
}
type ChannelPiece = { type: 'ws-frame'; id: string; data: string; text: boolean; end: boolean }
type ChannelEnd = { type: 'ws-close'; id: string; code: number }

/** The cloud's messages: JSON, sent as text. `data` is base64 of at most `CHUNK` bytes. */
export type CloudFrame =
  | { type: 'ready' | 'pong' }
  | RequestFrame
  | { type: 'body'; id: string; data: string }
  | { type: 'body-end' | 'cancel'; id: string }
  | { type: 'ws-open'; id: string; path: string }
  | ChannelPiece
  | ChannelEnd

/** This computer's messages. */
export type DesktopFrame =
  | { type: 'authenticate'; ticket: string; name: string }
  | { type: 'ping' }
  | { type: 'head'; id: string; status: number; contentType: string; contentLength?: number }
  | { type: 'chunk'; id: string; data: string }
  | { type: 'end' | 'error' | 'ws-ready'; id: string }
  | ChannelPiece
  | ChannelEnd

/** Every message on the line, in both directions. */
export type RelayFrame = CloudFrame | DesktopFrame

/** A received frame. Only its type and id are checked; types in `unaddressed` have no id. */
export type ReceivedFrame = Record<string, unknown> & { type: unknown; id: string }

/** Parses a frame. Types in `unaddressed` belong to the connection itself and have no id. */
export function readFrame(message: unknown, unaddressed: readonly string[]): ReceivedFrame {
  const invalid = () => new Failure('连接消息无效')
  if (typeof message !== 'string' || message.length > LONGEST_MESSAGE) throw invalid()
  let frame: unknown
  try {
    frame = JSON.parse(message)
  } catch {
    throw invalid()
  }
  if (!isRecord(frame)) throw invalid()
  if (!isAmong(unaddressed)(frame.type) && !isId(frame.id)) throw invalid()
  return frame as ReceivedFrame
}

/** Decodes a `data` field. Only canonical base64 is accepted. */
export function frameBytes(data: unknown): Uint8Array<ArrayBuffer> {
  const invalid = () => new Failure('实时消息正文无效')
  if (typeof data !== 'string' || data.length > (CHUNK / 3) * 4) throw invalid()
  try {
    if (btoa(atob(data)) !== data) throw invalid()
  } catch {
    throw invalid()
  }
  return bytesOfBase64(data)
}

/** Splits bytes into chunks that fit into a frame. Empty input gives no chunks. */
export function* piecesOf(bytes: Uint8Array): Generator<Uint8Array> {
  for (let at = 0; at < bytes.length; at += CHUNK) yield bytes.subarray(at, at + CHUNK)
}

/** The allowed close codes of a channel. Others are replaced by 1001. */
export const closeCode = (code: unknown): number => (isAmong([1000, 1001, 1008, 1011])(code) ? code : 1001)

const isMethod = isAmong(['GET', 'POST', 'PUT', 'DELETE', 'PATCH'])

/** Whether this is a path of the helper's page that can't escape from the helper's server. */
export function validPath(path: unknown): path is string {
  if (typeof path !== 'string' || path.length > MAX_PATH || !path.startsWith('/helper/') || /[\\\0\r\n]/.test(path))
    return false
  let place: string
  try {
    place = decodeURIComponent(path.split('?', 1)[0] ?? '')
  } catch {
    return false
  }
  const dots = place.split('/').some(segment => segment === '.' || segment === '..')
  return !place.startsWith('/helper//') && !place.includes('\\') && !hasControlCharacters(place) && !dots
}

/** Whether the request is allowed. Any other one closes the whole connection. */
export function validRequest(request: Record<'method' | 'path' | 'size' | 'contentType', unknown>): boolean {
  const { method, path, size, contentType } = request
  const isCall =
    (method === 'POST' && path === '/rpc') ||
    (method === 'GET' && typeof path === 'string' && /^\/rpc\/by-key\/[A-Za-z0-9-]{8,80}$/.test(path))
  return (
    isWhole(size, 0, MAX_BODY) &&
    isMethod(method) &&
    (isCall || validPath(path)) &&
    typeof contentType === 'string' &&
    contentType.length <= MAX_CONTENT_TYPE &&
    !/[\r\n]/.test(contentType)
  )
}

/**
 * Back-pressure: waits while a socket's buffer is too full, so that data for a slow reader doesn't pile up in memory.
 * Returns early if `wanted()` is false, and throws `late()` after 15 seconds.
 */
export async function waitForBuffer(
  socket: { readonly bufferedAmount: number },
  { most = MAX_UNSENT, wanted, late }: { most?: number; wanted(): boolean; late(): Error },
): Promise<void> {
  const began = Date.now()
  while (wanted() && socket.bufferedAmount > most) {
    if (Date.now() - began > 15_000) throw late()
    await pause(20)
  }
}
