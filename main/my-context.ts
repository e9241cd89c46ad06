import { join } from 'node:path'
import { type AccountScope, accountScope, type SnapshotSource } from '#common/account.ts'
import type { MyContextDocument } from '#common/bridge/records.ts'
import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import type { CallerOf, CloudRequests } from '#common/cloud/contract.ts'
import { lacksService } from '#common/cloud/exchange.ts'
import {
  contextCategories,
  contextFieldsOf,
  isContextCategoryId,
  MAX_CATEGORY_TITLE,
  presetCategory,
} from '#common/context-categories.ts'
import { Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'
import { accountCaller, refusal } from './cloud/account-caller.ts'
import type { CloudClient } from './cloud/index.ts'
import { sha256 } from './sha256.ts'

/** Truncates to `most` code units without splitting a surrogate pair. */
const cut = (text: string, most: number) => text.slice(0, most).replace(/[\ud800-\udbff]$/, '')

const timeOf = (value: unknown) => (typeof value === 'number' ? value : 0)

/** Exactly the fields of the category; empty where `texts` has no text for one. */
function valuesOf(category: { id: string }, texts: PlainRecord): Record<string, string> {
  return Object.fromEntries(
    contextFieldsOf(category).map(({ key, maxLength }) => {
      const text = texts[key]
      return [key, typeof text === 'string' ? cut(text, maxLength) : '']
    }),
  )
}

function categoryOf(row: unknown): MyContextDocument['categories'][number] {
  if (!isRecord(row) || typeof row.id !== 'string' || typeof row.title !== 'string' || !isRecord(row.values))
    throw new Failure('上下文格式无效')
  const { id, title, values } = row
  const preset = presetCategory(id)
  return {
    id,
    title: preset?.title ?? cut(title, MAX_CATEGORY_TITLE),
    preset: preset !== undefined,
    values: valuesOf({ id }, values),
  }
}

/** The document in the cloud's answer. */
function contextDocument(answer: unknown): MyContextDocument {
  if (!isRecord(answer) || !Array.isArray(answer.categories)) throw new Failure('上下文读取失败')
  return { categories: answer.categories.map(categoryOf), updated_at: timeOf(answer.updated_at), writable: true }
}

/** A read-only document from the persona and the mentor's memory, for a cloud without the business context. */
function legacyContext(profile: PlainRecord | undefined, memory: PlainRecord): MyContextDocument {
  const texts = { ...profile, memory: memory.content }
  return {
    categories: contextCategories.map(({ id, title }) => ({
      id,
      title,
      preset: true,
      values: valuesOf({ id }, texts),
    })),
    updated_at: Math.max(timeOf(profile?.updated_at), timeOf(memory.updated_at)),
    writable: false,
  }
}

type Caller = CallerOf<CloudRequests>

/** Null if the cloud doesn't have it. */
const unlessMissing = (asked: Promise<unknown>) =>
  asked.catch((error: unknown) => {
    if (!lacksService(error)) throw error
    return null
  })

/** The user's business context. The cloud stores it, and every operation returns the whole document. */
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

  /** Serialises operations, each bound to the account that was signed in when it was queued. */
  async function forAccount<T>(work: (call: Caller, account: AccountScope) => Promise<T>): Promise<T> {
    if (!snapshot()?.user) throw new Failure('请先登录Morvia账号')
    const account = accountScope(snapshot, '账号已变化，请重新读取上下文')
    const call = accountCaller(request, account, refusal('上下文服务暂时不可用，请重试'))
    return inOrder(() => work(call, account))
  }

  async function formerPersona(account: AccountScope): Promise<string | null> {
    account.check()
    const name = sha256(account.ownerId)
    const options = { name: '当前人设的记录', parse: parseRecord, anew: '会使用第一个人设的资料' }
    const pointer = await storedFile(join(root, `${name}.json`), options).read()
    account.check()
    return isId(pointer?.activeId) ? pointer.activeId : null
  }

  async function olderData(call: Caller, account: AccountScope, personaId: string | null): Promise<MyContextDocument> {
    const unread = () => {
      account.check()
      throw new Failure('上下文读取失败，请重试')
    }
    const personas: unknown = await call('GET', '/v1/personas').catch(unread)
    const memory: unknown = await call('GET', '/v1/mentor/memory').catch(unread)
    if (!isRecord(personas) || !Array.isArray(personas.items) || !isRecord(memory)) return unread()
    const profiles = personas.items.filter(isRecord)
    return legacyContext(profiles.find(({ id }) => id === personaId) ?? profiles[0], memory)
  }

  return {
    read: () =>
      forAccount(async (call, account) => {
        const personaId = await formerPersona(account)
        const ofPersona =
          personaId && (await unlessMissing(call('GET', `/v1/my-context?legacy_persona_id=${personaId}`)))
        // The stored persona may have been deleted, while the context still exists.
        const answer = ofPersona ?? (await unlessMissing(call('GET', '/v1/my-context')))
        return answer === null ? olderData(call, account, personaId) : contextDocument(answer)
      }),

    /** Replaces the values of one category. */
    async save(categoryId: unknown, values: Record<string, string>): Promise<MyContextDocument> {
      if (!isContextCategoryId(categoryId)) throw new Failure('上下文分类无效')
      return forAccount(async call =>
        contextDocument(await call('PUT', `/v1/my-context/categories/${categoryId}`, { values })),
      )
    },

    /** Adds a category of the user's own; it comes last in the answer. */
    add: (title: string): Promise<MyContextDocument> =>
      forAccount(async call => contextDocument(await call('POST', '/v1/my-context/categories', { title }))),

    /** Settles when everything queued until now has, whatever the outcome. */
    whenIdle: inOrder.idle,
  }
}

export type MyContextStore = ReturnType<typeof createMyContext>
