import { randomUUID } from 'node:crypto'
import { lstat, readdir, rm, writeFile } from 'node:fs/promises'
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

/** How many copies stay at hand for later previews. */
const KEPT = 3

/** A video that may be worked on, by the account and session that brought it. */
export type PortraitSource = {
  id: string
  owner: string
  file: string
  size: number
  mtime: number
  name: string
  /** A copy of this cloud video, in a folder of its own; a file that the user chose stays where it is. */
  copy?: { assetId: string; folder: string }
}

export function createSources(folders: WorkFolders) {
  let sources = new Map<string, PortraitSource>()

  async function add(source: Omit<PortraitSource, 'id' | 'size' | 'mtime'>): Promise<PortraitSource> {
    const { size, mtimeMs } = await lstat(source.file)
    const added = { ...source, id: randomUUID(), size, mtime: mtimeMs }
    sources.set(added.id, added)
    return added
  }

  return {
    add,

    /** Writes a cloud video into a folder of its own. `check` runs before it counts; its failure leaves nothing. */
    async keepCopy(
      { owner, name, assetId }: { owner: string; name: string; assetId: string },
      bytes: Uint8Array,
      check: () => void,
    ): Promise<PortraitSource> {
      const folder = await folders.make()
      try {
        const file = join(folder, 'source.mp4')
        await writeFile(file, bytes, { flag: 'wx', mode: 0o600 })
        check()
        const source = await add({ owner, name, file, copy: { assetId, folder } })
        try {
          check()
        } catch (error) {
          sources.delete(source.id)
          throw error
        }
        return source
      } catch (error) {
        await folders.remove(folder)
        throw error
      }
    },

    of(id: unknown, owner: string): PortraitSource {
      const source = typeof id === 'string' ? sources.get(id) : undefined
      if (source?.owner !== owner) throw new Error('请重新选择当前账号的素材')
      return source
    },

    copyOf: (assetId: string, owner: string): PortraitSource | undefined =>
      [...sources.values()].find(source => source.owner === owner && source.copy?.assetId === assetId),

    /** Lets go of the oldest copies that nothing needs. */
    async prune(isNeeded: (id: string) => boolean): Promise<void> {
      for (const { id, copy } of [...sources.values()]) {
        if (sources.size <= KEPT) return
        if (!copy || isNeeded(id)) continue
        const removed = await folders.remove(copy.folder).then(
          () => true,
          () => false,
        )
        if (removed) sources.delete(id)
      }
    },

    /** Forgets all and answers the folders of the copies. */
    clear(): string[] {
      const dropped = [...sources.values()]
      sources = new Map()
      return dropped.flatMap(({ copy }) => copy?.folder ?? [])
    },
  }
}

/** Fails unless the file is the one that was registered. */
export async function checkUnchanged({ file, size, mtime }: PortraitSource): Promise<void> {
  const status = await lstat(file).catch(() => null)
  if (!status?.isFile() || status.size !== size || status.mtimeMs !== mtime)
    throw new Error('原片已改变，请重新选择素材')
}
