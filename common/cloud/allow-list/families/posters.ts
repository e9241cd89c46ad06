/*
 * Declares which poster requests may be sent, with the key and body that each row asks for and the
 * type of its answer. The rows stay plain data, from which the allow-list builds its patterns.
 */
import { isRecord } from '../../../checks.ts'
import type { PosterCapabilities, PosterJob, PosterPlan, PosterPlanLookup } from '../../../posters/orders.ts'
import { trusted } from '../../answers/shapes.ts'
import { flag, only } from '../../request-checks.ts'
import { bare, type Family } from '../../request-rows.ts'

/**
 * Shared by the two creating orders: a key is needed, and a body such as `[]` is refused.
 */
const order = { key: 'required', body: isRecord } as const
const job = trusted<PosterJob>()

/**
 * Size and time are looked up separately, so a plan gets 300 s from its own path and 100,000
 * characters from the wildcard.
 */
export const posters = {
  rows: {
    'GET /v1/posters/capabilities': { ...bare, answer: trusted<PosterCapabilities>() },
    'POST /v1/posters/plans': { ...order, answer: trusted<PosterPlan>() },
    'GET /v1/posters/plans/by-key/<key>': { ...bare, answer: trusted<PosterPlanLookup>() },
    'POST /v1/posters/jobs': { ...order, answer: job },
    'GET /v1/posters/jobs/<id>': { ...bare, answer: job },
    'GET /v1/posters/jobs/by-key/<key>': { ...bare, answer: job },
    'POST /v1/posters/jobs/<id>/recover': { key: 'none', body: only({ recompose: flag }), answer: job },
  },
  limits: {
    '/v1/posters/plans': { time: 300_000 },
    '/v1/posters/*': { size: 100_000 },
  },
} as const satisfies Family
