import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type { ModelCatalog } from '#common/creation/models.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { Failure, messageOf } from '#common/failure.ts'
import { createStore } from '#ui/kit/store.ts'
import { draftText, parseStoredDraft, recentProjectsText } from '../../model/projects/drafts.ts'
import { withoutKnownName } from '../../model/projects/name.ts'
import { type KeyValueStore, storageKeys } from '../../model/projects/storage.ts'

/** The drafts of a user's projects in local storage. The cloud has no copy of them. */
function createLocalDrafts(storage: KeyValueStore, userId?: string) {
  /** Projects whose stored draft was readable, or was backed up: it may be overwritten. */
  const readable = new Set<string>()
  const texts = new WeakMap<PlainRecord, string>()

  function write(key: string, value: string) {
    try {
      if (storage.getItem(key) !== value) storage.setItem(key, value)
    } catch (cause) {
      throw new Failure('本机存储空间不足，最近的修改尚未保存。请先在我的作品中删除不用的作品，再继续编辑', { cause })
    }
  }

  function textOf(draft: PlainRecord): string {
    const text = texts.get(draft) ?? draftText(draft)
    texts.set(draft, text)
    return text
  }

  /** The stored draft; undefined if there is none, or none that this version can read. */
  function stored(id: string): PlainRecord | undefined {
    const text = parseStoredDraft(storage.getItem(storageKeys.projectDraft(userId, id)))
    return text.state === 'read' ? text.draft : undefined
  }

  const isDeleted = (id: string) =>
    userId !== undefined && storage.getItem(storageKeys.deletedWork(userId, id)) !== null

  return {
    isDeleted,
    areSame: (a: PlainRecord, b: PlainRecord) => textOf(a) === textOf(b),

    stored,
    /** The project with its local draft, if there is one, in place of the cloud's. */
    withLocalDraft: (project: CreationProject): CreationProject => ({
      ...project,
      draft: stored(project.id) ?? project.draft,
    }),

    /** Fails with a message for the user when the storage is full. */
    save({ id, draft }: CreationProject): void {
      if (isDeleted(id)) return
      const key = storageKeys.projectDraft(userId, id)
      if (!readable.has(id)) {
        const stored = storage.getItem(key)
        if (stored !== null && parseStoredDraft(stored).state === 'unread')
          write(storageKeys.unreadDraft(userId, id), stored)
        readable.add(id)
      }
      write(key, textOf(draft))
    },

    selectedId: () => storage.getItem(storageKeys.selectedProject(userId)),
    noteSelected(id: string): void {
      write(storageKeys.selectedProject(userId), id)
      try {
        write(storageKeys.recentProjects(userId), recentProjectsText(storage, userId, id))
      } catch {
        // Ignored: only the order of the projects after the next start depends on it.
      }
    },
  }
}

/** The opening of another project at the user's wish. */
type ProjectOpening = {
  /** The mode to open, and the one that was active before. */
  mode: CreationMode
  from: CreationMode
  /** The route of the screen that the user is leaving. */
  route: string
}

export type WorkspaceState = {
  mode: CreationMode
  /** The most recently selected one comes first. */
  projects: readonly CreationProject[]
  /** With its current draft. */
  active: CreationProject | null
  /** The video models; null until they were read. */
  catalog: ModelCatalog | null
  loading: boolean
  busy: boolean
  /** A job of the open project is being polled: no other project can be opened, but the screen can be used. */
  following: boolean
  /** Set until the opened project's screen is shown. There is only one opening at a time. */
  opening: ProjectOpening | null
  error: string
  syncError: string
}

/** What the workspace asks of the cloud. */
export type ProjectsApi = {
  /** Learns the cloud's time, by which results expire. */
  learnTime(): Promise<void>
  catalog(): Promise<ModelCatalog>
  project(id: string): Promise<CreationProject>
  projects(): Promise<CreationProject[]>
  create(mode: CreationMode, id: string, name?: string): Promise<CreationProject>
  rename(project: CreationProject, name: string): Promise<CreationProject>
  confirm(project: CreationProject, assetId: string): Promise<CreationProject>
  job(id: string): Promise<GenerationJob>
  media(id: string): Promise<MediaLink>
  /** Replaces the cloud's ids of uploaded media by their local ones. */
  localizeMedia<Value>(value: Value): Promise<Value>
}

export type ProjectStoreNeeds = {
  userId?: string
  now(): Date
  storage: KeyValueStore
  /** Shows that the latest changes aren't stored; null hides the message. */
  sayUnsaved(sentence: string | null): void
  /** Called when the active project has another cover. */
  onCoverChange(): void
}

export type ProjectStore = ReturnType<typeof createProjectStore>

function coverId({ draft }: CreationProject): unknown {
  const { workflow } = draft
  const artifacts = isRecord(workflow) && isRecord(workflow.artifacts) ? workflow.artifacts : {}
  return isRecord(artifacts.cover) ? artifacts.cover.id : undefined
}

/** The state of the workspace: known projects, the active one, and their local drafts. */
export function createProjectStore({
  userId,
  now,
  storage,
  sayUnsaved,
  onCoverChange,
  onOpen,
}: ProjectStoreNeeds & { onOpen(project: CreationProject): void }) {
  const drafts = createLocalDrafts(storage, userId)
  const store = createStore<WorkspaceState & { reloads: number }>({
    mode: 'digital',
    projects: [],
    active: null,
    catalog: null,
    // True from the start: once it is false, screens open a project of their mode.
    loading: userId !== undefined,
    busy: false,
    following: false,
    opening: null,
    error: '',
    syncError: '',
    reloads: 0,
  })
  const active = () => store.read().active
  let generation = 0
  let closed = false
  let unsaved = false

  /** Stores the active project's draft. Fails when the storage is full. */
  function save() {
    const project = active()
    if (project) drafts.save(project)
    if (unsaved) sayUnsaved(null)
    unsaved = false
  }

  /** Stores the active draft. When the storage is full it stays in memory, and the next change retries. */
  function keep() {
    try {
      save()
    } catch (error) {
      if (!unsaved) sayUnsaved(messageOf(error))
      unsaved = true
    }
  }

  /** All projects with the current state of the active one, whose changes the list in the store doesn't follow. */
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

    /** A cancel token for asynchronous work: returns whether it may still take effect. `alone` cancels earlier work. */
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

    /** The project with its local draft: the one in memory if it is active, else the stored one. */
    withDraft(project: CreationProject): CreationProject {
      const open = active()
      return open?.id === project.id ? { ...project, draft: open.draft } : drafts.withLocalDraft(project)
    },

    /** Makes a project with its draft the active one. Fails, and keeps the previous one, if that can't be stored. */
    open(next: CreationProject): void {
      const project = withoutKnownName(next)
      save()
      drafts.save(project)
      drafts.noteSelected(project.id)
      select(project)
      store.set({ syncError: '' })
      onOpen(project)
    },

    /** Updates the active project from the cloud's answer; null when another one is active. */
    renew(project: CreationProject): CreationProject | null {
      const current = active()
      if (current?.id !== project.id) return null
      // A stale answer, overtaken by a newer one, would restore the old source and drop all results made since.
      if (project.version < current.version || project.source_revision < current.source_revision) return current
      const renewed = withoutKnownName({ ...project, draft: current.draft })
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
      // Rounded to a minute: every new value would serialise the draft again.
      const changedAt = Math.floor(now().getTime() / 60_000) * 60_000
      const after = { ...before, draft: draft.changedAt === changedAt ? draft : { ...draft, changedAt } }
      store.set({ active: after })
      keep()
      if (coverId(before) !== coverId(after)) onCoverChange()
    },
  }
}
