import type { CreationProject } from '#common/creation/projects.ts'

type Named = Pick<CreationProject, 'name' | 'draft'>

/** The name that the user has given the project, as long as the cloud may not have it. */
export const newNameOf = ({ draft: { newName } }: Pick<Named, 'draft'>): string | undefined =>
  typeof newName === 'string' && newName !== '' ? newName : undefined

export const nameOf = (project: Named): string => newNameOf(project) ?? project.name

/** The project without a new name that the cloud has got. */
export function withoutKnownName<Project extends Named>(project: Project): Project {
  if (newNameOf(project) !== project.name) return project
  const { newName: _, ...draft } = project.draft
  return { ...project, draft }
}
