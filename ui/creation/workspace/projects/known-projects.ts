import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { hasExpired } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { isGone } from '#common/failure.ts'
import { limiter } from '#common/queues.ts'
import { type KeyValueStore, storageKeys, stripMediaUrls, workflowBrowserKey } from '../../model/projects/storage.ts'
import { settlementOf } from '../../model/requests/settling.ts'
import { normalizeWorkflowState } from '../../model/workflow/normalize.ts'
import { signedInWorkflowState } from '../../model/workflow/state.ts'
import type { WorkspaceNeeds } from '../projects.ts'

/** How many projects are read at once. */
const SLOTS = 12
/** How many are read one by one where the list doesn't hold them. */
const MOST_SINGLE = 200

/**
 * Reads the projects that this machine knows. More than a few come with one request for the list; the first, which was
 * open last, is read by itself at the same time, and so are those that the list doesn't hold. One that the cloud no
 * longer has is dropped; one that can't be read for now is named in `unread` with the reason for the first of them.
 */
export async function readKnownProjects(
  ids: readonly string[],
  api: Pick<WorkspaceNeeds['api'], 'project' | 'projects'>,
) {
  const inSlots = limiter(SLOTS)
  const listed = (ids.length > SLOTS ? api.projects() : Promise.resolve([])).then(
    projects => new Map(projects.map(project => [project.id, project])),
  )
  const outcomes = await Promise.allSettled(
    ids.map(async (id, index) => {
      if (index >= MOST_SINGLE) return (await listed).get(id)
      const found = index > 0 && (await listed.catch(() => null))?.get(id)
      return found || inSlots(() => api.project(id))
    }),
  )
  const projects = outcomes.flatMap(outcome => (outcome.status === 'fulfilled' && outcome.value ? [outcome.value] : []))
  const failures = outcomes.flatMap((outcome, index) =>
    outcome.status === 'rejected' && !isGone(outcome.reason) ? [{ id: ids[index] ?? '', reason: outcome.reason }] : [],
  )
  return { projects, unread: failures.map(({ id }) => id), failure: failures[0]?.reason as unknown }
}

function oldWorkflow(storage: KeyValueStore, userId: string): PlainRecord | undefined {
  try {
    const stored: unknown = JSON.parse(storage.getItem(workflowBrowserKey(userId)) ?? 'null')
    return isRecord(stored) ? stored : undefined
  } catch {
    return undefined
  }
}

type Migration = {
  storage: KeyValueStore
  userId: string
  confirm(project: CreationProject, assetId: string): Promise<CreationProject>
}

/** Whether a project may take over the work of the time before there were projects. */
export function takesOldWorkflow(
  { mode, draft, source }: CreationProject,
  projects: readonly CreationProject[],
  { storage, userId }: Pick<Migration, 'storage' | 'userId'>,
): boolean {
  const isNew = mode === 'digital' && !draft.workflow && !source
  const isOnly = projects.filter(project => project.mode === 'digital').length <= 1
  return isNew && isOnly && storage.getItem(storageKeys.projectsMigrated(userId)) === null
}

/** The project with that work and its digital human as the source. */
export async function withOldWorkflow(
  project: CreationProject,
  { storage, userId, confirm }: Migration,
): Promise<CreationProject> {
  const workflow = oldWorkflow(storage, userId)
  if (!workflow) return project
  const { avatar } = normalizeWorkflowState(signedInWorkflowState, workflow).artifacts
  const isUsable = avatar && !avatar.demo && isId(avatar.id) && !hasExpired(avatar.expiresAt)
  const confirmed = isUsable
    ? await confirm(project, avatar.id).catch(error => {
        // The cloud won't have it: the copy and the settings are worth keeping without it.
        if (settlementOf('generation', error) === 'refused') return project
        throw error
      })
    : project
  return { ...confirmed, draft: { ...project.draft, workflow: stripMediaUrls(workflow) } }
}
