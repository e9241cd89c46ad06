/*
 * Maps the name of each operation of the article service to a pair of types, first the fields that
 * are sent, then the answer. It has no code that runs; a caller that is typed by this map gets its
 * fields and its answer checked by the operation's name.
 */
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

/**
 * The shared state type is generic in its tasks; here they are the public ones.
 */
export type GrowthState = GrowthStateOf<PublicTask>

/**
 * For operations that refer to a certain revision of an article and not just to the article.
 */
type Revision = { articleId: string; revisionId: string }

/** What the page asks the article service: the fields of an operation, and its answer. */
export type GrowthOperations = {
  /**
   * `Record<never, never>` has no keys: the operation needs no fields.
   */
  state: [Record<never, never>, GrowthState]
  create: [{ accountId?: string | null; kind?: ArticleKind; creationId?: string }, GrowthArticle]
  read: [{ articleId: string }, GrowthArticle]
  save: [Revision & { patch: ArticlePatch; brief?: boolean }, SavedArticle]
  rename: [Revision & { title: string }, GrowthArticle]
  delete: [{ articleId: string }, { deleted: true }]
  restoreDeleted: [{ articleId: string }, GrowthArticle]
  /**
   * Answers with the task, not with the finished article. `task`, `cancel`, `accept` and
   * `retryMedia` take a `key` as well.
   */
  generate: [{ articleId: string; key: string; task: GrowthTaskRequest }, PublicTask]
  task: [{ key: string }, PublicTask]
  cancel: [{ key: string }, PublicTask]
  accept: [Revision & { key: string }, GrowthArticle]
  retryMedia: [Revision & { key: string }, PublicTask]
  copy: [{ articleId: string }, { copied: true }]
  /**
   * `path` may be missing, so test it before use.
   */
  export: [{ articleId: string }, { canceled: boolean; path?: string }]
  /** The cover as a file. */
  imageExport: [{ articleId: string }, { canceled: boolean }]
  imageImport: [{ url: string }, { src: string; sourceUrl: string }]
  manual: [{ accountId?: string; entries: ManualEntry[] }, { saved: number }]
  account: [{ accountId: string; patch: Partial<GrowthAccount> }, { saved: true }]
  connections: [Record<never, never>, GrowthConnections]
  bind: [Record<never, never>, AuthorizationRecord]
  /**
   * Only `status` is certain to be in the answer.
   */
  bindStatus: [{ id: string }, Partial<AuthorizationRecord> & { status: string }]
  detachAccount: [{ accountId: string }, unknown]
  syncTo: [Revision & { accountId: string; intent: string }, SyncReceipt]
  syncStatus: [{ id: string }, SyncReceipt]
  retrySync: [{ id: string }, SyncReceipt]
}
