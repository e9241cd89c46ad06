import { createMirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { roomyStorage, storageKeys } from '../../model/projects/storage.ts'
import { type CrashSafeStorage, createCrashSafeStorage, journalPrefix } from './crash-safe-storage.ts'

/** The drafts of all projects and users begin like this. */
const DRAFTS = storageKeys.projectDraft('').slice(0, -1)

/** What the journal's database holds, for as long as the page lives. */
function memoryStorage(): Storage {
  const values = new Map<string, string>()
  return {
    getItem: key => values.get(key) ?? null,
    setItem: (key, value) => void values.set(key, value),
    removeItem: key => void values.delete(key),
    clear: () => values.clear(),
    key: index => [...values.keys()][index] ?? null,
    get length() {
      return values.size
    },
  }
}

let opened: CrashSafeStorage | undefined

/** The page's storage for drafts and for what belongs to them; a page has one. */
export function draftStorage(): CrashSafeStorage {
  opened ??= createCrashSafeStorage(
    roomyStorage(localStorage),
    createMirroredStorage(journalPrefix, { storage: memoryStorage() }),
    key => key.startsWith(DRAFTS),
  )
  return opened
}
