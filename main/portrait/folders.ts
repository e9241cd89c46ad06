import { randomUUID } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { privateFolder } from '#platform/node/index.ts'

/** A folder of its own for every copy and every run. They hold the user's videos, so none may be left behind. */
export function createWorkFolders(root: string) {
  // What lies here now was left by a kill. New folders wait until it is known, so that none of them counts as old.
  const leftBehind = readdir(root).catch(() => [])
  leftBehind.then(names => Promise.allSettled(names.map(name => remove(join(root, name)))))

  const remove = (folder: string) => rm(folder, { recursive: true, force: true })
  return {
    async make(): Promise<string> {
      await leftBehind
      return privateFolder(join(root, randomUUID()))
    },
    remove,
  }
}

export type WorkFolders = ReturnType<typeof createWorkFolders>
