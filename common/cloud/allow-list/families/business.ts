import { isBrandImageCategory } from '../../../bridge/records.ts'
import { bare, type Family, open } from '../rows.ts'
import { exactly, filledText, recordOf, text } from '../rules.ts'

/** What the user has told about the business: its context, personas and brand images. */
export const business = {
  rows: {
    'GET /v1/my-context': bare,
    'GET /v1/my-context?legacy_persona_id=<id>': bare,
    'POST /v1/my-context/categories': { key: 'none', body: exactly({ title: filledText(40) }) },
    'PUT /v1/my-context/categories/<ip|industry|audience|pains|products|other-memory|[0-9a-f]{32}>': {
      key: 'none',
      body: exactly({ values: recordOf(text(0, 2000), 3) }),
    },

    'GET /v1/personas': open,
    'POST /v1/personas': open,
    'PUT /v1/personas/<id>': open,
    'DELETE /v1/personas/<id>': open,

    'GET /v1/brand-assets': bare,
    'DELETE /v1/brand-assets/<id>': bare,
    'PUT /v1/brand-assets/<id>': {
      key: 'none',
      body: exactly({ name: filledText(80), category: isBrandImageCategory }),
    },
  },
} as const satisfies Family
