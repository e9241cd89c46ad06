/*
 * Keeps further requests permitted and sets their key, query and body rules, without any answer
 * readers. The allow-list joins these rows and limits after those of the other families. For
 * avatar material, `start` begins at 0 and `duration` runs from 3 to 8, ends included, so 2.5 and
 * 8.5 are refused.
 */
import { isId } from '../../../checks.ts'
import { digits, exactly, flag, list, number, only } from '../../request-checks.ts'
import { bare, type Family, open } from '../../request-rows.ts'
import { pagesWith } from './works.ts'

/**
 * Both members may be missing. The third argument caps the written figures: a limit of `007`
 * counts as 7, but `0100` has four figures and fails although its value is in range.
 */
const pages = { ...bare, query: only({ limit: digits(1, 100, 3), offset: digits(0, 100_000, 6) }) }

/** Allowed requests that the program doesn't send at present. They have no types for callers. */
export const uncalled = {
  rows: {
    'GET /v1/me/referrals/materials': bare,
    'GET /v1/me/referrals/commissions': pages,
    'GET /v1/me/referrals/payouts': pages,

    'GET /v1/jobs/<id>/render-receipt': { refusesExtras: '包装回执查询不接受附加参数' },
    'DELETE /v1/projects/<id>': bare,
    'POST /v1/projects/download-acks': { key: 'none', body: exactly({ asset_ids: list(isId, 1, 1000) }) },
    'POST /v1/commerce/portraits/<id>/revoke': { key: 'none', body: exactly({}) },
    'GET /v1/video-tasks': { ...bare, query: pagesWith('all', 'queued', 'running', 'completed', 'failed') },

    'GET /v1/social/capabilities': open,

    'PUT /v1/personas/<id>': open,
    'DELETE /v1/personas/<id>': open,
    'GET /v1/avatar-capabilities': bare,
    'GET /v1/avatar-profiles': bare,
    'POST /v1/avatar-profiles': { key: 'required' },
    'POST /v1/avatar-profiles/<id>/refresh': bare,
    'POST /v1/avatar-materials/prepare': {
      key: 'none',
      body: exactly({ asset_id: isId, start: number(0), duration: number(3, 8) }, { keep_audio: flag }),
    },
  },
  limits: {
    '/v1/avatar-profiles*': { size: 100_000, time: 115_000 },
    '/v1/avatar-materials/prepare': { size: 100_000, time: 115_000 },
  },
} as const satisfies Family
