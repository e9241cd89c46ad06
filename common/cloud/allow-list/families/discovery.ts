import { bare, type Family, open } from '../rows.ts'
import { digits, exactly, like, oneOf, only, searchText } from '../rules.ts'

const libraryList = {
  query: only({
    industry_id: like(/^[a-z][a-z-]{0,39}$/),
    keyword: searchText(100),
    heartfelt_category: oneOf('励志共情', '生意感悟', '做人做事', '客户感恩', '幽默自嘲'),
    keyword_scope: oneOf('all', 'title'),
    opc: oneOf('true', 'false'),
    limit: digits(1, 100, 3),
    offset: digits(0, 10_000, 5),
  }),
}

/** Finding what works for others: searches, extractions, the library. */
export const discovery = {
  rows: {
    'POST /v1/discovery/searches': open,
    'GET /v1/discovery/searches/<id>': open,
    'POST /v1/discovery/searches/<id>/cancel': open,
    'GET /v1/discovery/searches/by-key/<key>': open,
    'GET /v1/discovery/searches/history': {
      ...bare,
      query: exactly({ limit: oneOf('10') }, { keyword: searchText(100) }),
    },

    'POST /v1/extractions': open,
    'GET /v1/extractions/<id>': open,
    'GET /v1/extractions/by-key/<key>': open,

    'GET /v1/library/industries': open,
    'GET /v1/library/items': libraryList,
    'GET /v1/library/favorites': libraryList,
    'GET /v1/library/items/<id>': open,
    'POST /v1/library/items/<id>/favorite': open,
  },
} as const satisfies Family
