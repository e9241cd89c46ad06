import type { SnapshotSource } from '#common/account.ts'
import type { GrowthContextSnapshot, StageRow } from '#common/articles/tasks.ts'
import { isId, isRecord, matches } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { sha256 } from '../../sha256.ts'
import { type ContextSources, createWechatGrowthContextBuilder } from '../context/snapshot.ts'
import { abstractImages, snapshotMethod, stagesFor } from '../method/index.ts'
import type { GrowthStoreData, StoredArticle } from '../store/records.ts'
import type { CoverReference, StagedTask } from '../task-records.ts'

const RECENT_MESSAGES = 30
const MOST_ALT = 1000

const isBlockId = matches(/^block-\d+$/)

const prepared: StageRow = {
  id: 'context',
  label: '理解写作需求',
  state: 'succeeded',
  detail: '已整理本轮要求、账号上下文与当前稿件',
}

/** Detects a different request under the same idempotency key. */
export const fingerprintOf = (articleId: string, task: unknown) => sha256(JSON.stringify({ articleId, task }))

/** Equal for tasks that make the same of the same: request, text, the user's profile and the account's settings. */
function originOf(fingerprint: string, { task, merchant, account }: GrowthContextSnapshot): string {
  const { updatedAt, ...settings } = account ?? {}
  return sha256(JSON.stringify([fingerprint, task.baseRevisionId, merchant.text, settings]))
}

/** Only a cover without text can be edited; any other is described to the model. */
const referenceOf = ({ cover }: StoredArticle): CoverReference | undefined =>
  cover && {
    alt: cover.alt.slice(0, MOST_ALT),
    ...(cover.textPolicy === 'none' && isId(cover.assetId) && { assetId: cover.assetId }),
  }

type Wanted = { key: string; article: StoredArticle; task: unknown }
type Sources = { data: GrowthStoreData; snapshot: SnapshotSource; myContext: ContextSources['myContext'] }

/** Builds a new task with all material for its stages. Nothing is stored or sent yet. */
export async function newTask({ key, article, task }: Wanted, { data, snapshot, myContext }: Sources) {
  const { articleId, revisionId, messages } = article
  const { ownerId } = data
  const account = data.accounts.find(row => row.accountId === article.accountId)
  // A detached account is gone from the list, while its articles still carry its id.
  const accountId = account?.accountId ?? null
  const { blocks, assets } = abstractImages(article.blocks)

  const builder = createWechatGrowthContextBuilder({
    snapshot,
    myContext,
    readAccount: () => account && { ...account, ownerId },
    readSession: ({ sessionId }) => ({ ownerId, accountId, sessionId, messages: messages.slice(-RECENT_MESSAGES) }),
    readArticle: () => ({ ...article, ownerId, accountId, blocks }),
  })
  const references = { accountId, articleId, baseRevisionId: revisionId, sessionId: articleId }
  const context = await builder.prepare(isRecord(task) ? { ...task, ...references } : task)

  const input = context.task
  const { editScope, blockIds = [] } = input.constraints
  const isThere = (id: string) => isBlockId(id) && Number(id.replace('block-', '')) < blocks.length
  if (editScope === 'block_ids' && !(blockIds.length > 0 && blockIds.every(isThere)))
    throw new Failure('请选择需要修改的段落')

  const pipeline = stagesFor(input)
  const [phase = 'compose'] = pipeline
  const fingerprint = fingerprintOf(articleId, task)
  const coverReference = input.coverFeedback ? referenceOf(article) : undefined
  const admitted: StagedTask = {
    key,
    articleId,
    input,
    fingerprint,
    origin: originOf(fingerprint, context),
    context,
    imageRefs: assets,
    ...(coverReference && { coverReference }),
    method: snapshotMethod(input, pipeline, context.article),
    pipeline,
    phase,
    phaseKey: key,
    status: 'prepared',
    message: '',
    stages: [prepared],
    createdAt: Date.now(),
  }
  return admitted
}
