import { isKey } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { type MirroredStorage, pageStorage } from '#ui/kit/storage/mirrored-storage.ts'

export const notSaved = (cause: unknown) => new Failure('本地素材保存失败，请检查磁盘空间', { cause })

export type UploadKeys = ReturnType<typeof createUploadKeys>

/**
 * The keys of uploads that haven't ended yet, each under the name of what is uploaded: whoever sends the same again
 * sends it under the same key, so that the cloud recognises an upload whose answer was lost.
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
    /** The key to send this with. By the time it is answered, a kill can't take it any more. */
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
    /** Ends a key after a definite answer. One that can't be removed does no harm: the cloud knows it. */
    forget: (name: string, key: string): Promise<void> =>
      storage()
        .update(prefix + name, stored => (stored === key ? null : stored))
        .catch(() => {}),
  }
}

type Described = { kind: string; name: string; category?: string; brandId?: string }

/** The key for a file: one for each account, purpose, name and content. */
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
