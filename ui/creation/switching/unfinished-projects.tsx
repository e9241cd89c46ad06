/*
 * Holds the bar for starting a digital-human project and the menu that reopens unfinished ones.
 * The bar also writes the current step into the open project's draft, which is how a project can
 * later open where it was left. Both ways out go through way-back.ts: `leavingProject` may offer
 * to return to the project left behind, and `reopenProject` chooses the screen and refuses while
 * other work runs.
 */
import { useLocation, useRouter } from '@tanstack/react-router'
import { ChevronDown, Plus } from 'lucide-react'
import { useEffect, useMemo } from 'react'
import { isRecord } from '#common/checks.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { onFirstUse } from '#ui/kit/on-first-use.ts'
import { Button, Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import { digitalStepRoutes } from '../model/projects/routes.ts'
import { labelOf, lastChangeOf, unfinishedProjects } from '../model/projects/unfinished.ts'
import { useShellBusy } from '../orders/creation-busy.ts'
import { useCreationWorkspace, useWorkspaceStore, useWorkspaceValue } from '../workspace/creation-workspace.tsx'
import { useWorkflow } from '../workspace/workflow.tsx'
import { leavingProject, reopenProject } from './way-back.ts'
import '../workspace/workspace.css'

/** Stores the last visited step in a digital-human project: the project is reopened there. */
function useLastStep(path: string) {
  const { active, patchDraft } = useCreationWorkspace()
  const { hydrated, state } = useWorkflow()
  // Only an exact match with a step's route counts. On any other path, in another mode or before
  // hydration this is undefined, and the last noted step stays as it is.
  const lastStep = active?.mode === 'digital' && hydrated ? digitalStepRoutes.find(route => route === path) : undefined
  const { avatarMode } = state
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only for another step or kind of digital human.
  useEffect(() => {
    // The effect sees the project of the render in which the step or avatarMode changed. With
    // `active` as a dependency, every other change to the project would write the note again.
    if (!active || !lastStep) return
    const { digitalProject } = active.draft
    patchDraft({ digitalProject: { ...(isRecord(digitalProject) && digitalProject), lastStep, avatarMode } }, active.id)
  }, [lastStep, avatarMode])
}

/** On the first step: starts a new digital-human project, or reopens an unfinished one. */
export function NewProjectBar() {
  const path = useLocation({ select: ({ pathname }) => pathname })
  const router = useRouter()
  const { mode, active, loading, busy, newDigitalProject } = useCreationWorkspace()
  const { state, textBusy } = useWorkflow()
  useLastStep(path)
  // Below the hooks on purpose: the step is noted on screens where no bar is drawn.
  if (mode !== 'digital' || !active || path !== '/industry') return null

  // One pending job of any kind is enough to hold the button, as are loading, busy work and text
  // being written.
  const isHeld = loading || busy || textBusy || Object.values(state.pendingJobs).some(Boolean)
  const begin = async () => {
    try {
      // The project is created inside the callback because `leavingProject` has to read the open
      // project before that happens.
      await leavingProject(() => newDigitalProject(state.avatarMode))
      await router.navigate({ to: '/industry', search: {} })
    } catch (error) {
      toastFailure(error, '新建项目失败，请重试')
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

/**
 * With h23 the hours run from 00 to 23, so five past midnight reads 00:05 and not 24:05.
 */
const fields = {
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
} as const
/**
 * The formatter is built at the first call of `timeFormat()`, not when the module loads.
 */
const timeFormat = onFirstUse(() => new Intl.DateTimeFormat('zh-CN', fields))

/** A menu of the mode's unfinished projects, which aren't in "我的作品"; renders nothing when there are none. */
export function UnfinishedProjects() {
  const mode = useWorkspaceValue('mode')
  const loading = useWorkspaceValue('loading')
  const projects = useWorkspaceValue('projects')
  const openId = usePicked(useWorkspaceStore().store, ({ active }) => active?.id)
  const shellBusy = useShellBusy()
  // The open project is left out, since choosing it would lead nowhere new. If it is the only
  // unfinished one, the list is empty and the menu disappears.
  const unfinished = useMemo(
    () => unfinishedProjects(projects, mode).filter(({ id }) => id !== openId),
    [projects, mode, openId],
  )
  if (unfinished.length === 0) return null
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button variant="ghost" size="sm" disabled={loading || shellBusy}>
          没做完的项目
          <ChevronDown className="icon" />
        </Button>
      </MenuTrigger>
      <MenuContent align="end" className="unfinished-projects">
        {unfinished.map(project => {
          // A project without a known last change is still listed, just without a time.
          const changed = lastChangeOf(project)
          const label = labelOf(project)
          // The result is dropped: after a refusal the project stays in the menu and can be chosen
          // again.
          return (
            <MenuItem key={project.id} onSelect={() => void reopenProject(project)}>
              <span title={label}>{label}</span>
              {changed && <time className="small quiet push">{timeFormat().format(changed)}</time>}
            </MenuItem>
          )
        })}
      </MenuContent>
    </Menu>
  )
}
