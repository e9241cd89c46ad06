import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import type { CreationMode } from '#common/creation/modes.ts'
import { creationModeRoutes } from '#ui/creation/model/projects/routes.ts'
import { UnfinishedProjects } from '#ui/creation/switching/unfinished-projects.tsx'
import { leavingProject } from '#ui/creation/switching/way-back.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'

/** The new project remounts the page, so the code after it uses nothing of the components. */
async function beginProject(mode: CreationMode) {
  try {
    await leavingProject(() => workspaceActions.selectMode(mode, true))
    await navigate({ to: creationModeRoutes[mode] })
  } catch (error) {
    toastFailure(error)
  }
}

/**
 * Begins another project of the open one's mode, or reopens an unfinished one. `disabled` blocks it for further
 * reasons. `children` stand between the two, where they keep their place whether or not there are unfinished ones.
 */
export function NewProjectButton({ disabled = false, children }: { disabled?: boolean; children?: ReactNode }) {
  const mode = useWorkspaceValue('mode')
  const loading = useWorkspaceValue('loading')
  const busy = useWorkspaceValue('busy')
  return (
    <>
      <UnfinishedProjects />
      {children}
      <Button variant="outline" disabled={disabled || loading || busy} onClick={() => void beginProject(mode)}>
        <Plus className="icon" />
        新建项目
      </Button>
    </>
  )
}
