import { useRouter } from '@tanstack/react-router'
import { useState } from 'react'
import type { SessionScope } from '#common/account.ts'
import type { WorksItem } from '#common/creation/works.ts'
import { pause } from '#common/waiting.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { callCloud } from '../../cloud/call-cloud.ts'
import { createUploadKeys } from '../../cloud/upload-keys.ts'
import { useShellBusy } from '../../orders/creation-busy.ts'
import { leavingProject } from '../../switching/way-back.ts'
import { workspaceActions } from '../../workspace/actions.ts'
import { useCreationWorkspace } from '../../workspace/creation-workspace.tsx'
import { isSignedIn } from '../downloads/downloads.ts'
import type { WorksList } from '../works-list.ts'
import { authoriseWork, openWork, RETRY_KEYS, retryWork } from './work-actions.ts'

/** How long a list that has moved is looked at before a press means what now lies below the pointer. */
const SEEN_MS = 500

const retryKeys = createUploadKeys(RETRY_KEYS)

/** The actions on a single work. They may outlive the page, since opening a project remounts it. */
export function useWorkActions(account: SessionScope, list: WorksList) {
  const router = useRouter()
  const { loading } = useCreationWorkspace()
  const shellBusy = useShellBusy()
  const [opening, setOpening] = useState(false)
  /** The id of the job that is being retried. */
  const [retrying, setRetrying] = useState<string | null>(null)
  const locked = shellBusy || loading || opening

  const tell = (error: unknown, otherwise: string) => {
    if (isSignedIn(account)) toastFailure(error, otherwise)
  }

  return {
    /** No project can be opened at the moment. */
    locked,
    retrying,

    async edit(work: WorksItem, needsAuthorisation: boolean) {
      if (locked) return
      const selectProject: typeof workspaceActions.selectProject = (...input) =>
        leavingProject(() => workspaceActions.selectProject(...input))
      setOpening(true)
      try {
        if (needsAuthorisation) await authoriseWork(work, { selectProject, account })
        else await openWork(work, { selectProject, go: route => router.history.push(route) })
      } catch (error) {
        tell(error, needsAuthorisation ? '形象授权入口暂无法打开' : '项目打开失败，请重试')
      }
      setOpening(false)
    },

    async retry(work: WorksItem) {
      if (retrying !== null || !work.job_id) return
      setRetrying(work.job_id)
      try {
        await retryWork(work, {
          userId: account.ownerId,
          keys: retryKeys,
          ask: callCloud,
          trackRetriedJob: workspaceActions.trackRetriedJob,
        })
        if (isSignedIn(account)) toast.success(work.job_kind === 'poster' ? '正在取回图片' : '已重新加入生成队列')
        // The next work can be retried once the user sees it in its new place: the reloaded list may have moved up, and
        // another work lie below the pointer.
        await list.retried(work.id)
        await pause(SEEN_MS)
      } catch (error) {
        tell(error, '重试失败，请稍后再试')
      }
      setRetrying(null)
    },
  }
}
