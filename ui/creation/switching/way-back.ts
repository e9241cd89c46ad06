import { isRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { isGone } from '#common/failure.ts'
import { mayLeave, navigate } from '#ui/kit/navigation.ts'
import { dismissToast, toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { creationModeRoutes, reopenRouteFor, reopenRoutes } from '../model/projects/routes.ts'
import { isUnfinished } from '../model/projects/unfinished.ts'
import { isShellBusy } from '../orders/creation-busy.ts'
import { workspaceActions } from '../workspace/actions.ts'

const NOTICE = 'way-back'
/** The id of the project that the notice offers to reopen. */
let offered = ''

/** The screen where a project was left. The first step doesn't show a written copy, so the second one opens. */
function placeOf(project: CreationProject): string | undefined {
  const route = reopenRouteFor(project.id, [project])
  const { workflow } = project.draft
  const isWritten = isRecord(workflow) && typeof workflow.copy === 'string' && workflow.copy.trim() !== ''
  return route === creationModeRoutes.digital && isWritten ? reopenRoutes.digital : route
}

/**
 * Opens a project on the screen where it was left, unless running or unsaved work blocks that. Returns false if a retry
 * may succeed.
 */
export async function reopenProject(project: CreationProject): Promise<boolean> {
  const route = placeOf(project)
  if (!route || !(await mayLeave(route))) return false
  try {
    const opened = isShellBusy() ? null : await workspaceActions.selectProject(project.id)
    if (!opened) toast.info('请等待当前任务完成后再打开')
    else await navigate({ to: placeOf(opened) ?? route, ignoreBlocker: true })
    if (opened && project.id === offered) dismissToast(NOTICE)
    return opened !== null
  } catch (error) {
    toastFailure(error)
    return isGone(error)
  }
}

function offerWayBack(left: CreationProject) {
  offered = left.id
  const run = async () => {
    if (!(await reopenProject(left))) offerWayBack(left)
  }
  const action = { label: '回到原项目', run: () => void run() }
  toast.info('原项目还没做完，内容已保留', { id: NOTICE, duration: Number.POSITIVE_INFINITY, action })
}

/** Opens another project through `open`. If the current one is unfinished, a notice offers to reopen it. */
export async function leavingProject<Answer>(open: () => Promise<Answer>): Promise<Answer> {
  const left = workspaceActions.openProject()
  const answer = await open()
  const opened = workspaceActions.openProject()
  if (opened?.id === offered) dismissToast(NOTICE)
  if (left && opened && opened.id !== left.id && isUnfinished(left)) offerWayBack(left)
  return answer
}
