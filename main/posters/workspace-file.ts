import { join } from 'node:path'
import { isId, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { privateFolder, readTextIfExists, writeAtomic } from '#platform/node/index.ts'
import type { Scope } from './scope.ts'

const MOST_BYTES = 80 * 1024 * 1024
const MOST_ASSETS = 1000

/** What is to be forgotten: the jobs of a project, and posters by their assets. */
type Forgotten = { projectId: string; assetIds: ReadonlySet<unknown> }

/** The value without what is forgotten; undefined when nothing of it is left. */
export function prune(value: unknown, forgotten: Forgotten): unknown {
  if (Array.isArray(value)) return value.map(entry => prune(entry, forgotten)).filter(entry => entry !== undefined)
  if (!isRecord(value)) return value
  if (value.job_id === forgotten.projectId || forgotten.assetIds.has(value.artifact_id)) return undefined

  const entries = Object.entries(value).map(([name, entry]) => [name, prune(entry, forgotten)] as const)
  const kept = Object.fromEntries(entries.filter(([, entry]) => entry !== undefined))
  const { items, job } = kept
  if (Array.isArray(items) && items.length === 0) return undefined
  if (value.job !== undefined && job === undefined) return undefined
  if (!isRecord(job) || !Array.isArray(job.items)) return kept
  return { ...kept, first: job.items[0], count: job.items.length }
}

/** The poster workspace as its page last left it, one file an account. */
export function createWorkspaceFile(folderOf: (ownerId: string) => string) {
  const fileOf = ({ account }: Scope) => join(folderOf(account.ownerId), 'workspace.json')
  const read = (scope: Scope) => scope.during(() => readTextIfExists(fileOf(scope)))

  async function write(scope: Scope, text: string): Promise<void> {
    await scope.during(() => privateFolder(folderOf(scope.account.ownerId)))
    await writeAtomic(fileOf(scope), text, { check: scope.check })
  }

  return {
    async load(scope: Scope): Promise<unknown> {
      const text = await read(scope)
      return text === null ? null : JSON.parse(text)
    },

    async save(scope: Scope, state: unknown) {
      const text = JSON.stringify(state ?? null)
      if (text === 'null' || Buffer.byteLength(text) > MOST_BYTES) throw new Failure('海报工作区过大，请减少附加图片')
      await write(scope, text)
      return { saved: true }
    },

    async removeWork(scope: Scope, projectId: unknown, assetIds: unknown) {
      if (!Array.isArray(assetIds) || assetIds.length > MOST_ASSETS) throw new Failure('海报清理参数无效')
      if (!isId(projectId) || !assetIds.every(isId)) throw new Failure('海报编号无效')
      const text = await read(scope)
      if (text === null) return { removed: true }
      const left = prune(JSON.parse(text), { projectId, assetIds: new Set(assetIds) })
      await write(scope, JSON.stringify(left ?? null))
      return { removed: true }
    },
  }
}
