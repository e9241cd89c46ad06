import type { requestWechatGrowth } from '#ui/articles/request.ts'
import type { ReadSession } from '#ui/creation/cloud/account.ts'
import type { creationApi } from '#ui/creation/cloud/creation-api.ts'
import type { CrashSafeStorage } from '#ui/creation/workspace/drafts/crash-safe-storage.ts'
import type { WorkspaceOperations } from '#ui/creation/workspace/projects.ts'
import type { navigate } from '#ui/kit/navigation.ts'
import type { CompanionOperation } from '../calendar-request.ts'

/** Whatever opens another project mounts the page anew, so none of this may belong to a component. */
export type HandOffNeeds = {
  session: ReadSession
  operation: CompanionOperation
  articles: typeof requestWechatGrowth
  projects: Pick<typeof creationApi, 'create' | 'project'>
  workspace: Pick<WorkspaceOperations, 'flush' | 'selectProject'>
  storage: CrashSafeStorage
  navigate: typeof navigate
  /** A random UUID. */
  newId(): string
}
