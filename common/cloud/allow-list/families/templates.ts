/*
 * Declares the requests for template catalogues, custom styles, photo edits and heartfelt videos.
 * Some answers go through a reader here, while the packaging and cover catalogues are left for the
 * page to validate. A query written into a path belongs to the pattern, so the cover list with
 * `runtime` has a row of its own next to the plain one.
 */
import type { GenerationRequest } from '../../../creation/jobs.ts'
import type { photoPresets } from '../../../creation/photo-presets.ts'
import type { HeartfeltJobOptions } from '../../../heartfelt/options.ts'
import type { Quote } from '../../answers/creation.ts'
import { sparse, trusted } from '../../answers/shapes.ts'
import {
  type CoverTemplates,
  type PackagingCatalog,
  readCustomStyles,
  readHeartfeltCatalog,
  readHeartfeltEvidence,
  readHeartfeltPreview,
  type TemplateDownload,
} from '../../answers/templates.ts'
import { type Listed, readJob } from '../../answers/works.ts'
import { exactly, unchecked } from '../../request-checks.ts'
import { bare, type Family, open } from '../../request-rows.ts'

/**
 * The catalogue's entries take their type from the local preset list, so both change together. The
 * import is of the type alone.
 */
type PhotoPreset = Pick<(typeof photoPresets)[number], 'id' | 'name' | 'kind' | 'industries'>

/** Validated by the page, which alone knows the origins that pictures may come from. */
const covers = { ...bare, answer: sparse<CoverTemplates>() }

/**
 * Asks only whether options are present: `{ options: null }` is refused, as is a body with further
 * members, because `exactly` wraps this check. The type guard gives callers the full options type.
 */
const isSet = (options: unknown): options is HeartfeltJobOptions => Boolean(options)

/** Templates for packaging and covers, styles, photo edits, and heartfelt videos. */
export const templates = {
  rows: {
    'GET /v1/packaging-templates': {
      refusesExtras: '包装模板目录查询不接受附加参数',
      // Validated by the page: which template forms are supported depends on the page's version.
      answer: sparse<PackagingCatalog>(),
    },
    'GET /v1/templates/<slug>/download-info?sha256=<sha>': { answer: trusted<TemplateDownload>() },
    'GET /v1/cover-templates/static': covers,
    'GET /v1/cover-templates/static?runtime=durazu-v1': covers,
    'GET /v1/custom-styles': { answer: readCustomStyles },
    'POST /v1/custom-styles': { body: unchecked<{ display_name: string; description: string }>(), answer: readJob },

    'GET /v1/photo-edit/catalog': { answer: trusted<Listed<PhotoPreset>>() },
    'POST /v1/photo-edit/quote': { body: unchecked<GenerationRequest>(), answer: trusted<Quote>() },
    'POST /v1/photo-edit/jobs/<id>/recover': open,

    'GET /v1/heartfelt/catalog': { ...bare, answer: readHeartfeltCatalog },
    'GET /v1/heartfelt/library/<id>': { ...bare, answer: readHeartfeltEvidence },
    'POST /v1/heartfelt/preview': { key: 'none', body: exactly({ options: isSet }), answer: readHeartfeltPreview },
  },
} as const satisfies Family
