import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { messageOf } from '#common/failure.ts'
import { createStore } from '#ui/kit/store.ts'
import type { KeyValueStore } from '../../model/projects/storage.ts'
import { createLocalDrafts } from '../drafts/local-drafts.ts'
import type { WorkspaceState } from '../projects.ts'

export type ShelfNeeds = {
  userId?: string
  now(): Date
  storage: KeyValueStore
  /** Tells the user that the latest changes aren't stored; null: they are again. */
  sayUnsaved(sentence: string | null): void
  /** The active project has another cover. */
  onCoverChange(): void
}

export type Shelf = ReturnType<typeof createShelf>

function coverId({ draft }: CreationProject): unknown {
  const { workflow } = draft
  const artifacts = isRecord(workflow) && isRecord(workflow.artifacts) ? workflow.artifacts : {}
  return isRecord(artifacts.cover) ? artifacts.cover.id : undefined
}

/** The projects that are known, the one that is open, and their drafts on this machine. */
export function createShelf({ userId, now, storage, sayUnsaved, onCoverChange }: ShelfNeeds) {
  const drafts = createLocalDrafts(storage, userId)
  const store = createStore<WorkspaceState & { reloads: number }>({
    mode: 'digital',
    projects: [],
    active: null,
    catalog: null,
    // The screens ask for a project of their mode as soon as nothing is being loaded.
    loading: userId !== undefined,
    busy: false,
    following: false,
    error: '',
    syncError: '',
    reloads: 0,
  })
  const active = () => store.read().active
  let generation = 0
  let closed = false
  let unsaved = false

  /** Fails when the active project's draft can't be stored. */
  function save() {
    const project = active()
    if (project) drafts.save(project)
    if (unsaved) sayUnsaved(null)
    unsaved = false
  }

  /** Stores the active draft; where there is no room it stays in memory, and the next change tries again. */
  function keep() {
    try {
      save()
    } catch (error) {
      if (!unsaved) sayUnsaved(messageOf(error))
      unsaved = true
    }
  }

  /** The projects with the open one as it is now: the list doesn't follow every change of its draft. */
  function known(): CreationProject[] {
    const { active: open, projects } = store.read()
    return projects.map(project => (project.id === open?.id ? open : project))
  }

  function select(project: CreationProject) {
    const others = known().filter(({ id }) => id !== project.id)
    store.set({ active: project, mode: project.mode, projects: [project, ...others] })
  }

  return {
    store,
    drafts,
    active,
    known,
    save,
    keep,

    /** For work that begins now: says whether it may still take effect. `alone` ends all earlier work. */
    scope(alone = false): () => boolean {
      if (alone) generation++
      const mine = generation
      return () => mine === generation && !closed
    },
    close() {
      closed = true
      generation++
      if (unsaved) sayUnsaved(null)
    },
    reopen() {
      closed = false
    },

    /** The project with its draft as it is here, which may be newer than what is stored. */
    withDraft(project: CreationProject): CreationProject {
      const open = active()
      return open?.id === project.id ? { ...project, draft: open.draft } : drafts.withLocalDraft(project)
    },

    /** Opens a project with the draft that it brings. The one that is left must be stored, or it stays open. */
    open(project: CreationProject): void {
      save()
      drafts.save(project)
      drafts.noteSelected(project.id)
      select(project)
      store.set({ syncError: '' })
    },

    /** What the cloud now says of the active project; null when another one is active. */
    renew(project: CreationProject): CreationProject | null {
      const current = active()
      if (current?.id !== project.id) return null
      // An answer that a newer one has overtaken would put the old source back, at the cost of all that was made since.
      if (project.version < current.version || project.source_revision < current.source_revision) return current
      const renewed = { ...project, draft: current.draft }
      select(renewed)
      keep()
      return renewed
    },

    drop(id: string): void {
      const { projects, reloads } = store.read()
      store.set({ projects: projects.filter(project => project.id !== id) })
      if (active()?.id !== id) return
      generation++
      store.set({ active: null, loading: false, reloads: reloads + 1 })
    },

    patchDraft(patch: PlainRecord, projectId?: string): void {
      const before = active()
      if (closed || !before || (projectId !== undefined && projectId !== before.id)) return
      const draft = { ...before.draft, ...patch }
      if (drafts.isDeleted(before.id) || drafts.areSame(before.draft, draft)) return
      // To the minute: a draft that differs from the compared one is made into text again.
      const changedAt = Math.floor(now().getTime() / 60_000) * 60_000
      const after = { ...before, draft: draft.changedAt === changedAt ? draft : { ...draft, changedAt } }
      store.set({ active: after })
      keep()
      if (coverId(before) !== coverId(after)) onCoverChange()
    },
  }
}
