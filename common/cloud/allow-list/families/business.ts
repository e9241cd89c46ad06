/*
 * Lists the cloud requests for the business context, the personas and the brand images. Changes to
 * context categories and to a brand image have their bodies described member by member, whereas a
 * new persona's body has only a type. Brand images are read through `readBrandAssets`.
 */
import { isBrandImageCategory } from '../../../bridge/records.ts'
import type { BrandAsset } from '../../../creation/media.ts'
import { type Persona, readBrandAssets, type StoredContext } from '../../answers/account.ts'
import { trusted } from '../../answers/shapes.ts'
import type { Listed } from '../../answers/works.ts'
import { exactly, filledText, recordOf, text, unchecked } from '../../request-checks.ts'
import { bare, type Family } from '../../request-rows.ts'

/**
 * Shared by the two reads of the context and by both category changes, so a caller gets the same
 * type back after a change as after a read.
 */
const context = trusted<StoredContext>()

/** The user's business: context, personas and brand images. */
export const business = {
  rows: {
    'GET /v1/my-context': { ...bare, answer: context },
    'GET /v1/my-context?legacy_persona_id=<id>': { ...bare, answer: context },
    'POST /v1/my-context/categories': { key: 'none', body: exactly({ title: filledText(40) }), answer: context },
    'PUT /v1/my-context/categories/<ip|industry|audience|pains|products|other-memory|[0-9a-f]{32}>': {
      key: 'none',
      body: exactly({ values: recordOf(text(0, 2000), 3) }),
      answer: context,
    },

    'GET /v1/personas': { answer: trusted<Listed<Persona>>() },
    'POST /v1/personas': { body: unchecked<{ description: string }>(), answer: trusted<Persona>() },

    'GET /v1/brand-assets': { ...bare, answer: readBrandAssets },
    'DELETE /v1/brand-assets/<id>': bare,
    'PUT /v1/brand-assets/<id>': {
      key: 'none',
      body: exactly({ name: filledText(80), category: isBrandImageCategory }),
      answer: trusted<BrandAsset>(),
    },
  },
} as const satisfies Family
