/*
 * Keeps API keys in one JSON file, each under a reference. resolve gives the key to code in the
 * host, while describe reports only whether there is one.
 */
import { serialQueue } from '#common/queues.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'
import type { HostServices } from '../contract.ts'
import { RemoteError } from '../remote.ts'

const LONGEST_KEY = 4096

/** Keys of the user's own, in a file that only its owner can read. No page ever gets one back. */
export function createCredentials(path: string): HostServices['credentials'] {
  // set reads the whole record and writes it back; two at once could lose a key.
  const inOrder = serialQueue()
  const file = storedFile(path, {
    name: '自己的 API key',
    parse: parseRecord,
    copy: 'same',
    anew: '需要重新填写',
  })
  const read = async () => (await file.read()) ?? {}
  async function resolve(ref: string): Promise<string | undefined> {
    const stored = await read()
    // Without the own-property check, a reference such as constructor would find an inherited
    // member.
    const key = Object.hasOwn(stored, ref) ? stored[ref] : undefined
    return typeof key === 'string' && key ? key : undefined
  }
  return {
    resolve,
    describe: async ref => ({ configured: (await resolve(ref)) !== undefined }),
    set: (ref, key) =>
      inOrder(async () => {
        if (!/^[\w.-]{1,80}$/.test(ref) || key.length > LONGEST_KEY)
          throw new RemoteError('credential/invalid', 'API key 无效')
        const { [ref]: _, ...others } = await read()
        // A blank key removes the entry; " abc " is stored as "abc".
        await file.write(JSON.stringify(key.trim() ? { ...others, [ref]: key.trim() } : others))
      }),
  }
}
