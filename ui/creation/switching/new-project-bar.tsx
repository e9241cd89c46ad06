/*
 * Offers a new digital-human project on the '/industry' screen, next to the menu of unfinished
 * ones, and keeps a note of the user's step in the open project's draft. The note is written on
 * the other steps too, where the bar itself draws nothing. A new project is opened through
 * `leavingProject`, which compares the open project before and after and can offer the way back.
 */
import { useLocation, useRouter } from '@tanstack/react-router'
import { Plus } from 'lucide-react'
import { useEffect } from 'react'
import { isRecord } from '#common/checks.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { digitalStepRoutes } from '../model/projects/routes.ts'
import { useCreationWorkspace } from '../workspace/creation-workspace.tsx'
import { useWorkflow } from '../workspace/workflow.tsx'
import { UnfinishedProjects } from './unfinished-projects.tsx'
import { leavingProject } from './way-back.ts'

/** Notes in a digital-human project which step the user has reached: there the work opens again. */
function useLastStep(path: string) {
  const { active, patchDraft } = useCreationWorkspace()
  const { hydrated, state } = useWorkflow()
  // Stays undefined until the workflow is hydrated, so an avatarMode that isn't restored yet can't
  // overwrite the stored one.
  const lastStep = active?.mode === 'digital' && hydrated ? digitalStepRoutes.find(route => route === path) : undefined
  const { avatarMode } = state
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another step or kind of digital human is news.
  useEffect(() => {
    if (!active || !lastStep) return
    const { digitalProject } = active.draft
    // Other fields of the note survive the spread; a value that isn't a record adds nothing and is
    // replaced.
    patchDraft({ digitalProject: { ...(isRecord(digitalProject) && digitalProject), lastStep, avatarMode } }, active.id)
  }, [lastStep, avatarMode])
}

/** Begins a new digital-human project where the steps begin, or goes back to an unfinished one. */
export function NewProjectBar() {
  const path = useLocation({ select: ({ pathname }) => pathname })
  const router = useRouter()
  const { mode, active, loading, busy, newDigitalProject } = useCreationWorkspace()
  const { state, textBusy } = useWorkflow()
  useLastStep(path)
  // This has to come after the hooks: they must run on every render, and `useLastStep` has work on
  // the other steps.
  if (mode !== 'digital' || !active || path !== '/industry') return null

  const isHeld = loading || busy || textBusy || Object.values(state.pendingJobs).some(Boolean)
  const begin = async () => {
    try {
      await leavingProject(() => newDigitalProject(state.avatarMode))
      // Reached only once the new project is open; a failure leaves the user on the screen with a
      // toast.
      await router.navigate({ to: '/industry', search: {} })
    } catch (error) {
      toast.error(cleanBridgeError(error, '新建项目失败，请重试'))
    }
  }
  return (
    <section className="actions" aria-label="数字人创作操作">
      <UnfinishedProjects />
      <Button variant="outline" disabled={isHeld} onClick={begin}>
        <Plus className="icon" />
        新建项目
      </Button>
    </section>
  )
}
