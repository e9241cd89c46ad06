import { lstat, mkdir, mkdtemp, open, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/** The bytes of a file, or the names in a folder with the id (inode and creation time) of each entry. */
type Content = Buffer | Map<string, string>

async function idOf(path: string): Promise<string> {
  const { ino, birthtimeNs } = await lstat(path, { bigint: true })
  return `${ino}:${birthtimeNs}`
}

async function contentOf(path: string): Promise<Content> {
  if (!(await lstat(path)).isDirectory()) return readFile(path)
  const names = await readdir(path)
  return new Map(await Promise.all(names.map(async name => [name, await idOf(join(path, name))] as const)))
}

/**
 * Simulates a disk that loses unflushed data in a power cut: a file keeps the content of its last fsync, a folder the
 * names of its own. `cut` writes what would be left now into a new folder and returns its path. Only flushes that this
 * process makes through a FileHandle are seen.
 */
export async function forgetfulDisk() {
  const place = await mkdtemp(join(tmpdir(), 'disk-'))
  const root = join(place, 'now')
  await mkdir(root)
  const rootId = await idOf(root)
  const flushed = new Map<string, Content>()
  let cuts = 0

  async function pathOf(id: string, folder = root): Promise<string | null> {
    if (id === rootId) return root
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name)
      if ((await idOf(path).catch(() => null)) === id) return path
      const inside = entry.isDirectory() ? await pathOf(id, path) : null
      if (inside) return inside
    }
    return null
  }

  const probe = await open(place)
  const prototype = Object.getPrototypeOf(probe)
  await probe.close()
  const { sync, datasync } = prototype
  const remembering = (flush: typeof sync) =>
    async function (this: typeof probe) {
      const { ino, birthtimeNs } = await this.stat({ bigint: true })
      const id = `${ino}:${birthtimeNs}`
      const path = await pathOf(id)
      // Read before the flush: it may not include what is written meanwhile.
      const content = path && (await contentOf(path))
      await flush.call(this)
      if (content) flushed.set(id, content)
    }
  Object.assign(prototype, { sync: remembering(sync), datasync: remembering(datasync) })
  onTestFinished(async () => {
    Object.assign(prototype, { sync, datasync })
    await rm(place, { recursive: true, force: true })
  })

  async function layOut(id: string, path: string): Promise<void> {
    const content = flushed.get(id)
    if (!(content instanceof Map)) return writeFile(path, content ?? '')
    await mkdir(path)
    for (const [name, inside] of content) await layOut(inside, join(path, name))
  }

  return {
    root,
    async cut(): Promise<string> {
      const left = join(place, `left-${++cuts}`)
      if (!flushed.has(rootId)) flushed.set(rootId, new Map())
      await layOut(rootId, left)
      return left
    },
  }
}
