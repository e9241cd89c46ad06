import { Fragment, type ReactNode, useEffect } from 'react'
import type { CreationMode } from '#common/creation/modes.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { usePicked } from '#ui/kit/store.ts'
import { useHeldWorkspace } from '../../workspace/creation-workspace.tsx'

export type ModePageProps = {
  /** The modes that the screen serves. The first is opened when a project of another mode is active. */
  modes: readonly [CreationMode, ...CreationMode[]]
  children: ReactNode
}

/** Waits for a project of the screen's own mode, and draws the screen anew for every project. */
export function CreationModePage({ modes, children }: ModePageProps) {
  const { store, operations } = useHeldWorkspace()
  const loading = usePicked(store, state => state.loading)
  const mode = usePicked(store, state => state.mode)
  const projectId = usePicked(store, ({ active }) => active?.id)
  const [first] = modes
  const fits = modes.includes(mode)
  // biome-ignore lint/correctness/useExhaustiveDependencies: after a failure, another project is a reason to try again
  useEffect(() => {
    if (!loading && !fits) operations.selectMode(first).catch(toastFailure)
  }, [loading, fits, mode, first, projectId, operations])

  if (loading || !fits) return <p className="quiet">正在读取创作项目…</p>
  return <Fragment key={projectId ?? mode}>{children}</Fragment>
}
