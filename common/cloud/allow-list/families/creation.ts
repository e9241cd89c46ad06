import { isId } from '../../../checks.ts'
import { readJob } from '../../answers/works.ts'
import { bare, type Family, open } from '../rows.ts'
import { exactly, like, only, text } from '../rules.ts'

const keyed = { key: 'required' } as const

/** Creation projects with the portraits of their product videos, and remixes of finished videos. */
export const creation = {
  rows: {
    'GET /v1/creation/models': bare,
    'GET /v1/creation/projects': bare,
    'GET /v1/creation/projects/<id>': bare,
    'POST /v1/creation/projects': open,
    'PUT /v1/creation/projects/<id>': open,
    'POST /v1/creation/projects/<id>/source': open,
    'POST /v1/creation/projects/<id>/complete': bare,
    'POST /v1/creation/jobs': open,
    'POST /v1/creation/jobs/<id>/retry': { key: 'required', body: 'none', answer: readJob },
    'POST /v1/creation/quote': open,
    'POST /v1/creation/prompt': open,

    'GET /v1/commerce/platform-portraits/platform_<[A-Za-z0-9_-]{1,91}>': bare,
    'GET /v1/commerce/platform-portraits': {
      ...bare,
      query: only({
        page: like(/^(?:[1-9][0-9]{0,4}|100000)$/),
        search: text(0, 200),
        gender: text(0, 20),
        country: text(0, 60),
        age: like(/^(?:[0-9]{1,3}-[0-9]{1,3})?$/),
      }),
    },
    'GET /v1/commerce/portraits': bare,
    'GET /v1/commerce/portraits/<id>': bare,
    'GET /v1/commerce/portrait-groups/<id>': bare,
    'POST /v1/commerce/portrait-groups': { key: 'none', body: exactly({ id: isId, name: text(1, 100) }) },
    'POST /v1/commerce/portraits': {
      key: 'none',
      body: exactly({ id: isId, group_id: isId, asset_id: isId, name: text(1, 160) }),
    },
    'POST /v1/commerce/portraits/<id>/revoke': { key: 'none', body: exactly({}) },

    'GET /v1/remix/capabilities': bare,
    'GET /v1/remix/jobs/<id>': bare,
    'GET /v1/remix/jobs/by-key/<key>': bare,
    'POST /v1/remix/jobs': keyed,
    'POST /v1/remix/jobs/<id>/adjust': keyed,
    'POST /v1/remix/jobs/<id>/retry': keyed,
    'POST /v1/remix/script': keyed,
    'POST /v1/remix/analyze': keyed,
    'POST /v1/remix/transcribe': keyed,
  },
  limits: {
    '/v1/creation/projects*': { size: 300_000 },
    '/v1/creation/jobs': { size: 100_000 },
    '/v1/remix/*': { size: 100_000 },
  },
} as const satisfies Family
