import { readdir, readFile, rm, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import { isId } from '#common/checks.ts'
import type { LocalURL } from '#common/cloud/exchange.ts'
import { singleFlight } from '#common/queues.ts'
import { privateFolder, usableFile, writeAtomic } from '#platform/node/index.ts'
import type { DownloadHosts } from '../program/policy.ts'

/** A partial file that wasn't written for this long belongs to no running transfer. */
const ABANDONED_MS = 24 * 60 * 60 * 1000

/** What every cache is built from. */
export type CacheDependencies = {
  /** Contains one folder per account. */
  root: string
  snapshot: SnapshotSource
  localURL: LocalURL
  allowedHosts: DownloadHosts
  fetchMedia?: typeof fetch
}

/** One cache entry: its files are evicted together, the content first and the sidecar last. */
export type CacheEntry = { key: string; files: string[]; size: number; usedAt: number }

export type AccountFolder = ReturnType<ReturnType<typeof accountFolders>>

/** Opens the cache folder of an account. Its operations fail once that account's session has ended. */
export function accountFolders({
  root,
  snapshot,
  localURL,
}: Pick<CacheDependencies, 'root' | 'snapshot' | 'localURL'>) {
  const running = singleFlight()

  return (expected: Partial<SessionScope>) => {
    const ownerId = isId(expected.ownerId) ? expected.ownerId : ''
    const { check, generation } = accountScope(snapshot, '登录账号已变化', { ...expected, ownerId })
    const folder = join(root, ownerId)
    const at = (name: string) => join(folder, name)
    const flightOf = (key: string) => `${generation}:${ownerId}:${key}`

    /** The regular files of these names; none where the folder can't be read, which only delays eviction. */
    async function files(names: RegExp) {
      const found: { name: string; path: string; size: number; modifiedAt: number }[] = []
      for (const name of await readdir(folder).catch(() => [])) {
        const status = names.test(name) ? await usableFile(at(name)) : null
        if (status) found.push({ name, path: at(name), size: status.size, modifiedAt: status.mtimeMs })
      }
      return found
    }

    /** False when a file can't be deleted now: Windows holds on to one that is being played. */
    async function remove(paths: string[]): Promise<boolean> {
      for (const path of paths) {
        check()
        try {
          await rm(path, { force: true })
        } catch {
          return false
        }
      }
      return true
    }

    return {
      ownerId,
      check,
      at,
      files,
      create: () => privateFolder(folder),

      /** Single flight: joins the running work on this entry, or starts it. */
      once: <T>(key: string, work: () => Promise<T>) => running(flightOf(key), work),

      /** Writes a file in one step and returns its path. */
      async write(name: string, content: string | Uint8Array): Promise<string> {
        await privateFolder(folder)
        await writeAtomic(at(name), content, { check, suffix: 'part' })
        return at(name)
      },

      /** The first usable file of an entry, by extension. */
      async find(key: string, extensions: readonly string[], most: number): Promise<string | null> {
        for (const extension of extensions) {
          const path = at(`${key}.${extension}`)
          if (await usableFile(path, most)) return path
        }
        return null
      },

      /** The parsed sidecar of an entry; null when it can't be read, which counts as a cache miss. */
      async sidecar(key: string): Promise<unknown> {
        try {
          return JSON.parse(await readFile(at(`${key}.json`), 'utf8'))
        } catch {
          return null
        }
      },

      /** Marks a use by the sidecar's modification time. Touching the content would void its local URL. */
      async markUsed(key: string): Promise<void> {
        const now = new Date()
        await utimes(at(`${key}.json`), now, now).catch(() => {})
      },

      /** The URL under which the page may load a file; null when the file isn't usable any more. */
      async address(path: string, most: number): Promise<string | null> {
        const status = await usableFile(path, most)
        check()
        if (!status) return null
        const url = await localURL(path, status.size, { user: { id: ownerId }, generation })
        check()
        return url
      },

      /**
       * Evicts entries last used before `since`, then the least recently used ones until the rest fits into `most`
       * bytes. Spares the entry just added and those being fetched. Fails only when the account has changed.
       */
      async evict(entries: CacheEntry[], options: { added: string; most: number; since?: number }): Promise<void> {
        const { added, most, since = 0 } = options
        const parts = await files(/\.part$/)
        await remove(parts.filter(part => part.modifiedAt < Date.now() - ABANDONED_MS).map(part => part.path))

        let total = entries.reduce((sum, entry) => sum + entry.size, 0)
        for (const entry of entries.toSorted((a, b) => a.usedAt - b.usedAt)) {
          if (total <= most && entry.usedAt >= since) break
          if (entry.key === added || running.has(flightOf(entry.key))) continue
          if (await remove(entry.files)) total -= entry.size
        }
      },
    }
  }
}
