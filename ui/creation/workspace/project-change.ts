import { usePicked } from '#ui/kit/store.ts'
import { copyAndVoiceRoutes } from '../model/projects/routes.ts'
import { useHeldWorkspace } from './creation-workspace.tsx'

/**
 * The project that is being opened mounts these steps anew: what was typed or ordered there meanwhile would be lost.
 * `awaited`: the step has no project of its kind yet. `leaving`: it still shows the one before.
 */
export const useProjectChange = (path: string): 'awaited' | 'leaving' | null =>
  usePicked(useHeldWorkspace().store, ({ loading, active }) => {
    if (!loading || !copyAndVoiceRoutes.includes(path)) return null
    return active?.mode === 'digital' ? 'leaving' : 'awaited'
  })
