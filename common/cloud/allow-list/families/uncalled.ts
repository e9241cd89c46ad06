import { isId } from '../../../checks.ts'
import { bare, type Family } from '../rows.ts'
import { digits, exactly, list, only } from '../rules.ts'
import { pagesWith } from './works.ts'

const pages = { ...bare, query: only({ limit: digits(1, 100, 3), offset: digits(0, 100_000, 6) }) }

/** Requests that may be sent, although nothing in the program sends them today. The compiler offers none of them. */
export const uncalled = {
  rows: {
    'GET /v1/me/referrals/materials': bare,
    'GET /v1/me/referrals/commissions': pages,
    'GET /v1/me/referrals/payouts': pages,
    'GET /v1/jobs/<id>/render-receipt': { refusesExtras: '包装回执查询不接受附加参数' },
    'DELETE /v1/projects/<id>': bare,
    'POST /v1/projects/download-acks': { key: 'none', body: exactly({ asset_ids: list(isId, 1, 1000) }) },
    'GET /v1/video-tasks': { ...bare, query: pagesWith('all', 'queued', 'running', 'completed', 'failed') },
  },
} as const satisfies Family
