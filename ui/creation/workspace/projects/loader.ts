import { cleanBridgeError } from '#common/failure.ts'
import { knownProjects } from '../../model/projects/drafts.ts'
import { holdsWorkOfItsOwn, projectToOpen } from '../../model/projects/routes.ts'
import { storageKeys } from '../../model/projects/storage.ts'
import type { WorkspaceNeeds } from '../projects.ts'
import { readKnownProjects, takesOldWorkflow, withOldWorkflow } from './known-projects.ts'
import type { Shelf } from './shelf.ts'

type LoaderNeeds = Pick<WorkspaceNeeds, 'storage' | 'api' | 'route' | 'newId'> & { shelf: Shelf }

/** Fills the shelf at the start, and again when something couldn't be read. */
export function createLoader({ shelf, storage, api, route, newId }: LoaderNeeds) {
  const { store, drafts, active } = shelf
  let incomplete = false
  /** Opens the first project, once the user has left the screen that this would take away. */
  let waiting: (() => void) | null = null

  /** Opens what the user's screen needs. Nothing takes the place of a project that can't be read for now. */
  async function openFirst(userId: string, unread: readonly string[], still: () => boolean) {
    const { projects } = store.read()
    const selected = drafts.selectedId() ?? ''
    const wanted = projectToOpen(route(), projects, selected)
    if (unread.includes(selected) || ('create' in wanted && unread.length > 0)) return
    const project = 'create' in wanted ? await api.create(wanted.create, newId()) : wanted
    const old = { storage, userId, confirm: api.confirm }
    const migrates = takesOldWorkflow(project, projects, old)
    const migrated = migrates ? await withOldWorkflow(project, old) : project
    if (!still()) return
    waiting = () => {
      shelf.open(migrated)
      if (migrates) storage.setItem(storageKeys.projectsMigrated(userId), '1')
    }
    openWaiting(route())
  }

  function openWaiting(path: string) {
    if (!waiting || holdsWorkOfItsOwn(path)) return
    const open = waiting
    waiting = null
    if (!active()) open()
  }

  /** Answers why something couldn't be read. */
  async function read(userId: string, opens: boolean, still: () => boolean): Promise<unknown> {
    await storage.ready
    const [known, models] = await Promise.all([
      readKnownProjects(knownProjects(storage, userId), api),
      api.catalog().then(
        catalog => ({ catalog, failure: undefined }),
        (failure: unknown) => ({ catalog: store.read().catalog, failure }),
      ),
    ])
    if (!still()) return undefined
    const open = active()
    const others = known.projects.filter(({ id }) => id !== open?.id).map(shelf.withDraft)
    store.set({ projects: open ? [open, ...others] : others, catalog: models.catalog })
    for (const project of known.projects) shelf.renew(project)
    if (opens && !open) await openFirst(userId, known.unread, still)
    return known.failure ?? models.failure
  }

  return {
    isIncomplete: () => incomplete,
    openWaiting,

    async load(userId: string, opens: boolean): Promise<void> {
      const still = shelf.scope(true)
      store.set({ loading: true })
      const failure = await read(userId, opens, still).catch((error: unknown) => error)
      if (!still()) return
      incomplete = failure !== undefined
      store.set({ loading: false, error: incomplete ? cleanBridgeError(failure, '创作工作区加载失败') : '' })
    },
  }
}
