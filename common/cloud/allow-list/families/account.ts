import { isId } from '../../../checks.ts'
import { bare, type Family } from '../rows.ts'
import { digits, exactly, like, list, oneOf, only, whole } from '../rules.ts'

const pages = { ...bare, query: only({ limit: digits(1, 100, 3), offset: digits(0, 100_000, 6) }) }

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
    feature: oneOf(
      ...['digital', 'motion', 'creative', 'live', 'video', 'voice', 'cover', 'copy', 'library', 'mentor'],
      ...['publish', 'referrals', 'support', 'assets', 'projects', 'discovery', 'account', 'other'],
    ),
    outcome: oneOf('success', 'error', 'network'),
    duration_ms: whole(0, 120_000),
  },
)

/** The user's own account: storage, referrals, contact with the support, usage figures. */
export const account = {
  rows: {
    'GET /v1/storage/usage': bare,
    'POST /v1/me/support/bind': { key: 'none', body: exactly({ role: oneOf('presales', 'aftersales') }) },
    'GET /v1/me/referrals/summary': bare,
    'GET /v1/me/referrals/materials': bare,
    'GET /v1/me/referrals/commissions': pages,
    'GET /v1/me/referrals/payouts': pages,
    'POST /v1/telemetry/events': { key: 'none', body: exactly({ events: list(telemetryEvent, 1, 30) }) },
  },
} as const satisfies Family
