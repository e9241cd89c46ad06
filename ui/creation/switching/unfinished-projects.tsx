import { ChevronDown } from 'lucide-react'
import { useMemo } from 'react'
import { onFirstUse } from '#ui/kit/on-first-use.ts'
import { Button, Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import { lastChangeOf, unfinishedProjects } from '../model/projects/unfinished.ts'
import { useShellBusy } from '../orders/creation-busy.ts'
import { useWorkspaceStore, useWorkspaceValue } from '../workspace/creation-workspace.tsx'
import { reopenProject } from './way-back.ts'
import '../workspace/workspace.css'

const fields = {
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
} as const
const timeFormat = onFirstUse(() => new Intl.DateTimeFormat('zh-CN', fields))

/** Leads back to what was begun in the screen's mode and is in no list of works; nothing when there is none. */
export function UnfinishedProjects() {
  const mode = useWorkspaceValue('mode')
  const loading = useWorkspaceValue('loading')
  const projects = useWorkspaceValue('projects')
  const openId = usePicked(useWorkspaceStore().store, ({ active }) => active?.id)
  const shellBusy = useShellBusy()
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
          const changed = lastChangeOf(project)
          return (
            <MenuItem key={project.id} onSelect={() => void reopenProject(project)}>
              <span title={project.name}>{project.name}</span>
              {changed && <time className="small quiet push">{timeFormat().format(changed)}</time>}
            </MenuItem>
          )
        })}
      </MenuContent>
    </Menu>
  )
}
