import { flag, listOf, number, optional, recordOf, shaped, text } from './shapes.ts'

export type LibraryIndustry = { id: string; name: string; count: number }

/** Null where it wasn't collected. */
type Collected = number | null

/** A copy of the industry library. Lists leave its three texts out. Times are Unix seconds. */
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
  /** New copies may be made from it. */
  can_reference: boolean
  favorite: boolean
  transcript?: string
  clean_script?: string
  ocr?: string
}

export type LibraryPage = { items: readonly LibraryItem[]; total: number; limit: number; offset: number }

export type LibraryFavorite = { item_id: string; favorite: boolean }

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
/** Whole or not at all: the next page begins where this one's rows end. */
export const readLibraryPage = shaped<LibraryPage>(recordOf({ items: listOf(item), total: number }))
export const readFavorite = shaped<LibraryFavorite>(recordOf({ item_id: text, favorite: flag }))
