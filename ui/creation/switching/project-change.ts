import { useSession } from '#ui/kit/session/session-context.ts'
import { usePicked } from '#ui/kit/store.ts'
import { copyAndVoiceRoutes, digitalStepRoutes } from '../model/projects/routes.ts'
import { useWorkspaceStore } from '../workspace/creation-workspace.tsx'

type ProjectChange = 'awaited' | 'unread' | 'leaving' | null

/**
 * Why a screen can't be used yet; null: it can. Opening another project remounts every screen, and any text typed before
 * that would be lost. `leaving`: another project is being opened. The steps of a digital-human video need a project:
 * `awaited` while they have none, `unread` when reading it has failed.
 */
export function useProjectChange(path: string): ProjectChange {
  const { user } = useSession()
  return usePicked(useWorkspaceStore().store, ({ loading, opening, active, error }) => {
    if (!user) return null
    const isLeaving = (loading && active !== null) || opening?.route === path
    if (!digitalStepRoutes.some(route => route === path)) return isLeaving ? 'leaving' : null
    const fits = active && (active.mode === 'digital' || !copyAndVoiceRoutes.includes(path))
    if (fits && isLeaving) return 'leaving'
    if (loading) return 'awaited'
    if (fits) return null
    if (error) return 'unread'
    return active ? null : 'awaited'
  })
}
