import { isId, isRecord } from '../../../checks.ts'
import type { GenerationJob } from '../../../creation/jobs.ts'
import type { LibraryAsset, MediaLink } from '../../../creation/media.ts'
import type { ThumbnailCandidate } from '../../../creation/works.ts'
import { recordOf, shaped, trusted } from '../../answers/shapes.ts'
import { type DeletedWork, parseWorksPage, readAssets, readJob, readLookup } from '../../answers/works.ts'
import { digits, exactly, oneOf, only, searchText, unchecked } from '../../request-checks.ts'
import { bare, type Family } from '../../request-rows.ts'

/** The query of a paged list of works; `states` are the allowed values of `status`. */
export const pagesWith = (...states: string[]) =>
  only({
    limit: digits(1, 50),
    offset: digits(0, 9_999_999_999, 10),
    status: oneOf(...states),
    keyword: searchText(80),
  })

/** Validated by the page, which alone knows the origins that pictures may come from. */
const thumbnail = { ...bare, answer: trusted<{ candidates: readonly ThumbnailCandidate[] }>() }

/** The order of a generation job. The other members depend on the kind, and the cloud validates them. */
type JobOrder = { kind: string; [member: string]: unknown }

/** The user's works and what they are made of: generation jobs, assets, projects. */
export const works = {
  rows: {
    'POST /v1/jobs': { body: unchecked<JobOrder>(), answer: readJob },
    'GET /v1/jobs/<id>': { answer: readJob },
    'GET /v1/jobs/by-key/<key>': { answer: readLookup },
    'POST /v1/jobs/<id>/cancel': { answer: trusted<GenerationJob>() },
    'POST /v1/jobs/<id>/retry': { key: 'required', body: 'none', answer: readJob },

    'GET /v1/assets': { answer: readAssets },
    'GET /v1/assets/<id>/media': { answer: shaped<MediaLink>(recordOf({ asset: isRecord })) },
    'GET /v1/assets/by-key/<key>': { ...bare, answer: trusted<LibraryAsset | { status: 'expired' }>() },
    'DELETE /v1/assets/<id>': bare,

    'GET /v1/projects': { ...bare, query: pagesWith('all', 'available', 'expired'), answer: parseWorksPage },
    'GET /v1/projects/<id>/thumbnail': thumbnail,
    'GET /v1/projects/<id>/thumbnail?cover_asset_id=<id>': thumbnail,
    'POST /v1/projects/download-ack': { key: 'none', body: exactly({ asset_id: isId }) },

    'GET /v1/works': {
      ...bare,
      query: pagesWith('all', 'queued', 'running', 'completed', 'failed', 'generating'),
      answer: parseWorksPage,
    },
    'DELETE /v1/works/<id>': { ...bare, answer: trusted<DeletedWork>() },
  },
  limits: {
    '/v1/jobs': { size: 100_000 },
  },
} as const satisfies Family
