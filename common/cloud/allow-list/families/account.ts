/*
 * Lists the account's cloud requests, keyed by method and path, each with its rules for the body
 * and the type of its answer. The two reads build on the shared `bare` row, while the two posts
 * describe their bodies member by member. Telemetry goes out as a list of events, each held to the
 * same event check.
 */
import { isId } from '../../../checks.ts'
import type { ReferralSummary, StorageUsage } from '../../answers/account.ts'
import { trusted } from '../../answers/shapes.ts'
import { exactly, like, list, oneOf, whole } from '../../request-checks.ts'
import { bare, type Family } from '../../request-rows.ts'

const features = [
  ...['digital', 'motion', 'creative', 'live', 'video', 'voice', 'cover', 'copy', 'library', 'mentor'],
  ...['publish', 'referrals', 'support', 'assets', 'projects', 'discovery', 'account', 'other'],
] as const

/**
 * `Number.isFinite` doesn't convert its argument, so a time given as the string "5" is refused, as
 * are NaN and Infinity. A feature that is missing from `features` isn't accepted either.
 */
const telemetryEvent = exactly(
  {
    event_id: isId,
    session_id: isId,
    source: oneOf('desktop'),
    name: oneOf('app_open', 'app_hide', 'screen_view', 'feature_select', 'api_request'),
    occurred_at: Number.isFinite,
  },
  {
    screen: like(/^[a-z][a-z0-9_]{0,39}$/),
    feature: oneOf(...features),
    outcome: oneOf('success', 'error', 'network'),
    duration_ms: whole(0, 120_000),
  },
)

/** The user's account: storage, referrals, support and usage. */
export const account = {
  rows: {
    'GET /v1/storage/usage': { ...bare, answer: trusted<StorageUsage>() },
    'POST /v1/me/support/bind': {
      key: 'none',
      body: exactly({ role: oneOf('presales', 'aftersales') }),
      answer: trusted<{ text?: string } | null>(),
    },
    'GET /v1/me/referrals/summary': { ...bare, answer: trusted<ReferralSummary>() },
    'POST /v1/telemetry/events': {
      key: 'none',
      body: exactly({ events: list(telemetryEvent, 1, 30) }),
      answer: trusted<{ accepted: number }>(),
    },
  },
} as const satisfies Family
