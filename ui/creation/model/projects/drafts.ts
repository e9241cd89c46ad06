import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { type KeyValueStore, storageKeys, textWithoutMediaUrls } from './storage.ts'

/** A project's draft on this machine. `unread`: there is one, but this program can't read it. */
type StoredDraft = { state: 'none' } | { state: 'read'; draft: PlainRecord } | { state: 'unread' }

export function parseStoredDraft(text: string | null): StoredDraft {
  if (text === null) return { state: 'none' }
  try {
    const stored: unknown = JSON.parse(text)
    const known = isRecord(stored) && (stored.schema === 1 || stored.schema === 2)
    return known && isRecord(stored.draft) ? { state: 'read', draft: stored.draft } : { state: 'unread' }
  } catch {
    return { state: 'unread' }
  }
}

export const draftText = (draft: PlainRecord) => textWithoutMediaUrls({ schema: 2, draft })

/** The stored draft of a project, if there is one. Fails when it can't be read. */
export function readProjectDraft(
  storage: Pick<KeyValueStore, 'getItem'>,
  userId: string,
  projectId: string,
): PlainRecord | undefined {
  const stored = parseStoredDraft(storage.getItem(storageKeys.projectDraft(userId, projectId)))
  if (stored.state === 'unread') throw new Error('原工程草稿无法读取，请保留原记录后重试')
  return stored.state === 'read' ? stored.draft : undefined
}

/** Stores the first draft of a new project. An existing one stays. */
export function seedProjectDraft(
  storage: Pick<KeyValueStore, 'getItem' | 'setItem'>,
  userId: string,
  projectId: string,
  draft: PlainRecord,
): void {
  if (readProjectDraft(storage, userId, projectId) === undefined)
    storage.setItem(storageKeys.projectDraft(userId, projectId), draftText(draft))
}

/** The projects that have a draft on this machine. */
export function draftedProjects(storage: KeyValueStore, userId: string): string[] {
  const prefix = storageKeys.projectDraft(userId)
  return Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')
    .filter(key => key.startsWith(prefix))
    .map(key => key.slice(prefix.length))
}

/** How many projects are remembered in the order of their use. */
const MOST_RECENT = 200

const recentProjects = (storage: KeyValueStore, userId?: string): string[] =>
  storage.getItem(storageKeys.recentProjects(userId))?.split(',') ?? []

/** The stored order of projects after opening this one. */
export const recentProjectsText = (storage: KeyValueStore, userId: string | undefined, opened: string): string =>
  [...new Set([opened, ...recentProjects(storage, userId)])].slice(0, MOST_RECENT).join(',')

/** The ids of this machine's projects, most recently opened first. */
export function knownProjects(storage: KeyValueStore, userId: string): string[] {
  const selected = storage.getItem(storageKeys.selectedProject(userId)) ?? ''
  const drafted = draftedProjects(storage, userId)
  const recent = recentProjects(storage, userId).filter(id => drafted.includes(id))
  const isThere = (id: string) => isId(id) && storage.getItem(storageKeys.deletedWork(userId, id)) === null
  return [...new Set([selected, ...recent, ...drafted])].filter(isThere)
}
