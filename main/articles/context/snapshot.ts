import type { SnapshotSource } from '#common/account.ts'
import type { GrowthContextSnapshot, GrowthTaskInput } from '#common/articles/tasks.ts'
import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import { formatContext } from '#common/format-context.ts'
import { sha256 } from '../sha256.ts'
import { ContextSnapshotError } from './error.ts'
import { validateTask } from './task.ts'

const MOST_BYTES = 2 * 1024 * 1024

/** For whom, and for what, a row is asked. */
export type ContextQuery = {
  ownerId: string
  generation: number
  accountId: string | null
  sessionId: string | null
  articleId: string | null
  revisionId: string | null
  signal?: AbortSignal
}

/** Reads a row of the signed-in account, or nothing. It says itself whose it is. */
export type ReadRow = (query: ContextQuery) => Promise<PlainRecord | null | undefined> | PlainRecord | null | undefined

export type ContextSources = {
  snapshot: SnapshotSource
  /** What the user has told about the business. */
  myContext: { read(): Promise<unknown> }
  readAccount: ReadRow
  readSession: ReadRow
  readArticle: ReadRow
  now?(): number
}

const accountFields = ['name', 'positioning', 'category', 'audience', 'style', 'verifiedDiagnosis', 'updatedAt']
const sessionFields = ['summary', 'messages', 'updatedAt']
const articleFields = [
  ...['revisionId', 'title', 'theme', 'design', 'blocks', 'assets', 'sourceRefs', 'constraints', 'updatedAt'],
]

type Category = { id: string; title: string; values: PlainRecord }
const isCategory = (value: unknown): value is Category =>
  isRecord(value) && typeof value.id === 'string' && typeof value.title === 'string' && isRecord(value.values)

const pick = (row: PlainRecord, fields: string[]) =>
  Object.fromEntries(fields.flatMap(field => (row[field] === undefined ? [] : [[field, row[field]]])))

function merchantOf(context: unknown): GrowthContextSnapshot['merchant'] {
  if (!isRecord(context) || !Array.isArray(context.categories) || !context.categories.every(isCategory))
    throw new ContextSnapshotError('INVALID_CONTEXT', '我的上下文格式无效，请重试')
  const { categories, updated_at } = context
  const isFilled = (value: unknown) => typeof value === 'string' && value.trim() !== ''
  return {
    updatedAt: typeof updated_at === 'number' ? updated_at : null,
    text: formatContext({ categories }),
    empty: !categories.some(({ values }) => Object.values(values).some(isFilled)),
  }
}

/** The row that the task names, held against the account and the task; null where it names none. */
function rowFor(
  wanted: string | null,
  row: PlainRecord | null | undefined,
  query: ContextQuery,
  missing: string,
): PlainRecord | null {
  if (wanted === null) return null
  if (!row) throw new ContextSnapshotError('CONTEXT_UNAVAILABLE', missing)
  if (row.ownerId !== query.ownerId || row.accountId !== query.accountId)
    throw new ContextSnapshotError('SCOPE_MISMATCH', '上下文不属于当前公众号')
  return row
}

function checked(query: ContextQuery, rows: (PlainRecord | null | undefined)[]) {
  const account = rowFor(query.accountId, rows[0], query, '当前公众号资料无法读取')
  const conversation = rowFor(query.sessionId, rows[1], query, '当前会话资料无法读取')
  if (conversation && conversation.sessionId !== query.sessionId)
    throw new ContextSnapshotError('SCOPE_MISMATCH', '会话上下文不匹配')
  const article = rowFor(query.articleId, rows[2], query, '当前稿件无法读取')
  if (article && article.articleId !== query.articleId)
    throw new ContextSnapshotError('SCOPE_MISMATCH', '文章上下文不匹配')
  if (article && article.revisionId !== query.revisionId)
    throw new ContextSnapshotError('REVISION_CONFLICT', '文章已更新，请读取最新版本后继续')
  return {
    account: account && pick(account, accountFields),
    conversation: conversation && pick(conversation, sessionFields),
    article: article && pick(article, articleFields),
  }
}

function jsonOf(value: unknown): string {
  try {
    return JSON.stringify(value)
  } catch (cause) {
    throw new ContextSnapshotError('INVALID_CONTEXT', '上下文格式无效', cause)
  }
}

/** Reads everything that a task has to know, once, for the account that is signed in. */
export function createWechatGrowthContextBuilder(sources: ContextSources) {
  const { snapshot, myContext, readAccount, readSession, readArticle, now = Date.now } = sources

  /** Fails once the caller has gone or somebody else is signed in. */
  function openScope(signal?: AbortSignal) {
    const generation = snapshot()?.generation
    const ownerId = snapshot()?.user?.id
    if (!ownerId || !isWhole(generation)) throw new ContextSnapshotError('AUTH_REQUIRED', '请先登录Morvia账号')
    function check() {
      if (signal?.aborted) throw new ContextSnapshotError('CANCELLED', '上下文准备已取消')
      if (snapshot()?.user?.id !== ownerId || snapshot()?.generation !== generation)
        throw new ContextSnapshotError('SCOPE_CHANGED', '账号已变化，请重新发起任务')
    }
    return { ownerId, generation, check }
  }

  const readAll = (task: GrowthTaskInput, query: ContextQuery) =>
    Promise.all([
      myContext.read(),
      task.accountId === null ? null : readAccount(query),
      task.sessionId === null ? null : readSession(query),
      task.articleId === null ? null : readArticle(query),
    ]).catch(cause => {
      if (cause instanceof ContextSnapshotError) throw cause
      throw new ContextSnapshotError('CONTEXT_UNAVAILABLE', '本次上下文暂时无法读取，请重试；已有稿件仍保留', cause)
    })

  return {
    async prepare(input: unknown, { signal }: { signal?: AbortSignal } = {}): Promise<GrowthContextSnapshot> {
      const task = validateTask(input)
      const { ownerId, generation, check } = openScope(signal)
      check()
      const { accountId, sessionId, articleId, baseRevisionId } = task
      const scope = { ownerId, generation, accountId, sessionId, articleId }
      const query = { ...scope, revisionId: baseRevisionId, signal }
      const [context, ...rows] = await readAll(task, query)
      check()
      const merchant = merchantOf(context)
      const text = jsonOf({ schemaVersion: 1, scope, task, merchant, ...checked(query, rows) })
      if (Buffer.byteLength(text) > MOST_BYTES)
        throw new ContextSnapshotError('CONTEXT_TOO_LARGE', '本次资料超过上下文准备上限，请减少参考材料；原稿未改动')
      check()
      // Parsed anew, it shares nothing with the rows that it was made from.
      return { ...JSON.parse(text), id: sha256(text), capturedAt: now() }
    },
  }
}
