import type { WorkspaceOperations } from './projects/projects.ts'
import type { WorkflowOperations } from './workflow/workflow-store.ts'

/** A module-level slot for the operations of the mounted provider; `bind` returns a function that unbinds them. */
function place<Operations>(missing: string) {
  let current: Operations | undefined
  return {
    bind(operations: Operations): () => void {
      current = operations
      return () => {
        if (current === operations) current = undefined
      }
    },
    bound(): Operations {
      if (!current) throw new Error(missing)
      return current
    },
  }
}

const workspace = place<WorkspaceOperations>('请先登录')
const workflow = place<WorkflowOperations>('请登录并选择创作项目')

export const bindWorkspace = workspace.bind
export const bindWorkflow = workflow.bind

/** The open project's workflow, for asynchronous code that may outlive its component. */
export const currentWorkflow = workflow.bound

const { bound } = workspace

/** The signed-in user's workspace, for asynchronous code that may outlive its component. */
export const workspaceActions: WorkspaceOperations = {
  openProject: () => bound().openProject(),
  selectMode: async (...input) => bound().selectMode(...input),
  selectProject: async (...input) => bound().selectProject(...input),
  whileOpening: async (...input) => bound().whileOpening(...input),
  giveUpOpening: () => bound().giveUpOpening(),
  selectDigitalType: async (...input) => bound().selectDigitalType(...input),
  newDigitalProject: async (...input) => bound().newDigitalProject(...input),
  saveDigitalProject: async () => bound().saveDigitalProject(),
  patchDraft: (...input) => bound().patchDraft(...input),
  flush: async () => bound().flush(),
  refresh: async () => bound().refresh(),
  reload: async () => bound().reload(),
  rename: async (...input) => bound().rename(...input),
  confirm: async (...input) => bound().confirm(...input),
  complete: async () => bound().complete(),
  forgetProject: async (...input) => bound().forgetProject(...input),
  trackRetriedJob: async (...input) => bound().trackRetriedJob(...input),
  setBusy: (...input) => bound().setBusy(...input),
  setFollowing: (...input) => bound().setFollowing(...input),
}
