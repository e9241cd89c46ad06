/*
 * Declares the requests for linking social accounts and publishing to them. A link starts from an
 * existing account or from a platform and a label, and is then read, refreshed or cancelled by its
 * id. `unchecked` gives callers a type for the body, while the lists of accounts and publishes
 * pass through readers of their own.
 */
import { trusted } from '../../answers/shapes.ts'
import {
  type MetadataInput,
  type PlatformMetadata,
  type PublishJob,
  type PublishRequest,
  readAccounts,
  readPublishes,
  type SocialAuthorization,
  type SocialPlatform,
} from '../../answers/social.ts'
import { unchecked } from '../../request-checks.ts'
import type { Family } from '../../request-rows.ts'

/** `origin` names the program that publishes. */
type Signed<Body> = Body & { origin: string }

/**
 * Five rows answer with an authorization, so they share one reader. In the account path, the
 * platform is lower-case letters before the hyphen, as in `douyin-<id>`.
 */
const authorization = trusted<SocialAuthorization>()

/** Publishing to the user's accounts on other platforms. */
export const social = {
  rows: {
    'GET /v1/social/accounts': { answer: readAccounts },
    'POST /v1/social/accounts/<[a-z]+>-<id>/authorizations': { answer: authorization },
    'POST /v1/social/authorizations': {
      body: unchecked<{ platform: SocialPlatform; label: string }>(),
      answer: authorization,
    },
    'GET /v1/social/authorizations/<id>': { answer: authorization },
    'POST /v1/social/authorizations/<id>/refresh': { answer: authorization },
    'POST /v1/social/authorizations/<id>/cancel': { answer: authorization },
    'POST /v1/social/metadata': {
      body: unchecked<Signed<MetadataInput>>(),
      answer: trusted<{ kind: string; items: readonly PlatformMetadata[] }>(),
    },
    'GET /v1/social/publishes': { answer: readPublishes },
    'POST /v1/social/publishes': {
      body: unchecked<Signed<PublishRequest>>(),
      answer: trusted<{ items: readonly PublishJob[] }>(),
    },
    'POST /v1/social/publishes/<id>/cancel': { answer: trusted<PublishJob>() },
  },
  limits: {
    '/v1/social/metadata': { time: 115_000 },
  },
} as const satisfies Family
