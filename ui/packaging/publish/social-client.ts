/*
 * Maps each operation of the publishing service to one HTTP call through the given request
 * function. It keeps no state: callers supply the keys and must repeat a key to repeat a request.
 * Authorizations and look-ups pass through a shape before they reach the caller; the other answers
 * are handed on as they come.
 */
import { optional, recordOf, shaped, text } from '#common/cloud/answers/shapes.ts'
import type {
  MetadataInput,
  PublishRequest,
  SocialAccount,
  SocialAuthorization,
  SocialPlatform,
} from '#common/cloud/answers/social.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'

type MetadataRequest = { status: string; result?: unknown; error?: { message?: string } }

/**
 * A busy account still counts: it can be selected and published to.
 */
export const isUsable = ({ status }: SocialAccount) => status === 'ready' || status === 'busy'
export const isInProgress = ({ status }: { status: string }) => status === 'queued' || status === 'running'

const note = optional(text)
const authorization = shaped<SocialAuthorization>(recordOf({ id: text, status: text, qr: note, message: note }))
/**
 * The result has no entry in this shape, so whoever uses it must check it, as checkedItems does
 * for metadata.
 */
const lookedUp = shaped<MetadataRequest>(recordOf({ status: text, error: optional(recordOf({ message: note })) }))

export type SocialPublishingClient = ReturnType<typeof createSocialPublishingClient>

/** The cloud's publishing service; it holds the accounts and does the upload. */
export function createSocialPublishingClient(request: CloudCall, origin: string) {
  // Keeps an identifier within one path segment: 'a/b' becomes 'a%2Fb'.
  const part = encodeURIComponent
  // The origin comes last, so it wins over one in the body.
  const signed = <Body extends object>(body: Body) => ({ ...body, origin })
  return {
    accounts: () => request('GET', '/v1/social/accounts'),
    jobs: () => request('GET', '/v1/social/publishes'),
    metadata: (input: MetadataInput, key: string) => request('POST', '/v1/social/metadata', signed(input), key),
    metadataRequest: (key: string) => request('GET', `/v1/text/requests/${part(key)}`).then(lookedUp),
    add: (platform: SocialPlatform, label: string, key: string) =>
      request('POST', '/v1/social/authorizations', { platform, label }, key).then(authorization),
    authorization: (id: string) => request('GET', `/v1/social/authorizations/${part(id)}`).then(authorization),
    // The undefined holds the place of the body, so that the key arrives as the fourth argument.
    refresh: (id: string, key: string) =>
      request('POST', `/v1/social/authorizations/${part(id)}/refresh`, undefined, key).then(authorization),
    cancelAuthorization: (id: string) => request('POST', `/v1/social/authorizations/${part(id)}/cancel`),
    reauthorize: (accountRef: string) =>
      request('POST', `/v1/social/accounts/${part(accountRef)}/authorizations`).then(authorization),
    publish: (body: PublishRequest, key: string) => request('POST', '/v1/social/publishes', signed(body), key),
    cancel: (jobId: string) => request('POST', `/v1/social/publishes/${part(jobId)}/cancel`),
  }
}
