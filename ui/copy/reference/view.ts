import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import type { ReferenceScreen } from './screen/index.ts'
import type { ReferenceState } from './screen/state.ts'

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
