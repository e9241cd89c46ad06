import { isRecord, type PlainRecord } from '../../checks.ts'
import { Failure } from '../../failure.ts'
import { flag, listOf, number, optional, type Reader, recordOf, shaped, text } from './shapes.ts'

export type FoundVideo = { source_id: string; title: string; likes: number | null; published_at?: number }

export const searchStatuses = ['queued', 'running', 'succeeded', 'failed', 'cancelled'] as const

/** A search on the video platform. */
export type DiscoverySearch = {
  id: string
  keyword: string
  status: (typeof searchStatuses)[number]
  /** The search whose next page this is. */
  after_id?: string
  error?: { code?: string; message?: string }
  result?: { items: readonly FoundVideo[]; has_more?: boolean }
}

export type SearchOrder = { keyword: string; origin: string; sort: string; refresh: boolean; after_id?: string }

/** Recent keywords. The screen validates each of them. */
export const readSearchHistory: Reader<{ items: readonly unknown[] }> = answer => {
  if (isRecord(answer) && Array.isArray(answer.items)) return { items: answer.items }
  throw new Failure('搜索历史格式无效')
}

/** A text extracted from a video by its link. */
export type Extraction = {
  id: string
  kind: string
  status: string
  snapshot?: PlainRecord
  expires_at?: number
  result?: PlainRecord
  error?: { code?: string; message?: string }
}

export type LibraryIndustry = { id: string; name: string; count: number }

/** Null: the cloud hasn't collected this value. */
type Collected = number | null

/** A text of the industry library. Lists omit `transcript`, `clean_script` and `ocr`. Times are Unix seconds. */
export type LibraryItem = {
  id: string
  version: number
  title: string
  industry_id: string
  author?: string
  tags?: readonly string[]
  platform: string
  source_id?: string
  source_url?: string
  published_at?: Collected
  captured_at?: Collected
  metrics_captured_at?: Collected
  metrics?: Partial<Record<'likes' | 'comments' | 'shares' | 'favorites' | 'views', Collected>>
  likes_label?: string
  /** The text may be used as the source of new texts. */
  can_reference: boolean
  favorite: boolean
  transcript?: string
  clean_script?: string
  ocr?: string
}

export type LibraryPage = { items: readonly LibraryItem[]; total: number; limit: number; offset: number }

type LibraryFavorite = { item_id: string; favorite: boolean }

const some = optional(text)
const item = recordOf({
  id: text,
  title: some,
  author: some,
  tags: optional(listOf(text)),
  likes_label: some,
  transcript: some,
  clean_script: some,
  ocr: some,
})

export const readIndustries = shaped<LibraryIndustry[]>(listOf(recordOf({ id: text, name: text })))
export const readLibraryItem = shaped<LibraryItem>(item)
/** A broken row fails the page instead of being dropped: the next page's offset counts this one's rows. */
export const readLibraryPage = shaped<LibraryPage>(recordOf({ items: listOf(item), total: number }))
export const readFavorite = shaped<LibraryFavorite>(recordOf({ item_id: text, favorite: flag }))
