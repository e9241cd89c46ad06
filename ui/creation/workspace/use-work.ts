import { useAccountWork } from '#ui/kit/session/use-account-work.ts'
import { usePicked } from '#ui/kit/store.ts'
import { useWorkflowStore } from './workflow.tsx'

/** What this screen waits for belongs to the account, the session and the open project. */
export const useWork = () => useAccountWork(usePicked(useWorkflowStore().store, ({ state }) => state.projectId ?? ''))
