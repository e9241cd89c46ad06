import type { PlainRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { Failure } from '#common/failure.ts'
import { draftText, parseStoredDraft, recentProjectsText } from '../../model/projects/drafts.ts'
import { type KeyValueStore, storageKeys } from '../../model/projects/storage.ts'

/** The drafts of a user's projects on this machine. They are in no cloud: each may be the only copy. */
export function createLocalDrafts(storage: KeyValueStore, userId?: string) {
  /** Projects whose stored draft can be written over. */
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

  const isDeleted = (id: string) =>
    userId !== undefined && storage.getItem(storageKeys.deletedWork(userId, id)) !== null

  return {
    isDeleted,
    areSame: (a: PlainRecord, b: PlainRecord) => textOf(a) === textOf(b),

    /** The project with this machine's draft, which wins over the cloud's. */
    withLocalDraft(project: CreationProject): CreationProject {
      const stored = parseStoredDraft(storage.getItem(storageKeys.projectDraft(userId, project.id)))
      return stored.state === 'read' ? { ...project, draft: stored.draft } : project
    },

    /** Fails with a sentence for the user when there is no room. */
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
        // The project opens without it; only the order of the others is less exact after the next start.
      }
    },
  }
}
