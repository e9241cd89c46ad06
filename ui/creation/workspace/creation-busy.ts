import { useCreationWorkspace } from './creation-workspace.tsx'

/** Whether something is being generated that leaving the screen would disturb. */
export const useCreationBusy = (): boolean => useCreationWorkspace().busy
