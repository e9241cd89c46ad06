import type { LibraryIndustry, LibraryItem } from '#common/cloud/answers/discovery.ts'
import type { CopyGeneration, CopyStructure } from '#common/cloud/answers/texts.ts'
import type { WorkflowOperations } from '#ui/creation/workspace/workflow/workflow-store.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createStore } from '#ui/kit/store.ts'
import type { LibraryQuery, LibrarySearch, ReferenceTopic } from '../../library/topics.ts'
import { KEPT_IN_HISTORY, type TextGeneration } from '../../requests/index.ts'
import type { HistoryStorage } from '../search/history.ts'
import type { TopicPage, TopicSearch } from '../search/topic-search.ts'
import type { TranscriptReceipt } from '../search/transcriptions.ts'

/** The cards of one keyword, and how to load more: from the library's next page, or by continuing a search. */
export type Results = TopicPage & {
  keyword: string
  libraryPage: { query: LibraryQuery; offset: number; total: number } | null
}

/** The source of a new copy; without a kind it is a copy of the library. */
export type ReferenceSource = Pick<LibraryItem, 'id' | 'title' | 'version' | 'can_reference'> & {
  source_kind?: 'library' | 'extraction'
}

export type ReferenceNeeds = {
  userId: string | null
  /** The page runs in an ordinary browser, where no cloud is reached. */
  isPreview: boolean
  workflow: Pick<WorkflowOperations, 'read' | 'update' | 'requestCopyReplacement' | 'isTextTaskBusy'>
  texts(): Pick<TextGeneration, 'run' | 'fromSource'>
  /** Puts a paid text into the project's history. */
  keep(written: Pick<CopyGeneration, 'id' | 'text'>): Promise<void>
  /** Moves that history to the cloud, where all projects show it. */
  moveHistory(): Promise<unknown>
  industries(): readonly LibraryIndustry[]
  library: LibrarySearch
  topics: TopicSearch
  extractWithReceipt(link: string): Promise<TranscriptReceipt>
  libraryDetail(id: string): Promise<LibraryItem>
  copyStructures(): Promise<{ items: readonly CopyStructure[] }>
  storage: HistoryStorage
  openCopy(): Promise<void>
}

export type ReferenceState = {
  typed: string
  /** Shown below the search field until the next action. */
  error: string
  /** The keyword or link of an unfinished request, which the user can resume. */
  pending: string

  history: readonly string[]
  historyOpen: boolean
  historyStatus: 'ready' | 'loading' | 'failed'
  /** -1 for none. */
  highlight: number

  results: Results
  appending: boolean
  /** The ids of cards. */
  expanded: string | null
  fetching: string | null
  cardErrors: Readonly<Record<string, string>>

  transcribing: boolean
  /** The video of a pasted link; `id` and `text` come with its transcription. */
  single: { url: string; id?: string; text: string } | null
  /** The transcript as the user has edited it. */
  transcript: string

  libraryOpen: boolean
  libraryIndustryId: string
  preferenceOpen: boolean
  replicating: LibraryItem | null

  /** The source for which the user is choosing a structure. */
  structureSource: ReferenceSource | null
  structures: readonly CopyStructure[]
  structuresLoading: boolean
  structureKey: string | null
  /** A paid text is being written, and only this screen can take it in. */
  generating: boolean
  rewriteWait: 'expanded' | 'collapsed' | null
  result: { kind: 'source' | 'benchmark'; generation: CopyGeneration } | null
  handingOver: boolean
}

const initial: ReferenceState = {
  typed: '',
  error: '',
  pending: '',
  history: [],
  historyOpen: false,
  historyStatus: 'ready',
  highlight: -1,
  results: { keyword: '', items: [], receiptId: null, hasMore: false, libraryPage: null },
  appending: false,
  expanded: null,
  fetching: null,
  cardErrors: {},
  transcribing: false,
  single: null,
  transcript: '',
  libraryOpen: false,
  libraryIndustryId: '',
  preferenceOpen: false,
  replicating: null,
  structureSource: null,
  structures: [],
  structuresLoading: false,
  structureKey: null,
  generating: false,
  rewriteWait: null,
  result: null,
  handingOver: false,
}

/** What all operations of the screen share. */
export function createScreen(needs: ReferenceNeeds) {
  const { workflow } = needs
  const store = createStore(initial)
  const { read, set } = store
  const cache = new Map<string, Results>()
  let operation = 0
  let handle: AbortController | undefined

  const isSearching = () => workflow.read().industryStatus === 'loading'

  /** Returns a function that tells whether the user has moved on since. */
  function watch(): () => boolean {
    const own = operation
    return () => own === operation
  }

  function showResults(results: Results) {
    cache.set(results.keyword, results)
    set({ results })
  }

  return {
    ...needs,
    store,
    read,
    set,
    isSearching,
    watch,
    showResults,
    isBusy: workflow.isTextTaskBusy,
    cached: (keyword: string) => cache.get(keyword),
    /** The ids of found videos' transcriptions, by card. */
    receipts: new Map<string, string>(),

    /** Cancels what is running, because the user moves on: late answers are dropped. */
    moveOn(statusAfterSearch: 'idle' | 'done' = 'idle'): () => boolean {
      operation++
      handle?.abort()
      const { generating, expanded, fetching } = read()
      set({
        appending: false,
        transcribing: false,
        fetching: null,
        // Starting a rewrite calls `moveOn`, too, and keeps its wait. An expanded card whose source text is still loading
        // closes, as it would say that there is none.
        ...(!generating && { rewriteWait: null, expanded: expanded === fetching ? null : expanded }),
      })
      if (isSearching()) workflow.update({ industryStatus: statusAfterSearch })
      return watch()
    },

    /** The abort controller of the one search or append that runs. */
    newHandle(): AbortController {
      handle = new AbortController()
      return handle
    },

    /** Leaves a paid text in the history, which has it already. */
    leaveInHistory() {
      toast.info(KEPT_IN_HISTORY)
      void needs.moveHistory()
    },

    /** Puts a card's text wherever the card is, since the user may have moved on to other results. */
    keepSourceCopy({ id }: ReferenceTopic, sourceCopy: string) {
      const withCopy = (results: Results): Results => ({
        ...results,
        items: results.items.map(card => (card.id === id ? { ...card, sourceCopy } : card)),
      })
      // Not one for the other: the results that are shown may lack the next page by now.
      for (const [keyword, results] of cache) cache.set(keyword, withCopy(results))
      set({ results: withCopy(read().results) })
    },
  }
}

export type Screen = ReturnType<typeof createScreen>
