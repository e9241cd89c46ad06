/*
 * Lists the cloud requests for searches of popular content, for extractions from a link and for
 * the library. Searches and extractions can be read again by id or by key, with the same answer
 * type as the request that started them. The library's items and favorites share one row
 * definition, so their filters and paging stay alike.
 */
import {
  type DiscoverySearch,
  type Extraction,
  readFavorite,
  readIndustries,
  readLibraryItem,
  readLibraryPage,
  readSearchHistory,
  type SearchOrder,
} from '../../answers/discovery.ts'
import { trusted } from '../../answers/shapes.ts'
import { digits, exactly, like, oneOf, only, searchText, unchecked } from '../../request-checks.ts'
import { bare, type Family } from '../../request-rows.ts'

/**
 * Query values are text, which is why `opc` is compared with "true" and "false" and not with
 * booleans. In both `digits` calls the last number is the digit count of the maximum, 3 for 100
 * and 5 for 10,000, so change the two together.
 */
const libraryList = {
  answer: readLibraryPage,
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

/**
 * Shared by the four rows that start, read, cancel or look up a search.
 */
const search = trusted<DiscoverySearch>()
const extraction = trusted<Extraction>()

/** Research of popular videos and texts: searches, extractions and the library. */
export const discovery = {
  rows: {
    'POST /v1/discovery/searches': { body: unchecked<SearchOrder>(), answer: search },
    'GET /v1/discovery/searches/<id>': { answer: search },
    'POST /v1/discovery/searches/<id>/cancel': { answer: search },
    'GET /v1/discovery/searches/by-key/<key>': { answer: search },
    'GET /v1/discovery/searches/history': {
      ...bare,
      query: exactly({ limit: oneOf('10') }, { keyword: searchText(100) }),
      answer: readSearchHistory,
    },

    'POST /v1/extractions': { body: unchecked<{ url: string; language?: string }>(), answer: extraction },
    'GET /v1/extractions/<id>': { answer: extraction },
    'GET /v1/extractions/by-key/<key>': { answer: extraction },

    'GET /v1/library/industries': { answer: readIndustries },
    'GET /v1/library/items': libraryList,
    'GET /v1/library/favorites': libraryList,
    'GET /v1/library/items/<id>': { answer: readLibraryItem },
    'POST /v1/library/items/<id>/favorite': { body: unchecked<{ favorite: boolean }>(), answer: readFavorite },
  },
} as const satisfies Family
