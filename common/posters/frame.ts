import { isRecord } from '../checks.ts'
import type { PosterScene, PosterStep } from './places.ts'

/** What the poster page, in its frame, and its host screen say to each other. */

/** Marks every message of this channel. */
const channel = 'morvia-poster-frame'

export type PosterPlace = { scene: PosterScene; step: PosterStep }

export type PageMessage =
  | { type: 'ready' }
  /** Where the page stands now, and where it has come from by itself. */
  | { type: 'position'; args: PosterPlace; from: PosterPlace | null }
  | { type: 'request'; id: string; args: { action: string; [argument: string]: unknown } }
  /** The user wants to see the image library. */
  | { type: 'open-library' }

export type HostMessage =
  | ({ type: 'route' } & PosterPlace)
  | { type: 'response'; id: string; value: unknown }
  | { type: 'response'; id: string; error: string; status?: number }
  | { type: 'library-closed' }

/** A window's `location`; one that was opened from a file has no origin to compare. */
type Address = { protocol: string; origin: string }

const fromFile = ({ protocol }: Address) => protocol === 'file:'

type Target = { postMessage(message: unknown, targetOrigin: string): void }

/** Says something to the window on the other side of the frame. */
export function postToFrame(target: Target, message: PageMessage | HostMessage, own: Address): void {
  target.postMessage({ ...message, channel }, fromFile(own) ? '*' : own.origin)
}

/**
 * A message of this channel from the window `peer`, or null. Its `type` is a text; everything else is as the other side
 * sent it, so the receiver checks what it uses.
 */
export function readFrameMessage<Message extends PageMessage | HostMessage>(
  { source, origin, data }: { source: unknown; origin: string; data: unknown },
  peer: unknown,
  own: Address,
): Message | null {
  const trusted = fromFile(own) ? ['null', 'file://'].includes(origin) : origin === own.origin
  const isOurs = peer && source === peer && trusted && isRecord(data) && data.channel === channel
  return isOurs && typeof data.type === 'string' ? (data as unknown as Message) : null
}
