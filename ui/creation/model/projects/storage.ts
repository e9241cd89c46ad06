import { isId } from '#common/checks.ts'

/** The part of the page's storage that is used here. */
export type KeyValueStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>

/** The owner part of storage keys: the user, with the project if there is one. */
export const ownerScope = (userId: string, projectId?: string) => (projectId ? `${userId}:${projectId}` : userId)

/** The storage keys of projects and their orders. Without a user they belong to the signed-out preview. */
export const storageKeys = {
  projectDraft: (userId = 'preview', projectId = '') => `morvia-project-draft:v1:${userId}:${projectId}`,
  /** The backup of an unreadable draft. */
  unreadDraft: (userId = 'preview', projectId = '') => `morvia-unread-draft:v1:${userId}:${projectId}`,
  selectedProject: (userId = 'preview') => `morvia-creation-selected:v1:${userId}`,
  /** The ids of the projects, most recently opened first. */
  recentProjects: (userId = 'preview') => `morvia-creation-recent:v1:${userId}`,
  projectsMigrated: (userId = 'preview') => `morvia-local-projects-migrated:v1:${userId}`,
  deletedWork: (userId: string, projectId: string) => `morvia-work-deleted:v1:${userId}:${projectId}`,
  cleanup: (userId: string) => `morvia-work-cleanup:v1:${userId}`,
  voiceSync: (userId: string) => `morvia-voice-sync:v1:${userId}`,
  coverCatalog: (userId: string) => `morvia-cover-catalog:v1:${userId}`,
  packagingCatalog: (userId: string) => `morvia-packaging-catalog:v1:${userId}`,
  brandCatalog: (userId: string) => `morvia-brand-catalog:v1:${userId}`,
  videoRetry: (userId: string, jobId: string) => `morvia-video-retry:${userId}:${jobId}`,
  /** The ones below belong to an `ownerScope`. */
  generation: (owner: string, kind: string) => `dovrel-single-generation:v1:${owner}:${kind}`,
  quickVideo: (owner: string) => `dovrel-quick-video:v1:${owner}`,
  voicePreview: (owner: string) => `morvia-voice-preview:v1:${owner}`,
  titleRequest: (owner: string) => `dovrel-title-request:v1:${owner}`,
}

/** The workflow outside the desktop, and the one that belongs to no project. */
export const workflowBrowserKey = (userId = 'preview', projectId?: string) =>
  `dovrel-agent-cloud:v1:${ownerScope(userId, projectId)}`

/** Caches that can be loaded from the cloud again. */
const caches = [storageKeys.coverCatalog(''), storageKeys.packagingCatalog(''), storageKeys.brandCatalog('')]

/** The page's storage; when it is full, the cached catalogues are evicted. */
export function roomyStorage(storage: KeyValueStore): KeyValueStore {
  function makeRoom(): boolean {
    const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')
    const dropped = keys.filter(key => caches.some(cache => key.startsWith(cache)))
    for (const key of dropped) storage.removeItem(key)
    return dropped.length > 0
  }
  return {
    getItem: key => storage.getItem(key),
    removeItem: key => storage.removeItem(key),
    key: index => storage.key(index),
    get length() {
      return storage.length
    },
    setItem(key, value) {
      try {
        storage.setItem(key, value)
      } catch (error) {
        if (!makeRoom()) throw error
        storage.setItem(key, value)
      }
    },
  }
}

const textOmitting =
  (...names: readonly string[]) =>
  (value: unknown): string =>
    JSON.stringify(value, (name, member) => (names.includes(name) ? undefined : member))

/** The JSON of a draft for storing and comparing, without the URLs of media, which expire. */
export const textWithoutMediaUrls = textOmitting('url', 'dataUrl')
export const stripMediaUrls = <Value>(value: Value): Value => JSON.parse(textWithoutMediaUrls(value))

const textWithoutDataUrls = textOmitting('dataUrl')
/** The workflow as it is stored. */
export const withoutDataUrls = <Value>(value: Value): Value => JSON.parse(textWithoutDataUrls(value))

/** All ids of cloud records anywhere in a value. */
export function collectHexIds(value: unknown, found = new Set<string>()): Set<string> {
  if (isId(value)) found.add(value)
  else if (typeof value === 'object' && value !== null)
    for (const member of Object.values(value)) collectHexIds(member, found)
  return found
}
