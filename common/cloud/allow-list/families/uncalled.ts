import { bare, type Family } from '../rows.ts'
import { digits, only } from '../rules.ts'

const pages = { ...bare, query: only({ limit: digits(1, 100, 3), offset: digits(0, 100_000, 6) }) }

/** Requests that may be sent, although nothing in the program sends them today. The compiler offers none of them. */
export const uncalled = {
  rows: {
    'GET /v1/me/referrals/materials': bare,
    'GET /v1/me/referrals/commissions': pages,
    'GET /v1/me/referrals/payouts': pages,
  },
} as const satisfies Family
