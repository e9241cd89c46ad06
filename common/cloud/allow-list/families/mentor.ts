import { isFilledText } from '../../../checks.ts'
import { bare, type Family, open } from '../rows.ts'
import { exactly, oneOf, text } from '../rules.ts'

const question = (value: unknown) => isFilledText(value, 2000) && !value.includes('\0')

/** The mentor, and the account diagnosis of its companion. */
export const mentor = {
  rows: {
    'GET /v1/mentor/agent-config': bare,
    'POST /v1/mentor/knowledge/search': { key: 'none', body: exactly({ text: question }) },
    'GET /v1/mentor/profile': open,
    'GET /v1/mentor/memory': open,
    'PUT /v1/mentor/memory': open,
    'GET /v1/mentor/conversations': open,
    'POST /v1/mentor/conversations': open,
    'GET /v1/mentor/conversations/<id>': open,
    'POST /v1/mentor/conversations/<id>/messages': open,
    'GET /v1/mentor/requests/<[A-Za-z0-9._:-]{8,80}>': open,

    'GET /v1/ip-companion/capabilities': bare,
    'GET /v1/ip-companion/snapshots/by-key/<key>': bare,
    'POST /v1/ip-companion/snapshots': {
      key: 'required',
      body: exactly(
        { platform: oneOf('douyin', 'xiaohongshu', 'channels'), account: text(3, 2048) },
        { cursor: text(0, 2048) },
      ),
    },
  },
  limits: {
    '/v1/mentor/conversations/<id>/messages': { time: 115_000 },
  },
} as const satisfies Family
