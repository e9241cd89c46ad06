import { type Family, open } from '../rows.ts'

export const voice = {
  rows: {
    'GET /v1/speech/capabilities': { refusesExtras: '语种查询不接受附加参数' },
    'GET /v1/voice/capabilities': open,
    'GET /v1/voice/draft': open,
    'PUT /v1/voice/draft': open,
    'POST /v1/voice/readings': open,
    'GET /v1/voice/operations/<key>': open,
    'GET /v1/voice/assets/<id>': open,

    'POST /v1/voice/references': open,
    'GET /v1/voice/references/<id>': open,
    'POST /v1/voice/references/<id>/save': open,
    'POST /v1/voice/candidates': open,
    'POST /v1/voice/candidates/<id>/save': open,

    'GET /v1/voice/expressions': open,
    'PUT /v1/voice/expressions/<id>': open,
    'DELETE /v1/voice/expressions/<id>': open,
    'GET /v1/voice/pronunciations': open,
    'PUT /v1/voice/pronunciations/<id>': open,
    'DELETE /v1/voice/pronunciations/<id>': open,
  },
  limits: {
    '/v1/voice/*': { size: 100_000 },
  },
} as const satisfies Family
