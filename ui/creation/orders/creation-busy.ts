import { useCallback, useLayoutEffect, useSyncExternalStore } from 'react'
import { usePicked } from '#ui/kit/store.ts'
import { useWorkspaceValue } from '../workspace/creation-workspace.tsx'
import { useWorkflowStore } from '../workspace/workflow.tsx'
import { activeKind } from './state.ts'
import { useGeneration } from './use-generation.ts'

/** Whether a generation runs that blocks the whole screen. */
export function useCreationBusy(): boolean {
  const orders = useGeneration()?.store
  const workflow = useWorkflowStore().store
  const busy = useWorkspaceValue('busy')
  const subscribe = useCallback(
    (listener: () => void) => {
      const stops = [orders?.subscribe(listener), workflow.subscribe(listener)]
      return () => {
        for (const stop of stops) stop?.()
      }
    },
    [orders, workflow],
  )
  const isGenerating = () => {
    const view = orders?.read()
    return view !== undefined && (view.quick.busy || activeKind(view, workflow.read().state) !== undefined)
  }
  return useSyncExternalStore(subscribe, isGenerating) || busy
}

/** Whether something runs that would be disturbed by leaving the screen or the project. */
export function useShellBusy(): boolean {
  const textBusy = usePicked(useWorkflowStore().store, ({ textBusy }) => textBusy)
  const following = useWorkspaceValue('following')
  const isBusy = useCreationBusy() || textBusy || following
  useLayoutEffect(() => {
    shellBusy = isBusy
  }, [isBusy])
  return isBusy
}

let shellBusy = false
/** The last value of `useShellBusy`, for code outside the components. */
export const isShellBusy = () => shellBusy
