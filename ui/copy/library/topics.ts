import type { LibraryIndustry, LibraryItem, LibraryPage } from '#common/cloud/answers/discovery.ts'
import { messageOf } from '#common/failure.ts'
import { type Liked, likesLabel, sortByLikes } from './labels.ts'

/** One card of the search: a copy of the library, or a video that was found. */
export type ReferenceTopic = Liked & {
  id: string
  /** Identifies a work wherever it was found, to leave out duplicates. */
  sourceKey?: string
  title: string
  /** Empty until it has been fetched. */
  sourceCopy: string
  sourceUrl?: string
  libraryId?: string
  libraryVersion?: number
  libraryCanReference?: boolean
}

export type LibraryQuery = {
  industry_id?: string
  keyword?: string
  keyword_scope?: 'all' | 'title'
  opc?: true
  sort?: 'likes'
  limit?: number
  offset?: number
}

export type LibraryTopicPage = { items: ReferenceTopic[]; query: LibraryQuery; nextOffset: number; total: number }

const LIBRARY_TOPIC_PAGE = 24
const GATHERED_AT_ONCE = 100
const MOST_GATHERED = 10_000
const KEPT_MS = 60_000

const topicOf = (item: LibraryItem): ReferenceTopic => ({
  id: `library:${item.id}`,
  ...(item.source_id && { sourceKey: `${item.platform}:${item.source_id}` }),
  title: item.title,
  sourceCopy: '',
  sourceUrl: item.source_url,
  ...likesOf(item),
  libraryId: item.id,
  libraryVersion: item.version,
  libraryCanReference: item.can_reference,
})

const likesOf = (item: LibraryItem): Liked => ({
  likes: likesLabel(item),
  likesCount: item.metrics?.likes,
  publishedAt: item.published_at,
})

type LibrarySearchNeeds = {
  libraryItems(query: LibraryQuery): Promise<LibraryPage>
  libraryIndustries(): Promise<readonly LibraryIndustry[]>
}

/** Searches the library; the results are cards, the most liked first. */
export function createLibrarySearch(cloud: LibrarySearchNeeds, now = Date.now) {
  /** Cache: the last list that was sorted here, for the further pages of its search. */
  let kept: { query: string; until: number; items: LibraryItem[] } | undefined

  async function gather(query: LibraryQuery): Promise<LibraryItem[]> {
    const changed = () => new Error('文案库刚刚更新，请重新搜索')
    const fetchFrom = (offset: number) => cloud.libraryItems({ ...query, limit: GATHERED_AT_ONCE, offset })
    const { items: first, total } = await fetchFrom(0)
    if (total > MOST_GATHERED) throw new Error('文案库内容较多，请选择行业或缩小关键词后重试')
    const items = [...first]
    while (items.length < total) {
      const page = await fetchFrom(items.length)
      if (page.total !== total || page.items.length === 0) throw changed()
      items.push(...page.items)
    }
    if (items.length !== total || new Set(items.map(({ id }) => id)).size !== total) throw changed()
    return sortByLikes(items.map(item => ({ item, ...likesOf(item) }))).map(({ item }) => item)
  }

  /**
   * One page, sorted by likes. Where this program may not ask the cloud to sort, it fetches everything and sorts it
   * itself.
   */
  async function fetchLibraryPageByLikes(asked: LibraryQuery, offset: number, limit: number): Promise<LibraryPage> {
    const { sort: _, limit: __, offset: ___, ...query } = asked
    const pageOf = (all: LibraryItem[]) => ({
      items: all.slice(offset, offset + limit),
      total: all.length,
      limit,
      offset,
    })
    if (offset > 0 && kept?.query === JSON.stringify(query) && now() < kept.until) return pageOf(kept.items)
    try {
      return await cloud.libraryItems({ ...query, sort: 'likes', limit, offset })
    } catch (error) {
      if (!messageOf(error).includes('不允许的云端请求')) throw error
    }
    const items = await gather(query)
    kept = { query: JSON.stringify(query), until: now() + KEPT_MS, items }
    return pageOf(items)
  }

  async function searchLibraryTopics(asked: LibraryQuery, offset = 0): Promise<LibraryTopicPage> {
    const query = { ...asked, sort: 'likes' as const }
    const { items, total } = await fetchLibraryPageByLikes(query, offset, LIBRARY_TOPIC_PAGE)
    return { items: sortByLikes(items.map(topicOf)), query, nextOffset: offset + items.length, total }
  }

  return {
    searchLibraryTopics,

    /**
     * The name of an industry finds all its copies, any other keyword those with it in their title. Null when there are
     * none.
     */
    async searchLibraryForKeyword(keyword: string, known: readonly LibraryIndustry[]) {
      const industries = known.length > 0 ? known : await cloud.libraryIndustries()
      const industry = industries.find(({ name }) => name.trim().toLowerCase() === keyword.toLowerCase())
      const page = await searchLibraryTopics(
        industry ? { industry_id: industry.id } : { keyword, keyword_scope: 'title' },
      )
      return page.items.length > 0 ? page : null
    },
  }
}

export type LibrarySearch = ReturnType<typeof createLibrarySearch>
