import { randomUUID } from 'node:crypto'
import { lstat, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { privateFolder } from '#platform/node/index.ts'

/** Temporary folders, one for each copy and run. They hold the user's videos, so leftovers are always deleted. */
export function createWorkFolders(root: string) {
  // Folders that exist at the start were left by a killed program. New ones are created after they are listed, so that
  // none counts as old.
  const leftovers = readdir(root).catch(() => [])
  leftovers.then(names => Promise.allSettled(names.map(name => remove(join(root, name)))))

  const remove = (folder: string) => rm(folder, { recursive: true, force: true })
  return {
    async make(): Promise<string> {
      await leftovers
      return privateFolder(join(root, randomUUID()))
    },
    remove,
  }
}

export type WorkFolders = ReturnType<typeof createWorkFolders>

/** The number of copies kept for later previews. */
const KEPT = 3

/** A video that may be processed, for the account and session that it was added by. */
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

    /** Writes a copy of a cloud video into its own folder. When `check` fails, the folder is deleted. */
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

    /** Deletes the oldest copies that are no longer needed. */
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

    /** Removes all sources and returns the folders of their copies. */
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
