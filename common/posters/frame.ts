import { isRecord } from '../checks.ts'
import type {
  PosterBrief,
  PosterCapabilities,
  PosterJob,
  PosterMaterialRole,
  PosterOrder,
  PosterPlan,
  PosterPlanLookup,
} from './orders.ts'
import type { PosterPlace } from './places.ts'

/** The messages between the poster page in its iframe and the screen around it. */

/** Marks the messages of this channel. */
const channel = 'morvia-poster-frame'

/** Something that the user must learn wherever he is. */
export type PosterNotice = {
  text: string
  /** The posters concerned, such as "活动海报". */
  about: string
  /** The page itself says it at the place that it shows. */
  isShown: boolean
}

export type PageMessage =
  | { type: 'ready' }
  /** The page has navigated. `from`: the last place that the host knew of, or null. */
  | { type: 'position'; args: PosterPlace; from: PosterPlace | null }
  | { type: 'request'; id: string; args: { action: string; [argument: string]: unknown } }
  /** The user wants to see the image library. `category`: of the pictures that he is looking for, or `all`. */
  | { type: 'open-library'; category: string }
  | ({ type: 'notice' } & PosterNotice)

export type HostMessage =
  | ({ type: 'route' } & PosterPlace)
  | { type: 'response'; id: string; value: unknown }
  | { type: 'response'; id: string; error: string; status?: number }
  | { type: 'library-closed' }
  /** The cloud has ended the user's session. The page goes on once the same user has signed in again. */
  | { type: 'interrupted' }

/** Part of `window.location`. Pages opened from a file have no origin to compare. */
type Address = { protocol: string; origin: string }

const fromFile = ({ protocol }: Address) => protocol === 'file:'

type Target = { postMessage(message: unknown, targetOrigin: string): void }

/** Sends a message to the window on the other side of the iframe. */
export function postToFrame(target: Target, message: PageMessage | HostMessage, own: Address): void {
  target.postMessage({ ...message, channel }, fromFile(own) ? '*' : own.origin)
}

/**
 * Returns a message of this channel from the window `peer`, or null. Only `type` is checked; the receiver must validate
 * the other members.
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

/** An item of the account's image library. */
export type PosterBrandAsset = { id: string; asset_id: string; name: string; category: string }

type PosterImage = { asset: { id: string; kind: string; name?: string }; dataUrl: string }

/** A picture from this machine. `id` is a local media id until a request needs the picture in the cloud. */
export type LocalPicture<Role extends string = PosterMaterialRole | (string & {})> = {
  id: string
  name: string
  kind: string
  size: number
  created_at: number
  duration: number
  width?: number
  height?: number
  format?: string
  extension?: string
  /** A URL for showing the picture. */
  url: string
  role: Role
}

/** All actions of the poster page with their inputs and results. The host screen handles the first two itself. */
export type PosterActions = {
  select_local: {
    takes: { role: string; items: { name: string; dataUrl: string }[]; max_files?: number; multiple?: boolean }
    /** With `multiple` a list, else a single record. */
    gives: LocalPicture | { items: LocalPicture[] }
  }
  resolve_local: { takes: { body: PosterBrief }; gives: PosterBrief }

  capabilities: { takes: object; gives: PosterCapabilities }
  brand_assets: { takes: object; gives: { items: PosterBrandAsset[] } }
  load: { takes: object; gives: unknown }
  save: { takes: { state: unknown }; gives: { saved: true } }
  'remove-work': { takes: { project_id: string; asset_ids: string[] }; gives: { removed: true } }
  upload: {
    takes: { multiple?: boolean; max_files?: number; role?: string }
    gives: { cancelled: true } | { id: string; role?: string } | { items: { id: string; role?: string }[] }
  }
  prepare: { takes: { key: string; body: PosterBrief }; gives: PosterPlan }
  plan_status: { takes: { key: string }; gives: PosterPlanLookup }
  /** `resend`: sends an order again under its own key, because it never reached the cloud or was refused. */
  generate: { takes: { key: string; body: PosterOrder; resend?: boolean }; gives: PosterJob }
  status: { takes: { job_id: string } | { key: string }; gives: PosterJob }
  recover: { takes: { job_id: string; recompose?: boolean }; gives: PosterJob }
  image: { takes: { asset_id: string }; gives: PosterImage }
  result: { takes: { asset_id: string }; gives: { path: string; alreadySaved: boolean } }
  export: { takes: { name: string; dataUrl: string }; gives: { canceled: true } | { canceled: false; path: string } }
}

export type PosterAction = keyof PosterActions
