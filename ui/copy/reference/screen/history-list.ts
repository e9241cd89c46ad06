import { searchedText } from '#common/checks.ts'
import { lacksService } from '#common/cloud/exchange.ts'
import { MAX_KEYWORD } from '../search/discovery.ts'
import { historyFor, readSearchHistory } from '../search/history.ts'
import type { ReferenceState, Screen } from './state.ts'

const TYPING_MS = 260

export const isHistoryShown = ({ historyOpen, single, history, historyStatus }: ReferenceState, busy: boolean) =>
  historyOpen && !single && !busy && (history.length > 0 || historyStatus !== 'ready')

/** The search history below the search field. */
export function createHistoryList({ store, read, set, userId, isPreview, isBusy, storage, topics, workflow }: Screen) {
  const stored = () => readSearchHistory(storage, userId, workflow.read().industry)
  /** The text for which the cloud's history is being read, or will be after the debounce. */
  let asking: { typed: string; timer: ReturnType<typeof setTimeout> } | undefined

  async function ask(typed: string) {
    const own = asking
    try {
      const found = await topics.searchHistory(typed)
      if (asking !== own) return
      const history = historyFor(typed, found, stored())
      // The highlighted keyword stays highlighted, wherever it stands in the new list.
      set({ history, historyStatus: 'ready', highlight: history.indexOf(read().history[read().highlight] ?? '') })
    } catch (error) {
      if (asking === own) set({ historyStatus: lacksService(error) ? 'ready' : 'failed' })
    }
  }

  store.subscribe(() => {
    const { historyOpen, single, typed } = read()
    const isWanted = historyOpen && !isPreview && userId !== null && !single && typed.length <= MAX_KEYWORD
    if (asking?.typed === (isWanted ? typed : undefined)) return
    clearTimeout(asking?.timer)
    asking = isWanted ? { typed, timer: setTimeout(() => ask(searchedText(typed)), TYPING_MS) } : undefined
    set({ historyStatus: isWanted ? 'loading' : 'ready' })
  })

  return {
    readHistory: () => set({ history: stored() }),

    /** Moves the highlight by one entry, and around at the ends. */
    moveHighlight(step: 1 | -1) {
      const { history, highlight } = read()
      if (history.length === 0) return
      const isFirstMove = highlight < 0 || !isHistoryShown(read(), isBusy())
      const next = isFirstMove ? Math.min(step, 0) : highlight + step
      set({ historyOpen: true, highlight: (next + history.length) % history.length })
    },
  }
}
