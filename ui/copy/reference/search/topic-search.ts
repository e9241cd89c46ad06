/*
 * Offers the topic search in two interchangeable forms: one asks the cloud, the other answers with
 * fixed samples after a short pause. A cloud search runs through one shared client; the videos it
 * finds become cards sorted by likes, and the receipt id goes back to the caller, who passes it in
 * again to get the next page. The deadline wrapper stands apart from both and needs the
 * AbortController whose signal was given to the search.
 */
import type { FoundVideo } from '#common/cloud/answers/discovery.ts'
import { outsideHosts } from '#common/product.ts'
import { pause, within } from '#common/waiting.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { queryOf } from '#ui/creation/cloud/cloud-api.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { formatLikes, sortByLikes } from '../../library/labels.ts'
import type { ReferenceTopic } from '../../library/topics.ts'
import { createDiscoverySearchClient } from './discovery.ts'

/** `receiptId` is the id of the search, by which it can be continued. */
export type TopicPage = { items: readonly ReferenceTopic[]; receiptId: string | null; hasMore: boolean }

export type TopicSearch = {
  searchTopics(keyword: string, signal: AbortSignal, afterId?: string): Promise<TopicPage>
  searchHistory(keyword?: string): Promise<readonly unknown[]>
}

/**
 * The text joins the session's generation and the user's id, as in `3:u1`, so a change of either
 * gives a different value.
 */
export const discoverySearchClient = createDiscoverySearchClient(callCloud, 'desktop', async () => {
  const { generation, user } = await getDesktopBridge().getSession()
  return user ? `${generation}:${user.id}` : ''
})

/**
 * `likes` is text for display, while `likesCount` keeps the number. The copy starts empty, because
 * only the video's data is taken from the search.
 */
const topicOf = ({ source_id: id, title, likes, published_at }: FoundVideo): ReferenceTopic => ({
  id,
  sourceKey: `douyin:${id}`,
  title,
  likes: formatLikes(likes),
  likesCount: likes,
  publishedAt: published_at,
  sourceCopy: '',
  sourceUrl: `https://www.${outsideHosts.douyinWeb}/video/${id}`,
})

/** Searches the video platform; the results are cards. */
export const topicSearch: TopicSearch = {
  async searchTopics(keyword, signal, afterId) {
    const { id, result } = await discoverySearchClient.search(keyword, signal, undefined, { afterId })
    // A search without a result still gives a page: no items, nothing more to load, but the
    // receipt id is kept.
    return { items: sortByLikes(result?.items.map(topicOf) ?? []), receiptId: id, hasMore: result?.has_more === true }
  },
  async searchHistory(keyword) {
    const { items } = await callCloud('GET', `/v1/discovery/searches/history${queryOf({ limit: 10, keyword })}`)
    return items
  },
}

const samples = [
  [
    '结婚前，先去看看他家的厨房',
    '12.8万',
    '一个家过得怎么样，厨房不会说谎。看看谁在做饭、谁在洗碗，你就看见了往后的日子。',
  ],
  [
    '真正省心的家务，不是一个人全包',
    '8.6万',
    '家务不是谁看不下去谁来做。每样东西有自己的位置，每个人有自己的一份，家才不会累着谁。',
  ],
  ['保洁阿姨教我的三个清洁顺序', '5.2万', '先上后下，先里后外，先干后湿。顺序对了，同样的屋子能少擦一遍。'],
] as const

/** Samples for an ordinary browser, where no cloud is reached. */
export const previewTopicSearch: TopicSearch = {
  async searchTopics(_, signal) {
    // A rejected pause becomes an `AbortError`, the name that an aborted fetch also gives.
    await pause(850, signal).catch(() => Promise.reject(new DOMException('Canceled', 'AbortError')))
    const items = samples.map(([title, likes, sourceCopy], at) => ({ id: String(at + 1), title, likes, sourceCopy }))
    return { items, receiptId: null, hasMore: false }
  },
  searchHistory: async () => [],
}

/** The wait has timed out. This aborts the search, as if the user had stopped it. */
export class SearchWaitTimeout extends Error {
  constructor() {
    super('搜索等待超时，重新点击将查询原请求')
    this.name = 'SearchWaitTimeout'
  }
}

export const withSearchDeadline = <Found>(search: Promise<Found>, handle: AbortController): Promise<Found> =>
  within(210_000, search, () => new SearchWaitTimeout()).catch(error => {
    // Only the timeout aborts the search, after 210 seconds; other errors are passed on with the
    // handle untouched.
    if (error instanceof SearchWaitTimeout) handle.abort()
    throw error
  })
