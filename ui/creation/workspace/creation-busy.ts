import { useSyncExternalStore } from 'react'
import { useGeneration } from '../orders/generation-context.ts'
import { activeKind } from '../orders/shown-progress.ts'
import { useCreationWorkspace } from './creation-workspace.tsx'
import { useWorkflow } from './workflow.tsx'

const neverChanges = () => () => {}

/** Whether something is being generated that leaving the screen would disturb. */
export function useCreationBusy(): boolean {
  const store = useGeneration()?.store
  const { busy } = useCreationWorkspace()
  const { state } = useWorkflow()
  const isGenerating = () => {
    const view = store?.read()
    return view !== undefined && (view.quick.busy || activeKind(view, state) !== undefined)
  }
  return useSyncExternalStore(store?.subscribe ?? neverChanges, isGenerating) || busy
}

/** Whether something runs that leaving the screen or the project would disturb. */
export function useShellBusy(): boolean {
  const { textBusy } = useWorkflow()
  const creationBusy = useCreationBusy()
  const { busy } = useCreationWorkspace()
  return textBusy || creationBusy || busy
}
