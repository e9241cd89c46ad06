import { isId } from '../../../checks.ts'
import { bare, type Family, open } from '../rows.ts'
import { digits, exactly, list, oneOf, only, searchText } from '../rules.ts'

const pagesWith = (...states: string[]) => ({
  ...bare,
  query: only({
    limit: digits(1, 50),
    offset: digits(0, 9_999_999_999, 10),
    status: oneOf(...states),
    keyword: searchText(80),
  }),
})

/** What the user makes and has made: generation jobs, assets, projects, works. */
export const works: Family = {
  rows: {
    'POST /v1/jobs': open,
    'GET /v1/jobs/<id>': open,
    'GET /v1/jobs/by-key/<key>': open,
    'GET /v1/jobs/<id>/render-receipt': { refusesExtras: '包装回执查询不接受附加参数' },
    'POST /v1/jobs/<id>/cancel': open,
    'POST /v1/jobs/<id>/retry': { key: 'required', body: 'none' },

    'GET /v1/assets': open,
    'GET /v1/assets/<id>/media': open,
    'GET /v1/assets/by-key/<key>': bare,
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
}
