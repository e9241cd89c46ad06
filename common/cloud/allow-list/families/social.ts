import { type Family, open } from '../rows.ts'

/** Publishing to the user's accounts on other platforms. */
export const social = {
  rows: {
    'GET /v1/social/capabilities': open,
    'GET /v1/social/accounts': open,
    'POST /v1/social/accounts/<[a-z]+>-<id>/authorizations': open,
    'POST /v1/social/authorizations': open,
    'GET /v1/social/authorizations/<id>': open,
    'POST /v1/social/authorizations/<id>/refresh': open,
    'POST /v1/social/authorizations/<id>/cancel': open,
    'POST /v1/social/metadata': open,
    'GET /v1/social/publishes': open,
    'POST /v1/social/publishes': open,
    'POST /v1/social/publishes/<id>/cancel': open,
  },
  limits: {
    '/v1/social/metadata': { time: 115_000 },
  },
} as const satisfies Family
