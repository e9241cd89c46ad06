import type {
  ArticleKind,
  ArticlePatch,
  AuthorizationRecord,
  GrowthAccount,
  GrowthArticle,
  GrowthConnections,
  GrowthState as GrowthStateOf,
  ManualEntry,
  SavedArticle,
  SyncReceipt,
} from '#common/articles/records.ts'
import type { GrowthTaskRequest, PublicTask } from '#common/articles/tasks.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'

export type GrowthState = GrowthStateOf<PublicTask>

type Revision = { articleId: string; revisionId: string }

/** The operations of the article service: request fields and answer. */
type GrowthOperations = {
  state: [Record<never, never>, GrowthState]
  create: [{ accountId?: string | null; kind?: ArticleKind; creationId?: string }, GrowthArticle]
  read: [{ articleId: string }, GrowthArticle]
  save: [Revision & { patch: ArticlePatch; brief?: boolean }, SavedArticle]
  rename: [Revision & { title: string }, GrowthArticle]
  delete: [{ articleId: string }, { deleted: true }]
  restoreDeleted: [{ articleId: string }, GrowthArticle]
  generate: [{ articleId: string; key: string; task: GrowthTaskRequest }, PublicTask]
  task: [{ key: string }, PublicTask]
  cancel: [{ key: string }, PublicTask]
  accept: [Revision & { key: string }, GrowthArticle]
  /** Keeps an applied result for `accept`, before the user's own text takes its place. */
  setAside: [{ key: string }, PublicTask]
  /** Brings back an earlier version, with its title, theme and design. */
  restore: [Revision & { historyId: string }, GrowthArticle]
  retryMedia: [Revision & { key: string }, PublicTask]
  copy: [{ articleId: string }, { copied: true }]
  export: [{ articleId: string }, { canceled: boolean; path?: string }]
  /** Saves the cover as a file. */
  imageExport: [{ articleId: string }, { canceled: boolean }]
  imageImport: [{ url: string }, { src: string; sourceUrl: string }]
  manual: [{ accountId?: string; entries: ManualEntry[] }, { saved: number }]
  account: [{ accountId: string; patch: Partial<GrowthAccount> }, { saved: true }]
  connections: [Record<never, never>, GrowthConnections]
  bind: [Record<never, never>, AuthorizationRecord]
  bindStatus: [{ id: string }, Partial<AuthorizationRecord> & { status: string }]
  detachAccount: [{ accountId: string }, unknown]
  syncTo: [Revision & { accountId: string; intent: string }, SyncReceipt]
  syncStatus: [{ id: string }, SyncReceipt]
  retrySync: [{ id: string }, SyncReceipt]
}

/** Event on `window` after each change to an article and each new generation, by whichever part of the program. */
export const growthChange = 'morvia-growth-change'

const changing: readonly (keyof GrowthOperations)[] = [
  'save',
  'rename',
  'delete',
  'restoreDeleted',
  'restore',
  'create',
  'generate',
]

type Fields<Name extends keyof GrowthOperations> =
  Record<never, never> extends GrowthOperations[Name][0]
    ? [fields?: GrowthOperations[Name][0]]
    : [fields: GrowthOperations[Name][0]]

/** Calls the article service. Errors carry a message for the user. */
export async function requestWechatGrowth<Name extends keyof GrowthOperations>(
  operation: Name,
  ...[fields]: Fields<Name>
): Promise<GrowthOperations[Name][1]> {
  const bridge = getDesktopBridge()
  // Outside the desktop program the bridge lacks this method.
  if (!('wechatGrowth' in bridge)) throw new Error('请在Morvia客户端中打开公众号获客')
  let answer: unknown
  try {
    answer = await bridge.wechatGrowth({ operation, ...fields })
  } catch (error) {
    throw new Error(cleanBridgeError(error, '操作未完成，请重试'), { cause: error })
  }
  if (changing.includes(operation)) window.dispatchEvent(new Event(growthChange))
  return answer as GrowthOperations[Name][1]
}
