import { isRecord } from '../../../checks.ts'
import { workLinkOf } from '../../../work-link.ts'
import { trusted } from '../../answers/shapes.ts'
import type { TextRequest } from '../../answers/texts.ts'
import { USUAL_BODY_LIMIT } from '../../exchange.ts'
import { bare, type Family, open } from '../rows.ts'
import { exactly } from '../rules.ts'

function isWorkLink(value: unknown): boolean {
  if (typeof value !== 'string' || value.length < 10 || value.length > 2048) return false
  const url = workLinkOf(value)
  return url !== undefined && !url.search && !url.hash
}

const workLink = { key: 'none', body: exactly({ url: isWorkLink }) } as const

/** Texts: generated, transcribed, kept. */
export const copy = {
  rows: {
    'POST /v1/text/generate': open,
    'GET /v1/text/requests/<key>': { refusesExtras: '文本恢复查询不接受附加参数', answer: trusted<TextRequest>() },

    'GET /v1/copy/structures': open,
    'POST /v1/copy/generate': open,
    'GET /v1/copy/history': open,
    'POST /v1/copy/history': open,
    'DELETE /v1/copy/history/<id>': open,
    'POST /v1/copy/history/<id>/fission': open,

    'GET /v1/copy/transcriptions/<id>': bare,
    'POST /v1/copy/transcriptions': workLink,
    'POST /v1/reference-video/from-link': workLink,
  },
  limits: {
    '/v1/text/generate': {
      size: body => (isRecord(body) && body.kind === 'commerce_director' ? 300_000 : USUAL_BODY_LIMIT),
      time: 115_000,
    },
    '/v1/copy/generate': { time: 115_000 },
    '/v1/copy/history/<id>/fission': { time: 115_000 },
    '/v1/copy/transcriptions': { time: 115_000 },
    '/v1/reference-video/from-link': { time: 115_000 },
  },
} as const satisfies Family
