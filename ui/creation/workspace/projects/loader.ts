import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { hasExpired } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { limiter } from '#common/queues.ts'
import { knownProjects } from '../../model/projects/drafts.ts'
import { postponesFirstProject, projectToOpen } from '../../model/projects/routes.ts'
import { type KeyValueStore, storageKeys, stripMediaUrls, workflowBrowserKey } from '../../model/projects/storage.ts'
import { settlementOf } from '../../model/requests/settling.ts'
import { normalizeWorkflowState } from '../../model/workflow/normalize.ts'
import { signedInWorkflowState } from '../../model/workflow/state.ts'
import type { CrashSafeStorage } from './crash-safe-storage.ts'
import { restOfDeleted } from './deleted-elsewhere.ts'
import type { ProjectStore, ProjectsApi } from './project-store.ts'

/** How many projects are read in parallel. */
const SLOTS = 12
/** How many projects are at most read individually, if the list lacks them. */
const MOST_SINGLE = 200

/**
 * Reads the projects with these ids. More than a few are read with one request for the list; the first, which was open
 * last, is read individually at the same time, and so are those that the list lacks. Deleted projects are dropped;
 * `unread` has the ids of those that couldn't be read, `failure` the first error.
 */
async function readKnownProjects(ids: readonly string[], api: Pick<ProjectsApi, 'project' | 'projects'>) {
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

/** Whether the workflow of an old version, which had no projects, is migrated into this project. */
function takesOldWorkflow(
  { mode, draft, source }: CreationProject,
  projects: readonly CreationProject[],
  { storage, userId }: Pick<Migration, 'storage' | 'userId'>,
): boolean {
  const isNew = mode === 'digital' && !draft.workflow && !source
  const isOnly = projects.filter(project => project.mode === 'digital').length <= 1
  return isNew && isOnly && storage.getItem(storageKeys.projectsMigrated(userId)) === null
}

/** The project with the migrated workflow, and its digital human as the source. */
async function withOldWorkflow(
  project: CreationProject,
  { storage, userId, confirm }: Migration,
): Promise<CreationProject> {
  const workflow = oldWorkflow(storage, userId)
  if (!workflow) return project
  const { avatar } = normalizeWorkflowState(signedInWorkflowState, workflow).artifacts
  const isUsable = avatar && !avatar.demo && isId(avatar.id) && !hasExpired(avatar.expiresAt)
  const confirmed = isUsable
    ? await confirm(project, avatar.id).catch(error => {
        // The cloud refuses the source: copy and settings are migrated without it.
        if (settlementOf('generation', error) === 'refused') return project
        throw error
      })
    : project
  return { ...confirmed, draft: { ...project.draft, workflow: stripMediaUrls(workflow) } }
}

type LoaderNeeds = {
  projectStore: ProjectStore
  storage: CrashSafeStorage
  api: ProjectsApi
  /** The route that the user is on. */
  route(): string
  newId(): string
  /** Tells that texts of a project that was deleted elsewhere are in a new one now. */
  sayMoved(): void
}

/** Loads projects and models at the start, and again after a failure. */
export function createLoader({ projectStore, storage, api, route, newId, sayMoved }: LoaderNeeds) {
  const { store, drafts, active } = projectStore
  let incomplete = false
  /** Opens the first project; postponed while opening it would remount a screen in which something may be typed. */
  let waiting: (() => void) | null = null

  /** A new project with the texts of the one that was open last, if that was deleted on another computer. */
  async function replaceDeleted(selected: string): Promise<CreationProject | undefined> {
    const stored = drafts.stored(selected)
    const rest = stored && restOfDeleted(stored)
    return rest && { ...(await api.create(rest.mode, newId())), draft: rest.draft }
  }

  /** Opens the project that the current route needs, unless it may be one that couldn't be read. */
  async function openFirst(userId: string, unread: readonly string[], still: () => boolean) {
    const known = store.read().projects
    const last = drafts.selectedId() ?? ''
    const isDeleted = !unread.includes(last) && !known.some(({ id }) => id === last)
    const replacement = isDeleted ? await replaceDeleted(last) : undefined
    if (!still()) return
    if (replacement) {
      drafts.save(replacement)
      // At once, or a start that doesn't get to open it would be followed by another replacement.
      drafts.noteSelected(replacement.id)
      store.set({ projects: [replacement, ...known] })
      sayMoved()
    }
    const { projects } = store.read()
    const selected = replacement?.id ?? last
    const wanted = projectToOpen(route(), projects, selected)
    if (unread.includes(selected) || ('create' in wanted && unread.length > 0)) return
    const project = 'create' in wanted ? await api.create(wanted.create, newId()) : wanted
    const old = { storage, userId, confirm: api.confirm }
    const migrates = takesOldWorkflow(project, projects, old)
    const migrated = migrates ? await withOldWorkflow(project, old) : project
    if (!still()) return
    waiting = () => {
      projectStore.open(migrated)
      if (migrates) storage.setItem(storageKeys.projectsMigrated(userId), '1')
    }
    openWaiting(route())
  }

  function openWaiting(path: string) {
    if (!waiting || postponesFirstProject(path)) return
    const open = waiting
    waiting = null
    if (!active()) open()
  }

  /** Returns the first error, if something couldn't be read. */
  async function read(userId: string, opens: boolean, still: () => boolean): Promise<unknown> {
    await storage.ready
    // Nothing waits for it: the screens judge anew what has expired once it is known.
    void api.learnTime().catch(() => {})
    const [known, models] = await Promise.all([
      readKnownProjects(knownProjects(storage, userId), api),
      api.catalog().then(
        catalog => ({ catalog, failure: undefined }),
        (failure: unknown) => ({ catalog: store.read().catalog, failure }),
      ),
    ])
    if (!still()) return undefined
    const open = active()
    const others = known.projects.filter(({ id }) => id !== open?.id).map(projectStore.withDraft)
    store.set({ projects: open ? [open, ...others] : others, catalog: models.catalog })
    for (const project of known.projects) projectStore.renew(project)
    if (opens && !open) await openFirst(userId, known.unread, still)
    return known.failure ?? models.failure
  }

  return {
    isIncomplete: () => incomplete,
    openWaiting,

    async load(userId: string, opens: boolean): Promise<void> {
      const still = projectStore.scope(true)
      store.set({ loading: true })
      const failure = await read(userId, opens, still).catch((error: unknown) => error)
      if (!still()) return
      incomplete = failure !== undefined
      store.set({ loading: false, error: incomplete ? cleanBridgeError(failure, '创作工作区加载失败') : '' })
    },
  }
}
