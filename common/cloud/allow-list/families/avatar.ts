import { isId } from '../../../checks.ts'
import type { PairAnswer } from '../../../creation/media.ts'
import { trusted } from '../../answers/shapes.ts'
import { bare, type Family } from '../rows.ts'
import { exactly, flag, number, oneOf } from '../rules.ts'

/** Digital humans, made from recordings or from a photo. */
export const avatar = {
  rows: {
    'GET /v1/avatar-capabilities': bare,
    'GET /v1/avatar-profiles': bare,
    'POST /v1/avatar-profiles': { key: 'required' },
    'POST /v1/avatar-profiles/<id>/refresh': bare,
    'POST /v1/avatar-materials/prepare': {
      key: 'none',
      body: exactly({ asset_id: isId, start: number(0), duration: number(3, 8) }, { keep_audio: flag }),
    },
    'GET /v1/avatar/pairs/by-key/<key>': { ...bare, answer: trusted<PairAnswer>() },
    'GET /v1/avatar/image/capabilities': bare,
    'POST /v1/avatar/image/quote': {
      key: 'none',
      body: exactly({ reference_id: isId, audio_id: isId }, { resolution: oneOf('720P', '1080P') }),
    },
  },
  limits: {
    '/v1/avatar-profiles*': { size: 100_000, time: 115_000 },
    '/v1/avatar-materials/prepare': { size: 100_000, time: 115_000 },
  },
} as const satisfies Family
