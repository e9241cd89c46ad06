import { useMemo } from 'react'
import { type HeartfeltOptions, normalizeHeartfeltOptions } from '#common/heartfelt/options.ts'
import { useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { heartfeltDraftOf } from '#ui/creation/workspace/heartfelt.ts'
import { usePicked } from '#ui/kit/store.ts'

export type HeartfeltChange = Partial<HeartfeltOptions> | ((draft: HeartfeltOptions) => HeartfeltOptions)

/** The draft of one project. `read` returns its current state, also after a wait. */
export type HeartfeltDraft = {
  projectId: string
  read(): HeartfeltOptions
  /** Does nothing once another project is open. */
  save(change: HeartfeltChange): void
}

/** For components that must not be rendered at every change of the draft. */
export function useHeldHeartfeltDraft(): HeartfeltDraft {
  const { store, operations } = useWorkspaceStore()
  const projectId = usePicked(store, ({ active }) => active?.id ?? '')
  return useMemo(() => {
    const first = store.read().active
    const read = () => {
      const { active } = store.read()
      const mine = active?.id === projectId ? active : first
      // An ordinary browser has no projects.
      return heartfeltDraftOf(mine ?? { draft: {} })
    }
    return {
      projectId,
      read,
      save(change: HeartfeltChange) {
        const next = typeof change === 'function' ? change(read()) : { ...read(), ...change }
        operations.patchDraft({ heartfelt: normalizeHeartfeltOptions(next) }, projectId)
      },
    }
  }, [store, operations, projectId])
}

/** The draft of the open heartfelt project. Its screens are only shown while there is one. */
export function useHeartfeltDraft(): HeartfeltDraft & { draft: HeartfeltOptions } {
  const project = usePicked(useWorkspaceStore().store, ({ active }) => active)
  const held = useHeldHeartfeltDraft()
  const draft = useMemo(() => (project ? heartfeltDraftOf(project) : held.read()), [project, held])
  return useMemo(() => ({ ...held, draft }), [held, draft])
}
