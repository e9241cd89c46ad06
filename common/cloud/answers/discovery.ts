import { isRecord, type PlainRecord } from '../../checks.ts'
import { Failure } from '../../failure.ts'
import type { Reader } from './shapes.ts'

export type FoundVideo = { source_id: string; title: string; likes: number | null; published_at?: number }

export const searchStatuses = ['queued', 'running', 'succeeded', 'failed', 'cancelled'] as const

/** One search of the video platform. */
export type DiscoverySearch = {
  id: string
  keyword: string
  status: (typeof searchStatuses)[number]
  /** The search that this one continues. */
  after_id?: string
  error?: { code?: string; message?: string }
  result?: { items: readonly FoundVideo[]; has_more?: boolean }
}

export type SearchOrder = { keyword: string; origin: string; sort: string; refresh: boolean; after_id?: string }

/** Keywords that were searched before. Each is examined where it is shown. */
export const readSearchHistory: Reader<{ items: readonly unknown[] }> = answer => {
  if (isRecord(answer) && Array.isArray(answer.items)) return { items: answer.items }
  throw new Failure('搜索历史格式无效')
}

/** A video's text, fetched by its link. */
export type Extraction = {
  id: string
  kind: string
  status: string
  snapshot?: PlainRecord
  expires_at?: number
  result?: PlainRecord
  error?: { code?: string; message?: string }
}
