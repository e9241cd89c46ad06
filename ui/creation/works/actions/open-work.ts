import type { SessionScope } from '#common/account.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { WorksItem } from '#common/creation/works.ts'
import { reopenRouteFor } from '../../model/projects/routes.ts'
import { authorisation } from './authorisation-note.ts'

type SelectProject = (id: string, jobId?: string) => Promise<CreationProject | null>

/** Opens a work's project on the screen where it was left. */
export async function openWork(
  { id, job_id: jobId }: WorksItem,
  { selectProject, go }: { selectProject: SelectProject; go(route: string): void },
): Promise<void> {
  const project = await selectProject(id, jobId ?? undefined)
  if (!project) return
  const route = reopenRouteFor(project.id, [project])
  if (!route) throw new Error('该作品的原工程类型暂不支持重新编辑')
  go(route)
}

/** Opens a work's project and asks for the agreement of the person in its pictures. */
export async function authoriseWork(
  { id, job_id: jobId = null }: WorksItem,
  { selectProject, account }: { selectProject: SelectProject; account: SessionScope },
): Promise<void> {
  if (await selectProject(id)) authorisation.set({ note: { ...account, projectId: id, jobId } })
}
