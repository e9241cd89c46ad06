import { isId } from '../../../checks.ts'
import type { PairAnswer } from '../../../creation/media.ts'
import type { Quote } from '../../answers/creation.ts'
import { trusted } from '../../answers/shapes.ts'
import { exactly, oneOf } from '../../request-checks.ts'
import { bare, type Family } from '../../request-rows.ts'

/** Whether videos can be made from a photo and in which resolutions, or the reason why not. */
type PhotoVideoService = { enabled?: boolean; resolutions?: readonly string[]; message?: string }

/** Digital humans, made from recordings or from a photo. */
export const avatar = {
  rows: {
    'GET /v1/avatar/pairs/by-key/<key>': { ...bare, answer: trusted<PairAnswer>() },
    'GET /v1/avatar/image/capabilities': { ...bare, answer: trusted<PhotoVideoService>() },
    'POST /v1/avatar/image/quote': {
      key: 'none',
      body: exactly({ reference_id: isId, audio_id: isId }, { resolution: oneOf('720P', '1080P') }),
      answer: trusted<Quote>(),
    },
  },
} as const satisfies Family
