import { createGenerating } from './generating.ts'
import { createHandOver } from './hand-over.ts'
import { createHistoryList } from './history-list.ts'
import { createSearching } from './searching.ts'
import { createScreen, type ReferenceNeeds } from './state.ts'

/** The state of the reference screen with all that can be done on it. It belongs to one user, while it is shown. */
export function createReferenceScreen(needs: ReferenceNeeds) {
  const screen = createScreen(needs)
  const { store, set, read } = screen
  const handOver = createHandOver(screen)
  return {
    ...{ store, set, ...handOver, ...createHistoryList(screen) },
    ...{ ...createSearching(screen, handOver), ...createGenerating(screen, handOver) },

    /** A stored workflow may tell of a search that an earlier screen was waiting for. */
    endForeignSearch() {
      if (screen.isSearching() && !read().pending) needs.workflow.update({ industryStatus: 'idle' })
    },

    leave() {
      screen.moveOn()
      set({ historyOpen: false })
    },
  }
}

export type ReferenceScreen = ReturnType<typeof createReferenceScreen>
