/*
 * Keeps one JSON file per slot in a folder. The SHA-256 of the slot names the file, so a slot of
 * any length or characters gives a valid name.
 */
import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { hasExactly } from '#common/checks.ts'
import type { PendingRequest, PendingStore } from '#common/send-once.ts'
import { privateFolder, readTextIfExists, writeAtomic } from './files.ts'

/** Pending requests as one small file each, for work of the main process. */
export function filePendingStore(folder: string): PendingStore {
  const fileOf = (slot: string) => join(folder, `${createHash('sha256').update(slot).digest('hex')}.json`)
  return {
    async read(slot) {
      const text = await readTextIfExists(fileOf(slot))
      if (text === null) return null
      const entry: unknown = JSON.parse(text)
      // An entry with other fields counts as absent, but text that isn't JSON makes the read
      // reject.
      return hasExactly(entry, ['key', 'body', 'at']) ? (entry as PendingRequest) : null
    },
    async write(slot, entry) {
      await privateFolder(folder)
      await writeAtomic(fileOf(slot), JSON.stringify(entry))
    },
    remove: slot => rm(fileOf(slot), { force: true }),
  }
}
