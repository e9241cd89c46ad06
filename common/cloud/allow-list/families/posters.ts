import { isRecord } from '../../../checks.ts'
import { bare, type Family } from '../rows.ts'
import { flag, only } from '../rules.ts'

const order = { key: 'required', body: isRecord } as const

export const posters = {
  rows: {
    'GET /v1/posters/capabilities': bare,
    'POST /v1/posters/plans': order,
    'GET /v1/posters/plans/by-key/<key>': bare,
    'POST /v1/posters/jobs': order,
    'GET /v1/posters/jobs/<id>': bare,
    'GET /v1/posters/jobs/by-key/<key>': bare,
    'POST /v1/posters/jobs/<id>/recover': { key: 'none', body: only({ recompose: flag }) },
  },
  limits: {
    '/v1/posters/plans': { time: 300_000 },
    '/v1/posters/*': { size: 100_000 },
  },
} as const satisfies Family
