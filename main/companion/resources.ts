import { accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import { type CloudRequest, isCloudError } from '#common/cloud/exchange.ts'
import { Failure } from '#common/failure.ts'
import type { CloudClient } from '../cloud/index.ts'

/** Looks up the mentor's knowledge and rules for the agent host, as the account that the host was started for. */
export type MentorResources = (operation: 'prepare' | 'search', text: string, scope: SessionScope) => Promise<unknown>

export function createMentorResources({
  snapshot,
  request,
}: {
  snapshot: SnapshotSource
  request: CloudClient['request']
}): MentorResources {
  return async (operation, text, scope) => {
    const account = accountScope(snapshot, '登录账号已变化', scope)
    const { ownerId, generation } = account

    async function ask(input: CloudRequest): Promise<unknown> {
      account.check()
      const answer = await request(input, { ownerId, generation })
      account.check()
      if (isCloudError(answer)) throw new Failure(answer.cloudError.message)
      return answer
    }

    if (operation === 'search') {
      if (!text.trim()) return { status: 'available', mode: 'none', items: [] }
      return ask({ method: 'POST', path: '/v1/mentor/knowledge/search', body: { text } })
    }
    if (operation === 'prepare') {
      const config = await ask({ method: 'GET', path: '/v1/mentor/agent-config' })
      // Knowledge comes through its own tool only, when the mentor asks for it.
      return { config, knowledge: { status: 'not_searched', items: [] } }
    }
    throw new Failure('导师资源请求无效')
  }
}
