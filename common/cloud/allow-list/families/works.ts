import { isId, isRecord } from '../../../checks.ts'
import type { LibraryAsset, MediaLink } from '../../../creation/media.ts'
import { recordOf, shaped, trusted } from '../../answers/shapes.ts'
import { readAssets, readJob, readLookup } from '../../answers/works.ts'
import { bare, type Family } from '../rows.ts'
import { digits, exactly, list, oneOf, only, searchText, unchecked } from '../rules.ts'

const pagesWith = (...states: string[]) => ({
  ...bare,
  query: only({
    limit: digits(1, 50),
    offset: digits(0, 9_999_999_999, 10),
    status: oneOf(...states),
    keyword: searchText(80),
  }),
})

/** What is ordered on a medium; the members depend on the kind, and the cloud judges them. */
type JobOrder = { kind: string; [member: string]: unknown }

/** What the user makes and has made: generation jobs, assets, projects, works. */
export const works = {
  rows: {
    'POST /v1/jobs': { body: unchecked<JobOrder>(), answer: readJob },
    'GET /v1/jobs/<id>': { answer: readJob },
    'GET /v1/jobs/by-key/<key>': { answer: readLookup },
    'GET /v1/jobs/<id>/render-receipt': { refusesExtras: '包装回执查询不接受附加参数' },
    'POST /v1/jobs/<id>/cancel': { answer: readJob },
    'POST /v1/jobs/<id>/retry': { key: 'required', body: 'none', answer: readJob },

    'GET /v1/assets': { answer: readAssets },
    'GET /v1/assets/<id>/media': { answer: shaped<MediaLink>(recordOf({ asset: isRecord })) },
    'GET /v1/assets/by-key/<key>': { ...bare, answer: trusted<LibraryAsset | { status: 'expired' }>() },
    'DELETE /v1/assets/<id>': bare,

    'GET /v1/projects': pagesWith('all', 'available', 'expired'),
    'DELETE /v1/projects/<id>': bare,
    'GET /v1/projects/<id>/thumbnail': bare,
    'GET /v1/projects/<id>/thumbnail?cover_asset_id=<id>': bare,
    'POST /v1/projects/download-ack': { key: 'none', body: exactly({ asset_id: isId }) },
    'POST /v1/projects/download-acks': { key: 'none', body: exactly({ asset_ids: list(isId, 1, 1000) }) },

    'GET /v1/video-tasks': pagesWith('all', 'queued', 'running', 'completed', 'failed'),
    'GET /v1/works': pagesWith('all', 'queued', 'running', 'completed', 'failed', 'generating'),
    'DELETE /v1/works/<id>': bare,
  },
  limits: {
    '/v1/jobs': { size: 100_000 },
  },
} as const satisfies Family
