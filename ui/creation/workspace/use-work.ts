import { useAccountWork } from '#ui/kit/session/use-account-work.ts'
import { usePicked } from '#ui/kit/store.ts'
import { useHeldWorkflow } from './workflow.tsx'

/** What this screen waits for belongs to the account, the session and the open project. */
export const useWork = () => useAccountWork(usePicked(useHeldWorkflow().store, ({ state }) => state.projectId ?? ''))
