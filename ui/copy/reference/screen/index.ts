import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createGenerating } from './generating.ts'
import { createHandOver } from './hand-over.ts'
import { createHistoryList } from './history-list.ts'
import { createSearching } from './searching.ts'
import { createScreen, type ReferenceNeeds, type ReferenceState } from './state.ts'

/** The state of the reference screen with all that can be done on it. It belongs to one user, while it is shown. */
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

    /** A stored workflow may tell of a search that an earlier screen was waiting for. */
    endForeignSearch() {
      if (screen.isSearching() && !read().pending) needs.workflow.update({ industryStatus: 'idle' })
    },

    /** A text that is written from here can't be fetched again: whoever wants to leave is asked to wait for it. */
    holdsBack(): boolean {
      const { generating, result, handingOver } = read()
      if (generating) toast.info('请等待当前文案生成完成', { id: 'reference-generating' })
      // Its dialog covers every way out but the way back of the mouse and the keyboard.
      return generating || (result !== null && !handingOver)
    },

    leave() {
      screen.moveOn()
      set({ historyOpen: false })
    },
  }
}

type ReferenceScreen = ReturnType<typeof createReferenceScreen>

/** What every part of the reference screen is drawn from. */
export type View = {
  screen: ReferenceScreen
  state: ReferenceState
  /** The last keyword, and how its search stands. */
  industry: string
  status: WorkflowState['industryStatus']
  /** A text is being written. */
  busy: boolean
}
