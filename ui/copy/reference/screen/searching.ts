/*
 * Turns the user's input into topic cards or a video transcript. `submitSearch` is the gate: it
 * turns away blank text and overlapping work, then sends text with a link to `transcribe` and
 * other text to `search`. Both take an `isCurrent` check from `moveOn` before their first request,
 * so an answer that arrives after the user has moved on changes nothing. `appendTopics` adds to
 * the shown results and only watches for such a move. The store holds the cards, the flags and the
 * resumable request, while the workflow's `industryStatus` says whether a search is loading.
 */
import { searchedText } from '#common/checks.ts'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { parseShareLink } from '#ui/creation/pieces/reference-video/share-link.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { sortByLikes } from '../../library/labels.ts'
import type { LibraryTopicPage, ReferenceTopic } from '../../library/topics.ts'
import { MAX_KEYWORD } from '../search/discovery.ts'
import { rememberSearch } from '../search/history.ts'
import { withSearchDeadline } from '../search/topic-search.ts'
import { SERVICE_BUSY } from '../search/transcriptions.ts'
import type { HandOver } from './hand-over.ts'
import type { Results, Screen } from './state.ts'

type Found = Omit<Results, 'keyword'>

/** The loading state is shown for at least this time, so that it is noticed. */
const LEAST_APPEND_MS = 400
const NOTHING_NEW = '暂无更多新文案'
const historyClosed = { historyOpen: false, highlight: -1 }
const noVideo = { single: null, transcript: '' }

const hasLink = (text: string) => /https?:\/\/\S/i.test(text)

/**
 * `nextOffset` is both the next starting point and the test for more: 20 of 45 leaves more, 45 of
 * 45 doesn't. The null `receiptId` means that there is no platform search to continue yet.
 */
const fromLibrary = ({ items, query, nextOffset, total }: LibraryTopicPage): Found => ({
  items,
  receiptId: null,
  hasMore: nextOffset < total,
  libraryPage: { query, offset: nextOffset, total },
})

/** The works in `more` that aren't shown yet. */
function newAmong(more: readonly ReferenceTopic[], shown: readonly ReferenceTopic[]) {
  const workOf = ({ sourceKey, id }: ReferenceTopic) => sourceKey ?? id
  const seen = new Set(shown.map(workOf))
  // `seen.add` returns the set, which is truthy, so it records the work while keeping it. Repeats
  // within `more` go, too: with a shown, [a, b, b] gives [b].
  return more.filter(card => !seen.has(workOf(card)) && seen.add(workOf(card)))
}

/** Simulates the search's progress, which isn't known: it slows down and never arrives. */
export const nextPercent = (percent: number) => Math.min(92, percent + (percent < 40 ? 8 : percent < 78 ? 5 : 2))

/** Searches by keyword, and transcribes the videos of pasted links. */
export function createSearching(screen: Screen, { enterCopyConfirmation }: HandOver) {
  const { read, set, workflow, library, isBusy, isSearching, isPreview, moveOn } = screen

  async function discover(keyword: string, handle: AbortController, afterId?: string): Promise<Found> {
    const page = await withSearchDeadline(screen.topics.searchTopics(keyword, handle.signal, afterId), handle)
    return { ...page, libraryPage: null }
  }

  async function transcribe(text: string) {
    if (isPreview) return set({ error: '视频链接提取仅在桌面客户端可用' })
    const url = parseShareLink(text)
    if (!url) return set({ error: '请粘贴有效的抖音或视频号作品链接' })
    // Comes after both refusals, so that bad input cancels nothing, and before `transcribing` is
    // set, since `moveOn` resets that flag.
    const isCurrent = moveOn()
    set({ single: { url, text: '' }, transcript: '', transcribing: true, pending: url })
    workflow.update({ industryStatus: 'idle' })
    try {
      const { id, transcript } = await screen.extractWithReceipt(url)
      if (!isCurrent()) return
      set({ single: { url, id, text: transcript }, transcript, pending: '', transcribing: false })
      await enterCopyConfirmation(transcript)
    } catch (thrown) {
      const error = cleanBridgeError(thrown, SERVICE_BUSY)
      // Only an extraction that is still running keeps its link as pending; `submitSearch` then
      // holds back other input until the link is resumed or cleared.
      if (isCurrent()) set({ error, transcribing: false, pending: error.includes('仍在提取') ? url : '' })
    }
  }

  async function search(keyword: string) {
    if (keyword.length > MAX_KEYWORD) return set({ error: '请输入1至100字关键词' })
    const isCurrent = moveOn()
    // Must follow `moveOn`, which aborts the handle of the previous operation; the other way
    // round, this search would abort itself.
    const handle = screen.newHandle()
    set({ ...noVideo, history: rememberSearch(screen.storage, screen.userId, keyword), pending: keyword })
    workflow.update({ industry: keyword, industryStatus: 'loading' })
    try {
      const page = isPreview ? null : await library.searchLibraryForKeyword(keyword, screen.industries())
      if (!isCurrent()) return
      // The library comes first, and the platform is searched only if it gives no page, or in the
      // preview, which skips the library.
      const found = page ? fromLibrary(page) : await discover(keyword, handle)
      if (!isCurrent()) return
      // Stops waiting for the text of a card that is still being opened: until then the new cards can't be used.
      moveOn('done')
      // The receipts belong to the previous cards. `isCurrent` is false from here on, because
      // `moveOn` has counted up, so the last check has to stand before that call.
      screen.receipts.clear()
      screen.showResults({ keyword, ...found })
      set({ expanded: null, cardErrors: {}, pending: '' })
      if (isPreview) toast.info('已载入演示选题')
    } catch (error) {
      if (!isCurrent()) return
      // A search that can't be paid for was never begun: there is no earlier result to look up.
      const pending = statusOf(error) === 402 ? '' : keyword
      set({ error: cleanBridgeError(error, '搜索失败，请重试'), pending })
      workflow.update({ industryStatus: 'error' })
    }
  }

  async function submitSearch(input = read().typed): Promise<void> {
    const text = searchedText(input)
    const { pending, transcribing, handingOver, appending } = read()
    if (!text) {
      set({ error: '' })
      return void toast.info('请输入关键词')
    }
    if (isBusy() || isSearching() || transcribing || handingOver || appending) return
    // A pending link lets through only text that contains it, such as the same link with a title
    // around it. A pending keyword blocks nothing.
    if (hasLink(pending) && !text.includes(pending))
      return void toast.info('请先点击继续查询原结果，确认上一条链接的提取状态')
    set({ error: '', ...historyClosed })
    await (hasLink(text) ? transcribe(text) : search(text))
  }

  /** Searches as if the user had typed the text. */
  function searchFor(text: string) {
    set({ typed: text, libraryOpen: false })
    return submitSearch(text)
  }

  return {
    submitSearch,
    searchFor,

    async chooseHistoryEntry(keyword: string) {
      set({ typed: keyword, error: '', ...noVideo, ...historyClosed })
      const results = screen.cached(keyword)
      if (!results) return submitSearch(keyword)
      moveOn()
      set({ results, expanded: null })
      // Set explicitly, because `moveOn` turns a loading status into 'idle', and cached cards need
      // 'done'.
      workflow.update({ industry: keyword, industryStatus: 'done' })
    },

    /** Loads the library's next page; after the last one, further results of the video platform. */
    async appendTopics() {
      const { keyword, receiptId, hasMore, libraryPage } = read().results
      if (read().appending || !(receiptId || libraryPage) || isSearching() || isBusy()) return
      // At offset 40 of 45 the library is asked again. At 45 of 45 `next` is null, and without a
      // receipt a new platform search starts; with one, that search is continued.
      const next = libraryPage && libraryPage.offset < libraryPage.total ? libraryPage : null
      if (!next && receiptId && !hasMore) return void toast.info(NOTHING_NEW)
      const isCurrent = screen.watch()
      const handle = screen.newHandle()
      set({ appending: true })
      try {
        // For a platform search the second entry is null, which `Promise.all` takes as settled, so
        // only library pages get the minimum time.
        const [found] = await Promise.all([
          next
            ? library.searchLibraryTopics(next.query, next.offset).then(fromLibrary)
            : discover(keyword, handle, receiptId ?? undefined),
          next && pause(LEAST_APPEND_MS),
        ])
        if (!isCurrent()) return
        // Read again after the wait, since `keepSourceCopy` may have put a text into these cards
        // meanwhile.
        const shown = read().results.items
        const added = newAmong(found.items, shown)
        screen.showResults({ keyword, ...found, items: sortByLikes([...shown, ...added]) })
        if (added.length > 0) toast.success(`已追加 ${added.length} 条新文案`)
        else toast.info(NOTHING_NEW)
      } catch (error) {
        if (isCurrent()) toast.error(cleanBridgeError(error, '追加文案失败'))
      } finally {
        // After a move the flag is already reset and may belong to a newer append, so it is left
        // alone.
        if (isCurrent()) set({ appending: false })
      }
    },

    /** Back from the cards to the start. */
    changeIndustry() {
      moveOn()
      // The cards stay, but without a receipt or library page `appendTopics` returns at once. The
      // cached results keep theirs.
      set({ results: { ...read().results, receiptId: null, hasMore: false, libraryPage: null } })
      workflow.update({ industryStatus: 'idle' })
    },

    /** Stops waiting for a search, an append or a transcription. The cloud goes on, and the request stays pending. */
    stopWaiting() {
      // Has to be read before `moveOn`, which clears `transcribing`.
      if (read().transcribing) set(noVideo)
      moveOn()
    },

    enterAnotherLink: () => set({ ...noVideo, ...historyClosed, typed: '', error: '', pending: '' }),

    openLibrary(industryId: string) {
      if (isBusy()) return
      moveOn()
      set({ libraryOpen: true, libraryIndustryId: industryId, error: '' })
    },

    closeLibrary() {
      moveOn()
      set({ libraryOpen: false })
    },
  }
}
