/*
 * Declares the data exchanged with the publishing service and builds a client with one method for
 * each call. Account lists, job lists, authorizations and look-ups pass through shapes built once
 * at the top, while other answers are typed unknown and left to the caller. The client holds no
 * state besides its request function and origin, so keys and their reuse are up to the caller.
 */
import { listOf, optional, recordOf, type Shape, shaped, text } from '#common/cloud/answers/shapes.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import type { PlatformMetadata, SocialPlatform } from './platforms.ts'

/**
 * The platform and status are plain strings, so values outside the known ones still fit the type;
 * isUsable then treats an unknown status as not usable.
 */
export type SocialAccount = {
  account_ref: string
  platform: string
  display_name: string
  /** `user_label`: the name is the note that the user typed. */
  name_source?: string
  status: string
}

/** One scanning of a code; `qr` is absent while it is being prepared. */
export type SocialAuthorization = { id: string; status: string; qr?: string; message?: string }

export type PublishJob = {
  id: string
  platform: string
  title: string
  status: string
  stage?: string
  message?: string
}

/**
 * The top-level title, description and tags apply to the request as a whole; platform_metadata
 * carries the texts for the single platforms.
 */
export type PublishRequest = {
  asset_id: string
  account_refs: string[]
  title: string
  description: string
  tags: string[]
  platform_metadata: PlatformMetadata[]
}

/** `script` only where the user has typed the narration. */
export type MetadataInput = { asset_id: string; script?: string; platforms: SocialPlatform[] }
type MetadataRequest = { status: string; result?: unknown; error?: { message?: string } }

export const isUsable = ({ status }: SocialAccount) => status === 'ready' || status === 'busy'
/**
 * Asks only for a status, so that it accepts a job as well as any other record with one. A status
 * other than these two counts as no longer running.
 */
export const isInProgress = ({ status }: { status: string }) => status === 'queued' || status === 'running'

const note = optional(text)
/**
 * Wraps the shape of one entry into that of a whole answer, { items: [...] }. The type argument
 * isn't derived from the shape, so the two must be kept in step by hand.
 */
const itemsOf = <Item>(item: Shape) => shaped<{ items: Item[] }>(recordOf({ items: listOf(item) }))
/**
 * Leaves out name_source, which is optional in the type: code that reads it can't rely on a check
 * here.
 */
const accountList = itemsOf<SocialAccount>(
  recordOf({ account_ref: text, platform: text, display_name: text, status: text }),
)
const jobList = itemsOf<PublishJob>(
  recordOf({ id: text, platform: text, title: text, status: text, stage: note, message: note }),
)
const authorization = shaped<SocialAuthorization>(recordOf({ id: text, status: text, qr: note, message: note }))
const lookedUp = shaped<MetadataRequest>(recordOf({ status: text, error: optional(recordOf({ message: note })) }))

export type SocialPublishingClient = ReturnType<typeof createSocialPublishingClient>

/** The cloud's publishing service; it holds the accounts and does the upload. */
export function createSocialPublishingClient(request: CloudCall, origin: string) {
  const part = encodeURIComponent
  // Removes the body's own origin before adding the client's: with the origin 'app', { title: 't',
  // origin: 'x' } becomes { title: 't', origin: 'app' }.
  const signed = (body: object) => {
    const { origin: _, ...rest } = body as { origin?: unknown }
    return { ...rest, origin }
  }
  return {
    accounts: () => request('GET', '/v1/social/accounts').then(accountList),
    jobs: () => request('GET', '/v1/social/publishes').then(jobList),
    metadata: (input: MetadataInput, key: string) =>
      request<unknown>('POST', '/v1/social/metadata', signed(input), key),
    // Takes the key of the earlier request, not a new one: the key is what identifies it.
    metadataRequest: (key: string) => request('GET', `/v1/text/requests/${part(key)}`).then(lookedUp),
    add: (platform: SocialPlatform, label: string, key: string) =>
      request('POST', '/v1/social/authorizations', { platform, label }, key).then(authorization),
    authorization: (id: string) => request('GET', `/v1/social/authorizations/${part(id)}`).then(authorization),
    // Has no body, but the key must still come fourth, hence the undefined.
    refresh: (id: string, key: string) =>
      request('POST', `/v1/social/authorizations/${part(id)}/refresh`, undefined, key).then(authorization),
    cancelAuthorization: (id: string) => request<unknown>('POST', `/v1/social/authorizations/${part(id)}/cancel`),
    reauthorize: (accountRef: string) =>
      request('POST', `/v1/social/accounts/${part(accountRef)}/authorizations`).then(authorization),
    publish: (body: PublishRequest, key: string) => request<unknown>('POST', '/v1/social/publishes', signed(body), key),
    cancel: (jobId: string) => request<unknown>('POST', `/v1/social/publishes/${part(jobId)}/cancel`),
  }
}
