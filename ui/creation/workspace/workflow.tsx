import { createContext, type ReactNode, useContext, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import type { PlainRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { getDesktopBridge, isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { registerBeforeUpdateSave } from '#ui/kit/session/before-update-saves.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { voiceApi } from '../cloud/voice-api.ts'
import { bindWorkflow } from './actions.ts'
import { CopyReplacementDialog } from './copy-replacement-dialog.tsx'
import { draftStorage } from './drafts/draft-storage.ts'
import { createWorkflowStore, type Workflow } from './workflow-store.ts'

export type { Workflow } from './workflow-store.ts'

const WorkflowContext = createContext<Workflow | null>(null)

export function useWorkflow(): Workflow {
  const workflow = useContext(WorkflowContext)
  if (!workflow) throw new Error('useWorkflow must be used within WorkflowProvider')
  return workflow
}

type WorkflowStore = Pick<ReturnType<typeof createWorkflowStore>, 'store' | 'operations'>
const WorkflowStoreContext = createContext<WorkflowStore | null>(null)

/** The store itself: a component that picks its values with `usePicked` isn't rendered at every key in the copy. */
export function useWorkflowStore(): WorkflowStore {
  const workflow = useContext(WorkflowStoreContext)
  if (!workflow) throw new Error('useWorkflowStore must be used within WorkflowProvider')
  return workflow
}

/** Only the workflow without a project shares its voice settings with the account's other devices. */
const noSync = { store: createStore({ message: '' }), read: async () => {}, keep: async () => {} }

type Props = {
  project: CreationProject | null
  onDraft(patch: PlainRecord, projectId?: string): void
  children: ReactNode
}

/** Holds the state that the steps of one project share; it is mounted anew for every project. */
export function WorkflowProvider({ project, onDraft, children }: Props) {
  const { user } = useSession()
  const [workflow] = useState(() =>
    createWorkflowStore({
      userId: user?.id,
      project,
      storage: draftStorage(),
      isDesktop: isDesktopShell(),
      saveDraft: state => onDraft({ workflow: state }, project?.id),
      bridge: getDesktopBridge,
      cloud: cloudApi,
      voice: voiceApi,
      sayFailed: (sentence, id) => void toast.error(sentence, id ? { id } : {}),
    }),
  )
  // Before the effects of the screens below, which may use it at once.
  useLayoutEffect(() => bindWorkflow(workflow.operations), [workflow])
  useEffect(() => {
    const unregister = registerBeforeUpdateSave(workflow.saveBeforeUpdate)
    workflow.open()
    return () => {
      workflow.close()
      unregister()
    }
  }, [workflow])
  useEffect(() => {
    if (project) workflow.operations.followProject(project)
  }, [workflow, project])

  const state = useStore(workflow.store)
  const { store, read, keep } = workflow.voiceSync ?? noSync
  const { message } = useStore(store)
  const value = useMemo<Workflow>(
    () => ({ ...workflow.operations, ...state, voiceSync: { message, read, keep } }),
    [workflow, state, message, read, keep],
  )
  return (
    <WorkflowContext value={value}>
      <WorkflowStoreContext value={workflow}>{children}</WorkflowStoreContext>
      <CopyReplacementDialog text={state.newCopy} onAnswer={workflow.answerCopyQuestion} />
    </WorkflowContext>
  )
}
