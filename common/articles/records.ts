import type { ArticleBlock } from './blocks.ts'
import type { ArticleDesign } from './design.ts'
import type { GrowthImage } from './tasks.ts'

/** The records of articles as they cross the bridge. Times are in milliseconds unless their comment says otherwise. */

/** The title of new articles, and of those whose title was emptied. */
export const untitled = '未命名文章'

/** The error when a save is based on an outdated revision. */
export const articleMoved = '文章已在其它页面更新，请重新打开后继续'

/** The error when an earlier version is restored that the article's history no longer holds. */
export const versionGone = '历史版本不存在'

/** The error when an article is synced without a cover. The page offers to generate one. */
export const coverMissing = '请先生成文章封面，再同步到微信'

export type ArticleKind = 'article' | 'deai'

/** The settings of the writing panel. */
export type GrowthWriting = Partial<
  Record<(typeof writingTexts)[number], string> & Record<(typeof writingSwitches)[number], boolean>
> & { customLength?: number }

export const writingTexts = [
  'tab',
  'remix',
  'direction',
  'title',
  'angle',
  'outline',
  'reference',
  'composer',
  'style',
  'category',
  'length',
  'engine',
  'mode',
] as const

export const writingSwitches = ['立场', '截图', '智能配图', 'AI排版'] as const

/** The most characters of a text in the writing settings. A longer one would be refused, and the article with it. */
export const MOST_WRITING = 200_000

/** The writing settings with their texts cut to this length. */
export const withinLength = (writing: GrowthWriting): GrowthWriting =>
  Object.fromEntries(
    Object.entries(writing).map(([key, value]) => [
      key,
      typeof value === 'string' ? value.slice(0, MOST_WRITING) : value,
    ]),
  )

export type ArticleCover = Required<GrowthImage>

export type ArticleMessage =
  { role: 'user'; content: string } | { role: 'assistant'; content: string; resultKey: string; theme: number }

/** An article as the operations return it. */
export type GrowthArticle = {
  accountId: string | null
  kind: ArticleKind
  articleId: string
  /** Changes with every edit of title, blocks, theme or design. */
  revisionId: string
  title: string
  blocks: ArticleBlock[]
  theme: number
  design?: ArticleDesign | null
  messages: ArticleMessage[]
  writing?: GrowthWriting
  /** As of the last save that changed the content. For the current count use `visibleChars`. */
  words?: number
  sourceRefs?: { title: string; url: string }[]
  cover?: ArticleCover
  createdAt: number
  updatedAt: number
  deletedAt?: number
}

/** An earlier revision of the article. */
export type ArticleHistoryRow = Pick<GrowthArticle, 'revisionId' | 'title' | 'blocks' | 'theme' | 'updatedAt'> & {
  design: ArticleDesign | null
  /** A generated text or an earlier one has taken its place, not typing: the user may want it back much later. */
  replaced?: true
}

export type ArticleSummary = Pick<GrowthArticle, 'articleId' | 'accountId' | 'title' | 'revisionId' | 'updatedAt'> & {
  words: number
}

/** What `save` accepts. */
export type ArticlePatch = Partial<Pick<GrowthArticle, 'title' | 'blocks' | 'theme' | 'writing'>>

/** The short answer to `save`: the caller has the other members already. */
export type SavedArticle = Omit<GrowthArticle, 'blocks' | 'cover'>

/** A past article that the user entered by hand. */
export type ManualArticle = {
  id: string
  title: string
  /** HTTPS, or empty. */
  url: string
  summary: string
  author: string
  /** As entered. */
  publishedAt: string
  reads: number
  likes: number | null
  watching: number | null
  comments: number | null
  source: 'manual'
  recordedAt: number
}

/** A manual article as the page sends it: numbers may still be text from their inputs. */
export type ManualEntry = Partial<Record<Exclude<keyof ManualArticle, 'source' | 'recordedAt'>, string | number | null>>

export const accountFields = ['name', 'positioning', 'audience', 'style', 'category'] as const

export type GrowthAccount = Partial<Record<(typeof accountFields)[number], string>> & {
  accountId: string
  /** Drafts can be sent only to accounts with the status "authorized". */
  officialState?: string
  verifiedDiagnosis?: unknown
  manualArticles?: ManualArticle[]
  updatedAt?: number
}

/** The answer of `state`. */
export type GrowthState<Task = Record<string, unknown>> = {
  accounts: GrowthAccount[]
  articles: ArticleSummary[]
  /** The scratch article of the de-AI tool. */
  toolDraft: GrowthArticle | null
  tasks: Task[]
}

/** Active states: the task may still change its article. */
export const activeTasks: readonly string[] = ['prepared', 'pending', 'unknown']

export type AuthorizationRecord = {
  id: string
  /** "pending" until the code is scanned. Any other status is final, such as "succeeded" or "expired". */
  status: string
  /** Seconds. */
  expiresAt: number
  qrImage?: string
  /** The account that was authorised. */
  accountId?: string
  message?: string
}

/** The state of sending one draft to the platform. */
export type SyncReceipt = {
  id: string
  state: string
  message: string
  articleId: string
  revisionId: string
  accountId: string
  accountName?: string
  totalImages?: number
  uploadedImages?: number
}

/** Final states of a draft. In any other state it may still be on its way. */
export const finishedSyncs: readonly string[] = ['succeeded', 'failed', 'conflict', 'missing']

/** The answer of `connections`. */
export type GrowthConnections = {
  accounts: GrowthAccount[]
  /** The last five, oldest first. */
  authorizations: AuthorizationRecord[]
  /** Finished ones first. */
  syncs: SyncReceipt[]
}
