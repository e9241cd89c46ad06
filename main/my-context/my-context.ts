import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { type AccountScope, accountScope, type SnapshotSource } from '#common/account.ts'
import type { MyContextDocument } from '#common/bridge/records.ts'
import { isId, isRecord } from '#common/checks.ts'
import { type CloudRequest, isCloudError } from '#common/cloud/exchange.ts'
import { isContextCategoryId } from '#common/context-categories.ts'
import { Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'
import type { CloudClient } from '../cloud/index.ts'
import { contextDocument, legacyContext } from './document.ts'

const isMissing = (answer: unknown) => isCloudError(answer) && answer.cloudError.status === 404

/** What the user has told about the business. The cloud keeps it; every operation answers the whole document. */
export function createMyContext({
  root,
  snapshot,
  request,
}: {
  /** Earlier versions left a file here that names the persona in use; nothing is written any more. */
  root: string
  snapshot: SnapshotSource
  request: CloudClient['request']
}) {
  const inOrder = serialQueue()

  type Ask = (input: CloudRequest) => Promise<unknown>

  /** Queues work for the account that is signed in now; it never reaches the next one's data. */
  async function forAccount<T>(work: (ask: Ask, account: AccountScope) => Promise<T>): Promise<T> {
    if (!snapshot()?.user) throw new Failure('请先登录Morvia账号')
    const account = accountScope(snapshot, '账号已变化，请重新读取上下文')
    const ask: Ask = async input => {
      account.check()
      const answer = await request(input, { ownerId: account.ownerId, generation: account.generation })
      account.check()
      return answer
    }
    return inOrder(() => work(ask, account))
  }

  async function formerPersona(account: AccountScope): Promise<string | null> {
    account.check()
    const name = createHash('sha256').update(account.ownerId).digest('hex')
    const upkeep = { name: '当前人设的记录', parse: parseRecord, anew: '会使用第一个人设的资料' }
    const pointer = await storedFile(join(root, `${name}.json`), upkeep).read()
    account.check()
    return isId(pointer?.activeId) ? pointer.activeId : null
  }

  async function olderData(ask: Ask, personaId: string | null): Promise<MyContextDocument> {
    const personas = await ask({ method: 'GET', path: '/v1/personas' })
    const memory = await ask({ method: 'GET', path: '/v1/mentor/memory' })
    if (!isRecord(personas) || !Array.isArray(personas.items) || !isRecord(memory) || isCloudError(memory))
      throw new Failure('上下文读取失败，请重试')
    const profiles = personas.items.filter(isRecord)
    return legacyContext(profiles.find(({ id }) => id === personaId) ?? profiles[0], memory)
  }

  return {
    read: () =>
      forAccount(async (ask, account) => {
        const personaId = await formerPersona(account)
        const plain = { method: 'GET', path: '/v1/my-context' }
        let answer = await ask(personaId ? { ...plain, path: `${plain.path}?legacy_persona_id=${personaId}` } : plain)
        // The persona may be gone where the context itself isn't.
        if (personaId && isMissing(answer)) answer = await ask(plain)
        return isMissing(answer) ? olderData(ask, personaId) : contextDocument(answer)
      }),

    /** Replaces the values of one category. */
    async save(categoryId: unknown, values: unknown): Promise<MyContextDocument> {
      if (!isContextCategoryId(categoryId)) throw new Failure('上下文分类无效')
      const input = { method: 'PUT', path: `/v1/my-context/categories/${categoryId}`, body: { values } }
      return forAccount(async ask => contextDocument(await ask(input)))
    },

    /** Adds a category of the user's own; it comes last in the answer. */
    add: (title: unknown): Promise<MyContextDocument> =>
      forAccount(async ask =>
        contextDocument(await ask({ method: 'POST', path: '/v1/my-context/categories', body: { title } })),
      ),

    /** Settles when everything queued until now has, whatever the outcome. */
    whenIdle: inOrder.idle,
  }
}

export type MyContextStore = ReturnType<typeof createMyContext>
