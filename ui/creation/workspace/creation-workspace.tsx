import { useLocation, useRouter } from '@tanstack/react-router'
import { createContext, type ReactNode, useContext, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { newHexId } from '#ui/kit/cloud/hex.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import { PROJECTS, registerBeforeUpdateSave } from '#ui/kit/session/before-update-saves.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { usePicked, useStore } from '#ui/kit/store.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { creationApi } from '../cloud/creation-api.ts'
import { PROJECT_DELETED } from '../cloud/deleted-project.ts'
import { bindWorkspace, currentWorkflow } from './actions.ts'
import { recoverHeartfeltIntent } from './heartfelt.ts'
import { draftStorage } from './projects/crash-safe-storage.ts'
import type { WorkspaceState } from './projects/project-store.ts'
import { createWorkspace, type WorkspaceOperations } from './projects/projects.ts'
import { WorkflowProvider } from './workflow.tsx'

export type CreationWorkspace = WorkspaceState & WorkspaceOperations

const WorkspaceContext = createContext<CreationWorkspace | null>(null)

export function useCreationWorkspace(): CreationWorkspace {
  const workspace = useContext(WorkspaceContext)
  if (!workspace) throw new Error('CreationWorkspaceProvider missing')
  return workspace
}

type WorkspaceStore = Pick<ReturnType<typeof createWorkspace>, 'store' | 'operations'>
const WorkspaceStoreContext = createContext<WorkspaceStore | null>(null)

/** The store itself: a component that picks its values with `usePicked` isn't rendered at every change of a draft. */
export function useWorkspaceStore(): WorkspaceStore {
  const workspace = useContext(WorkspaceStoreContext)
  if (!workspace) throw new Error('CreationWorkspaceProvider missing')
  return workspace
}

/** One value of the workspace's state: the component is rendered only when it changes. */
export const useWorkspaceValue = <Name extends keyof WorkspaceState>(name: Name): WorkspaceState[Name] =>
  usePicked(useWorkspaceStore().store, state => state[name])

const unsavedNotice = 'project-draft-unsaved'

function sayUnsaved(sentence: string | null) {
  if (sentence === null) dismissToast(unsavedNotice)
  else toast.error(sentence, { id: unsavedNotice, duration: Number.POSITIVE_INFINITY })
}

/** The screens that show the project's films and covers. */
const routesOfResults = ['/creation-result', '/effects', '/cover', '/publish']

/** Provides the signed-in user's projects. Another active project remounts everything below. */
export function CreationWorkspaceProvider({ children }: { children: ReactNode }) {
  const { user } = useSession()
  const router = useRouter()
  const [workspace] = useState(() =>
    createWorkspace({
      userId: user?.id,
      storage: draftStorage(),
      api: { ...creationApi, job: cloudApi.job, media: cloudApi.media, localizeMedia: cloudApi.localizeMedia },
      workflow: currentWorkflow,
      bridge: getDesktopBridge,
      route: () => router.state.location.pathname,
      now: () => new Date(),
      newId: newHexId,
      recoverHeartfeltIntent,
      sayUnsaved,
      sayMoved: () =>
        void toast.info('原项目已在其他设备上删除，你写的内容已放进新项目，可以继续制作', { duration: 10_000 }),
      onCoverChange: () => window.dispatchEvent(new Event('morvia-project-cover-changed')),
    }),
  )
  // In a layout effect, because effects of the screens below may use `workspaceActions` at once.
  useLayoutEffect(() => bindWorkspace(workspace.operations), [workspace])
  useEffect(() => {
    const unregister = registerBeforeUpdateSave(workspace.saveBeforeUpdate, PROJECTS)
    const replaceDeleted = (event: Event) => {
      // The refusal is shown in any case, and the next one tries again.
      workspace.replaceDeleted((event as CustomEvent<string>).detail).catch(() => {})
    }
    window.addEventListener(PROJECT_DELETED, replaceDeleted)
    void workspace.open()
    return () => {
      window.removeEventListener(PROJECT_DELETED, replaceDeleted)
      workspace.close()
      unregister()
    }
  }, [workspace])

  const state = useStore(workspace.store)
  const { active, loading, busy, following, reloads } = state
  const path = useLocation({ select: ({ pathname }) => pathname })
  useLayoutEffect(() => workspace.openWaiting(path), [workspace, path])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of project that was blocked is tried again when one of these changes.
  useEffect(() => void workspace.followRoute(path), [workspace, path, loading, busy, following, reloads])
  // Films and covers may have been made by the business helper or on another device since the project was read.
  useEffect(() => {
    if (routesOfResults.includes(path)) workspace.operations.refresh().catch(() => {})
  }, [workspace, path])

  const value = useMemo(() => ({ ...state, ...workspace.operations }), [state, workspace])
  return (
    <WorkspaceContext value={value}>
      <WorkflowProvider
        key={`${active?.id ?? 'legacy'}:${reloads}`}
        project={active}
        onDraft={workspace.operations.patchDraft}
      >
        <WorkspaceStoreContext value={workspace}>{children}</WorkspaceStoreContext>
      </WorkflowProvider>
    </WorkspaceContext>
  )
}
