import { isKey } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { type MirroredStorage, pageStorage } from '#ui/kit/storage/mirrored-storage.ts'

export const notSaved = (cause: unknown) => new Failure('本地素材保存失败，请检查磁盘空间', { cause })

export type UploadKeys = ReturnType<typeof createUploadKeys>

/**
 * Stored idempotency keys of unfinished uploads, each under a name for its content: a retry of the same upload uses
 * the same key, so that the cloud recognises an upload whose answer was lost.
 */
export function createUploadKeys(prefix: string, storage: () => MirroredStorage = () => pageStorage(prefix)) {
  async function find(name: string): Promise<string | null> {
    try {
      await storage().ready
      const key = storage().get(prefix + name)
      return isKey(key) ? key : null
    } catch (error) {
      throw notSaved(error)
    }
  }
  return {
    find,
    /** The stored key, or a new one. Resolves once the key would survive a crash. */
    async claim(name: string): Promise<string> {
      let key = ''
      const choose = (stored: string | null) => {
        key = isKey(stored) ? stored : crypto.randomUUID()
        return key
      }
      try {
        await storage().update(prefix + name, choose)
      } catch (error) {
        throw notSaved(error)
      }
      return key
    },
    /** Removes a key after a definite answer. A failed removal does no harm: the cloud knows the key. */
    forget: (name: string, key: string): Promise<void> =>
      storage()
        .update(prefix + name, stored => (stored === key ? null : stored))
        .catch(() => {}),
  }
}

type Described = { kind: string; name: string; category?: string; brandId?: string }

/** The key for a file, derived from account, kind, name and content. */
export async function assetUploadKey(
  keys: UploadKeys,
  ownerId: string,
  { kind, name, category, brandId }: Described,
  bytes: Uint8Array<ArrayBuffer>,
) {
  const identity = [ownerId, kind, name.trim(), category ?? null, brandId ?? null, await sha256Hex(bytes)]
  const place = await sha256Hex(new TextEncoder().encode(JSON.stringify(identity)))
  const key = await keys.claim(place)
  return { key, forget: () => keys.forget(place, key) }
}
