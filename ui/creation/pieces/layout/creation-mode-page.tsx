import { useMatch, useRouter } from '@tanstack/react-router'
import { Fragment, type ReactNode, useEffect, useRef, useState } from 'react'
import type { CreationMode } from '#common/creation/modes.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { FailedFace } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { usePicked } from '#ui/kit/store.ts'
import { useWorkspaceStore } from '../../workspace/creation-workspace.tsx'

export type ModePageProps = {
  /** The modes that the screen serves. The first is opened when a project of another mode is active. */
  modes: readonly [CreationMode, ...CreationMode[]]
  children: ReactNode
}

/** Opens a project of the screen's mode, and remounts the screen for every project. */
export function CreationModePage({ modes, children }: ModePageProps) {
  const { store, operations } = useWorkspaceStore()
  const router = useRouter()
  const ownPath = useMatch({ strict: false, select: ({ pathname }) => pathname })
  const loading = usePicked(store, state => state.loading)
  const held = usePicked(store, ({ busy, following }) => busy || following)
  const mode = usePicked(store, state => state.mode)
  const projectId = usePicked(store, ({ active }) => active?.id)
  const [first] = modes
  const { user } = useSession()
  // After a deletion there is a mode without a project.
  const fits = modes.includes(mode) && (projectId !== undefined || !user)
  const wanted = modes.includes(mode) ? mode : first
  const [failed, setFailed] = useState(false)
  const opening = useRef(false)
  useEffect(() => {
    // A failed attempt changes `loading`, too, but is retried only by the user.
    if (loading || held || fits || failed || opening.current) return
    const open = () => {
      if (router.history.location.pathname !== ownPath) return
      opening.current = true
      operations
        .selectMode(wanted)
        .catch(error => {
          toastFailure(error)
          setFailed(true)
        })
        .finally(() => {
          opening.current = false
        })
    }
    // Deferred: code that has just opened a project of another mode navigates away next, and keeps that project.
    const timer = setTimeout(open)
    return () => clearTimeout(timer)
  }, [loading, held, fits, failed, wanted, operations, router, ownPath])

  if (failed && !fits) return <FailedFace title="创作项目没有打开" onRetry={() => setFailed(false)} />
  // The frame shows that another project is being opened.
  if (loading && projectId !== undefined) return null
  if (loading || !fits) return <p className="quiet">正在读取创作项目…</p>
  return <Fragment key={projectId ?? mode}>{children}</Fragment>
}
