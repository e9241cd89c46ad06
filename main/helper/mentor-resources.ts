import { accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import { Failure } from '#common/failure.ts'
import { accountCaller } from '../cloud/account-caller.ts'
import type { CloudClient } from '../cloud/index.ts'

/** Fetches the mentor's knowledge and rules for the agent host, as the account that the host was started for. */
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
    const call = accountCaller(request, account, ({ message }) => new Failure(message))

    if (operation === 'search') {
      if (!text.trim()) return { status: 'available', mode: 'none', items: [] }
      return call('POST', '/v1/mentor/knowledge/search', { text })
    }
    if (operation === 'prepare') {
      const config = await call('GET', '/v1/mentor/agent-config')
      // Knowledge is left out: the mentor searches it with its own tool.
      return { config, knowledge: { status: 'not_searched', items: [] } }
    }
    throw new Failure('导师资源请求无效')
  }
}
