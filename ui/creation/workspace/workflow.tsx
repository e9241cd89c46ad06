import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import type { PlainRecord } from '#common/checks.ts'
import { isClockWrong, onCloudTime } from '#common/cloud/time.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { getDesktopBridge, isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
  focusWhole,
} from '#ui/kit/parts/index.ts'
import { registerBeforeUpdateSave } from '#ui/kit/session/before-update-saves.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useAccountWork } from '#ui/kit/session/use-account-work.ts'
import { createStore, usePicked, useStore } from '#ui/kit/store.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { voiceApi } from '../cloud/voice-api.ts'
import { bindWorkflow, workspaceActions } from './actions.ts'
import { draftStorage } from './projects/crash-safe-storage.ts'
import { createWorkflowStore, type Workflow } from './workflow/workflow-store.ts'
import './workspace.css'

export type { Workflow } from './workflow/workflow-store.ts'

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

/** Stands in for `voiceSync` in projects: only the workflow without a project synchronises its voice settings. */
const noSync = { store: createStore({ message: '' }), read: async () => {}, keep: async () => {} }

type Props = {
  project: CreationProject | null
  onDraft(patch: PlainRecord, projectId?: string): void
  children: ReactNode
}

/** Provides the workflow of one project; remounted for every project. */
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
      refreshProject: workspaceActions.refresh,
      voice: voiceApi,
      sayFailed: (sentence, id) => void toast.error(sentence, id ? { id } : {}),
    }),
  )
  // In a layout effect, because effects of the screens below may use `currentWorkflow` at once.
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
  const clockWrong = useSyncExternalStore(onCloudTime, isClockWrong)
  // biome-ignore lint/correctness/useExhaustiveDependencies: renders the screens anew, which judge what has expired.
  const value = useMemo<Workflow>(
    () => ({ ...workflow.operations, ...state, voiceSync: { message, read, keep } }),
    [workflow, state, message, read, keep, clockWrong],
  )
  return (
    <WorkflowContext value={value}>
      <WorkflowStoreContext value={workflow}>{children}</WorkflowStoreContext>
      <CopyReplacementDialog text={state.newCopy} onAnswer={workflow.answerCopyQuestion} />
    </WorkflowContext>
  )
}

/** Asks before a new copy replaces the one that voice and videos were made from. */
function CopyReplacementDialog({ text, onAnswer }: { text: string | null; onAnswer(accepted: boolean): void }) {
  return (
    <AlertDialog open={text !== null} onOpenChange={open => !open && onAnswer(false)}>
      <AlertDialogContent onOpenAutoFocus={focusWhole}>
        <AlertDialogHeader>
          <AlertDialogTitle>使用这篇文案？</AlertDialogTitle>
          <AlertDialogDescription>
            将替换当前文案，并移除当前草稿中关联的配音、数字人视频、包装视频、标题和封面。已完成作品和原素材保留。
          </AlertDialogDescription>
        </AlertDialogHeader>
        <div className="new-copy">
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long copy scrolls by the keyboard, too. */}
          <section className="scrolls" aria-label="新文案" tabIndex={0}>
            {text}
          </section>
        </div>
        <AlertDialogFooter>
          <AlertDialogCancel>保留当前文案</AlertDialogCancel>
          <Button onClick={() => onAnswer(true)}>确认使用</Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}

/** `useAccountWork` that also ends when another project is opened. */
export const useWork = () => useAccountWork(usePicked(useWorkflowStore().store, ({ state }) => state.projectId ?? ''))
