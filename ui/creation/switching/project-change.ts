import { useSession } from '#ui/kit/session/session-context.ts'
import { usePicked } from '#ui/kit/store.ts'
import { copyAndVoiceRoutes, digitalStepRoutes } from '../model/projects/routes.ts'
import { useWorkspaceStore } from '../workspace/creation-workspace.tsx'

type ProjectChange = 'awaited' | 'unread' | 'leaving' | null

/**
 * Why a step can't be used yet; null: it can. Opening another project remounts the step, and any text typed before
 * that would be lost. `awaited`: the step has no project yet. `unread`: reading it has failed. `leaving`: the step still
 * shows the previous one.
 */
export function useProjectChange(path: string): ProjectChange {
  const { user } = useSession()
  return usePicked(useWorkspaceStore().store, ({ loading, active, error }) => {
    if (!user || !digitalStepRoutes.some(route => route === path)) return null
    const fits = active && (active.mode === 'digital' || !copyAndVoiceRoutes.includes(path))
    if (loading) return fits ? 'leaving' : 'awaited'
    if (fits) return null
    if (error) return 'unread'
    return active ? null : 'awaited'
  })
}
