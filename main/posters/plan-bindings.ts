import { join } from 'node:path'
import { isId, isKey, isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { privateFolder } from '#platform/node/index.ts'
import { parseRecord, type StoredFile, storedFile } from '#platform/node/stored-file.ts'
import type { Scope } from './scope.ts'

const itemsOf = (result: unknown): unknown =>
  isRecord(result) && isRecord(result.plan) ? result.plan.items : undefined

/**
 * Binds each plan to the conversation in which the user has confirmed it, so that an agent can't order it from another
 * one. One file per plan holds its `key` and `session_id`.
 */
export function createPlanBindings(folderOf: (ownerId: string) => string) {
  function fileOf({ account }: Scope, planId: unknown): StoredFile<PlainRecord> {
    if (!isId(planId)) throw new Failure('海报编号无效')
    return storedFile(join(folderOf(account.ownerId), `${planId}.json`), {
      name: '海报方案记录',
      parse: parseRecord,
      copy: 'same',
    })
  }

  async function read(scope: Scope, planId: unknown): Promise<PlainRecord> {
    const binding = await fileOf(scope, planId).read()
    if (!binding) throw new Failure('没有找到这个海报方案的记录，请重新准备方案')
    return binding
  }

  return {
    async bind(scope: Scope, planId: unknown, key: string): Promise<void> {
      const file = fileOf(scope, planId)
      await scope.during(() => privateFolder(folderOf(scope.account.ownerId)))
      await file.write(JSON.stringify({ key, session_id: scope.context.sessionId }))
    },

    /** Fails unless the plan is finished and was made in the caller's own conversation. */
    async check(scope: Scope, planId: unknown): Promise<void> {
      const { key, session_id } = await read(scope, planId)
      if (session_id !== scope.context.sessionId || !isKey(key)) throw new Failure('海报方案不属于当前对话')
      const plan = await scope.call('GET', `/v1/posters/plans/by-key/${key}`)
      const { status, result } = plan
      const items = itemsOf(result)
      if (status !== 'succeeded' || !Array.isArray(items) || items.length === 0)
        throw new Failure('原海报方案尚未完成，请查询原方案')
    },
  }
}

export type PlanBindings = ReturnType<typeof createPlanBindings>
