import type { ArticleBlock } from './blocks.ts'
import type { ArticleDesign } from './design.ts'
import type { GrowthImage } from './tasks.ts'

/** The records of the articles that cross the bridge. Times are milliseconds unless their comment says otherwise. */

/** The title of a new article, and what stands for one that was emptied. */
export const untitled = '未命名文章'

/** Why a save over an older revision is refused. */
export const articleMoved = '文章已在其它页面更新，请重新打开后继续'

export type ArticleKind = 'article' | 'deai'

/** The writer's settings for the next request. */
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

export type ArticleCover = Required<GrowthImage>

export type ArticleMessage =
  { role: 'user'; content: string } | { role: 'assistant'; content: string; resultKey: string; theme: number }

/** An article as the operations return it. */
export type GrowthArticle = {
  accountId: string | null
  kind: ArticleKind
  articleId: string
  /** Another one after every change of title, blocks, theme or design. */
  revisionId: string
  title: string
  blocks: ArticleBlock[]
  theme: number
  design?: ArticleDesign | null
  messages: ArticleMessage[]
  writing?: GrowthWriting
  /** Of the last save that changed the content; whoever needs the present count takes it from the blocks. */
  words?: number
  sourceRefs?: { title: string; url: string }[]
  cover?: ArticleCover
  createdAt: number
  updatedAt: number
  deletedAt?: number
}

/** The state of an article before one of its changes. */
export type ArticleHistoryRow = Pick<GrowthArticle, 'revisionId' | 'title' | 'blocks' | 'theme' | 'updatedAt'> & {
  design: ArticleDesign | null
}

export type ArticleSummary = Pick<GrowthArticle, 'articleId' | 'accountId' | 'title' | 'revisionId' | 'updatedAt'> & {
  words: number
}

/** What `save` accepts. */
export type ArticlePatch = Partial<Pick<GrowthArticle, 'title' | 'blocks' | 'theme' | 'writing'>>

/** What a brief `save` answers: whoever saved has the rest. */
export type SavedArticle = Omit<GrowthArticle, 'blocks' | 'cover'>

/** A past article that the user recorded by hand. */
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

/** A manual article as the page sends it: numbers may still be the text of their fields. */
export type ManualEntry = Partial<Record<Exclude<keyof ManualArticle, 'source' | 'recordedAt'>, string | number | null>>

export const accountFields = ['name', 'positioning', 'audience', 'style', 'category'] as const

export type GrowthAccount = Partial<Record<(typeof accountFields)[number], string>> & {
  accountId: string
  /** Only an account that is "authorized" receives drafts. */
  officialState?: string
  verifiedDiagnosis?: unknown
  manualArticles?: ManualArticle[]
  updatedAt?: number
}

/** What `state` answers. The tasks are public tasks. */
export type GrowthState<Task = Record<string, unknown>> = {
  accounts: GrowthAccount[]
  articles: ArticleSummary[]
  /** The scratch article of the de-AI tool. */
  toolDraft: GrowthArticle | null
  tasks: Task[]
}

/** A generation in one of these states may still change its article. */
export const activeTasks: readonly string[] = ['prepared', 'pending', 'unknown']

export type AuthorizationRecord = {
  id: string
  /** "pending" while it waits for the scan; "succeeded", "expired" or another word ends it. */
  status: string
  /** Seconds. */
  expiresAt: number
  qrImage?: string
  /** The account that was bound. */
  accountId?: string
  message?: string
}

/** How one draft sync stands. */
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

/** A sync in one of these states has ended; every other one may still go on. */
export const finishedSyncs: readonly string[] = ['succeeded', 'failed', 'conflict', 'missing']

/** What `connections` answers. */
export type GrowthConnections = {
  accounts: GrowthAccount[]
  /** The last five, oldest first. */
  authorizations: AuthorizationRecord[]
  /** Finished ones first. */
  syncs: SyncReceipt[]
}
