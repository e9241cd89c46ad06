import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createGenerating } from './generating.ts'
import { createHandOver } from './hand-over.ts'
import { createHistoryList } from './history-list.ts'
import { createSearching } from './searching.ts'
import { createScreen, type ReferenceNeeds, type ReferenceState } from './state.ts'

/** The state and all operations of the reference screen, for one user and one visit. */
export function createReferenceScreen(needs: ReferenceNeeds) {
  const screen = createScreen(needs)
  const { store, set, read } = screen
  const handOver = createHandOver(screen)
  return {
    store,
    set,
    ...handOver,
    ...createHistoryList(screen),
    ...createSearching(screen, handOver),
    ...createGenerating(screen, handOver),

    /** A stored workflow may still be "loading" the search of an earlier visit. */
    endForeignSearch() {
      if (screen.isSearching() && !read().pending) needs.workflow.update({ industryStatus: 'idle' })
    },

    /** Blocks leaving while a text is being written, because it couldn't be fetched again. */
    holdsBack(): boolean {
      const { generating, result, handingOver } = read()
      if (generating) toast.info('请等待当前文案生成完成', { id: 'reference-generating' })
      // The result's dialog covers every way out but the back buttons of mouse and keyboard.
      return generating || (result !== null && !handingOver)
    },

    leave() {
      screen.moveOn()
      set({ historyOpen: false })
    },
  }
}

type ReferenceScreen = ReturnType<typeof createReferenceScreen>

/** What all parts of the reference screen get. */
export type View = {
  screen: ReferenceScreen
  state: ReferenceState
  /** The last keyword, and the state of its search. */
  industry: string
  status: WorkflowState['industryStatus']
  /** A text is being written. */
  busy: boolean
}
