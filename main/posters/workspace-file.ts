import { join } from 'node:path'
import { isId, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { privateFolder } from '#platform/node/index.ts'
import { storedFile } from '#platform/node/stored-file.ts'
import type { Scope } from './scope.ts'

const MOST_BYTES = 80 * 1024 * 1024
const MOST_ASSETS = 1000

/** What is removed: the jobs of a project, and posters by their asset ids. */
type Forgotten = { projectId: string; assetIds: ReadonlySet<unknown> }

/** The value without the removed entries; undefined when nothing is left of it. */
function prune(value: unknown, forgotten: Forgotten): unknown {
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

/** The poster workspace as its page last left it, one file per account. */
export function createWorkspaceFile(folderOf: (ownerId: string) => string) {
  const fileOf = ({ account }: Scope) =>
    storedFile<unknown>(join(folderOf(account.ownerId), 'workspace.json'), {
      name: '海报工作区',
      parse: JSON.parse,
      copy: 'previous',
      anew: '只能重新开始',
    })
  /** The accounts whose files were read: a page must not overwrite work that it has never loaded. */
  const opened = new Set<string>()
  const load = (scope: Scope) =>
    scope.during(async () => {
      const state = await fileOf(scope).read()
      opened.add(scope.account.ownerId)
      return state
    })

  async function write(scope: Scope, text: string): Promise<void> {
    if (!opened.has(scope.account.ownerId)) await load(scope)
    await scope.during(() => privateFolder(folderOf(scope.account.ownerId)))
    await fileOf(scope).write(text, { check: scope.check })
  }

  return {
    load,

    async save(scope: Scope, state: unknown) {
      const text = JSON.stringify(state ?? null)
      if (text === 'null' || Buffer.byteLength(text) > MOST_BYTES) throw new Failure('海报工作区过大，请减少附加图片')
      await write(scope, text)
      return { saved: true }
    },

    async removeWork(scope: Scope, projectId: unknown, assetIds: unknown) {
      if (!Array.isArray(assetIds) || assetIds.length > MOST_ASSETS) throw new Failure('海报清理参数无效')
      if (!isId(projectId) || !assetIds.every(isId)) throw new Failure('海报编号无效')
      const state = await load(scope)
      if (state === null) return { removed: true }
      const left = prune(state, { projectId, assetIds: new Set(assetIds) })
      await write(scope, JSON.stringify(left ?? null))
      return { removed: true }
    },
  }
}
