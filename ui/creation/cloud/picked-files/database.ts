import type { SessionScope } from '#common/account.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { Failure } from '#common/failure.ts'
import { notSaved } from '../upload-keys.ts'

/** A picked file with everything that is known about it. */
export type DeferredMediaRecord = {
  /** Who picked it. */
  owner: SessionScope['ownerId']
  asset: LibraryAsset
  file: Blob
  /** The key of its one upload. */
  uploadKey: string
  /** What the cloud has made of it. */
  uploaded?: { id: string }
}

export type DeferredMediaStore = {
  get(id: string): Promise<DeferredMediaRecord | undefined>
  put(record: DeferredMediaRecord): Promise<void>
  remove(id: string): Promise<void>
  list(): Promise<DeferredMediaRecord[]>
}

const TABLE = 'files'

/** The picked files of all accounts on this machine. The database opens with the first operation. */
export function openDeferredMediaDatabase(databases: IDBFactory = indexedDB): DeferredMediaStore {
  let opening: Promise<IDBDatabase> | undefined

  const open = () =>
    new Promise<IDBDatabase>((resolve, reject) => {
      const request = databases.open('morvia-local-creation-media', 1)
      request.onupgradeneeded = () => request.result.createObjectStore(TABLE, { keyPath: 'asset.id' })
      request.onsuccess = () => resolve(request.result)
      request.onerror = () => reject(new Failure('无法保存本地素材，请检查磁盘空间', { cause: request.error }))
    })

  async function run<Result>(
    mode: IDBTransactionMode,
    work: (files: IDBObjectStore) => IDBRequest<Result>,
  ): Promise<Result> {
    opening ??= open().catch(error => {
      // The user may have made room by the next time.
      opening = undefined
      throw error
    })
    const database = await opening
    return new Promise((resolve, reject) => {
      // A file that is picked is shown as kept, so it must outlast a kill.
      const transaction = database.transaction(TABLE, mode, { durability: 'strict' })
      const request = work(transaction.objectStore(TABLE))
      transaction.oncomplete = () => resolve(request.result)
      transaction.onerror = transaction.onabort = () => reject(notSaved(transaction.error))
    })
  }

  return {
    get: id => run('readonly', files => files.get(id)),
    put: async record => void (await run('readwrite', files => files.put(record))),
    remove: id => run('readwrite', files => files.delete(id)),
    list: () => run('readonly', files => files.getAll()),
  }
}
