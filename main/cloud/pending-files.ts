import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '#common/checks.ts'
import type { PendingRequest, PendingStore } from '#common/send-once.ts'
import { privateFolder, readTextIfExists, writeAtomic } from '#platform/node/index.ts'

/** Pending requests as one small file each, for work of the main process. */
export function filePendingStore(folder: string): PendingStore {
  const fileOf = (slot: string) => join(folder, `${createHash('sha256').update(slot).digest('hex')}.json`)
  return {
    async read(slot) {
      const text = await readTextIfExists(fileOf(slot))
      if (text === null) return null
      const entry: unknown = JSON.parse(text)
      // Taken for no entry, it would let the same thing be ordered a second time.
      if (!isRecord(entry) || typeof entry.key !== 'string' || typeof entry.body !== 'string')
        throw new Error('原请求记录无法读取')
      return entry as PendingRequest
    },
    async write(slot, entry) {
      await privateFolder(folder)
      await writeAtomic(fileOf(slot), JSON.stringify(entry))
    },
    remove: slot => rm(fileOf(slot), { force: true }),
  }
}
