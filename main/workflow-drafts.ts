import { join } from 'node:path'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { privateFolder } from '#platform/node/index.ts'
import { storedFile } from '#platform/node/stored-file.ts'
import { sha256 } from './sha256.ts'

const MAX_DRAFT_BYTES = 10 * 1024 * 1024

/** Drafts of work without a cloud project, one file per account. Their content is opaque to the main process. */
export function createWorkflowDrafts(directory: string) {
  const pending = new Map<string, Promise<void>>()
  /**
   * Files that couldn't be read when the page asked. Its next draft doesn't contain their work, so they are kept as
   * damaged.
   */
  const unread = new Set<string>()

  function fileFor(ownerId: unknown): string {
    if (typeof ownerId !== 'string' || ownerId === '' || ownerId.length > 160) throw new Error('账号无效')
    return join(directory, `${sha256(ownerId)}.json`)
  }

  async function replace(file: string, text: string) {
    await privateFolder(directory)
    await draftFile(file)
      .read()
      .catch(() => unread.add(file))
    await draftFile(file).write(text, { damaged: unread.has(file) })
    unread.delete(file)
  }

  return {
    /** The stored draft, or null where this account has none. */
    async read(ownerId: string): Promise<PlainRecord | null> {
      const file = fileFor(ownerId)
      try {
        await pending.get(file)
        return await draftFile(file).read()
      } catch (error) {
        unread.add(file)
        throw error
      }
    },

    /** Resolves once the draft is on disk; the last call wins. */
    async write(ownerId: string, value: unknown): Promise<void> {
      const file = fileFor(ownerId)
      const text = JSON.stringify(asDraft(value))
      if (Buffer.byteLength(text) > MAX_DRAFT_BYTES) throw new Error('工作草稿过大')

      const before = pending.get(file) ?? Promise.resolve()
      const writing = before.catch(() => {}).then(() => replace(file, text))
      pending.set(file, writing)
      try {
        await writing
      } finally {
        if (pending.get(file) === writing) pending.delete(file)
      }
    },

    /** Resolves when every write pending now has settled, whatever the outcome. */
    async whenIdle(): Promise<void> {
      await Promise.allSettled([...pending.values()])
    },
  }
}

function asDraft(value: unknown): PlainRecord {
  if (!isRecord(value)) throw new Error('工作草稿格式无效')
  return value
}

const draftFile = (path: string) =>
  storedFile(path, {
    name: '未完成的草稿',
    parse: text => asDraft(JSON.parse(text)),
    copy: 'previous',
    anew: '只能重新开始',
  })
