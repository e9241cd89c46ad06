import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { isRecord } from '#common/checks.ts'
import type { PendingRequest, PendingStore } from '#common/send-once.ts'
import { privateFolder } from '#platform/node/index.ts'
import { storedFile } from '#platform/node/stored-file.ts'

function parse(text: string): PendingRequest {
  const entry: unknown = JSON.parse(text)
  // Taken for no entry, it would let the same thing be ordered a second time.
  if (!isRecord(entry) || typeof entry.key !== 'string' || typeof entry.body !== 'string')
    throw new Error('Not a pending request')
  return entry as PendingRequest
}

/** Pending requests as one small file each, with its copy, for work of the main process. */
export function filePendingStore(folder: string): PendingStore {
  const fileOf = (slot: string) =>
    storedFile(join(folder, `${createHash('sha256').update(slot).digest('hex')}.json`), {
      name: '原请求记录',
      parse,
      copy: 'same',
      closed: '原请求记录无法读取',
    })
  return {
    read: slot => fileOf(slot).read(),
    async write(slot, entry) {
      await privateFolder(folder)
      await fileOf(slot).write(JSON.stringify(entry))
    },
    remove: slot => fileOf(slot).remove(),
  }
}
