import { useAccountScope } from '#ui/kit/session/use-account-scope.ts'
import { usePicked } from '#ui/kit/store.ts'
import { useHeldWorkflow } from './workflow.tsx'

/** Account, session and project that work on this screen belongs to; `isStill` tells whether they are the same now. */
export const useWorkScope = () =>
  useAccountScope(usePicked(useHeldWorkflow().store, ({ state }) => state.projectId ?? ''))
