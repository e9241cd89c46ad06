import type { AuthorizationRecord, GrowthAccount, GrowthArticle, SyncReceipt } from '#common/articles/records.ts'
import type { GrowthTitle, GrowthTopic, GrowthWorkflow, PublicTask } from '#common/articles/tasks.ts'
import type { GrowthState } from '../request.ts'
import { DEFAULT_CUSTOM_LENGTH } from './brief.ts'

/** The route's parameters. */
export type GrowthPlace = {
  view: string
  article: string
  account: string
  from?: 'console' | 'accounts' | 'account' | 'articles'
}

/** The dialogs, of which one is open at a time. Those for links and pictures belong to the editor. */
export type GrowthDialog =
  | 'wechat-auth'
  | 'wechat-target'
  | 'wechat-sync'
  | 'wechat-detach'
  | 'account-settings'
  | 'manual'
  | 'preview'
  | 'delete'
  | 'themes'
  | 'theme-preview'
  | 'theme-confirm'
  | 'length'
  | 'titles'
  | 'cover'

/** The state shared by the views and dialogs. The open article is in `saving`. */
export type GrowthPageState = {
  growth: GrowthState
  /** The message of a failed load. */
  error: string
  loading: boolean
  dialog: GrowthDialog | null
  /** The account selected on the workbench, or the one whose dialog is open. */
  accountId: string
  /** The article in the preview dialog: a stored one, or the open one in another theme. */
  previewed: GrowthArticle | null
  /** The id of the article being renamed or about to be deleted. */
  renaming: string
  /** What is typed in an account's settings: the dialogs that they open take their place. */
  accountDraft: { accountId: string; form: Partial<GrowthAccount> } | null
  /** A binding, sync or retry is running. */
  platformBusy: boolean
  authorization: AuthorizationRecord | null
  receipt: SyncReceipt | null
  syncTarget: string
  /** The revision that the user asked to sync. */
  syncBase: { articleId: string; revisionId: string } | null
  /** The open article's running or else its last generation. */
  task: PublicTask | null
  /** The workflow that was requested and has no task yet. */
  starting: GrowthWorkflow | null
  /** The suggested topic that the user has chosen. */
  topic: GrowthTopic | null
  titles: GrowthTitle[]
  /** Reads the ids of the blocks that are selected in the editor. */
  selectedBlocks(): string[]
  /** The content of the custom length's field, also while it is invalid. */
  customLength: number
}

export const emptyGrowth: GrowthState = { accounts: [], articles: [], toolDraft: null, tasks: [] }

export const firstState: GrowthPageState = {
  growth: emptyGrowth,
  error: '',
  loading: true,
  dialog: null,
  accountId: '',
  previewed: null,
  renaming: '',
  accountDraft: null,
  platformBusy: false,
  authorization: null,
  receipt: null,
  syncTarget: '',
  syncBase: null,
  task: null,
  starting: null,
  topic: null,
  titles: [],
  selectedBlocks: () => [],
  customLength: DEFAULT_CUSTOM_LENGTH,
}

type Chosen = Pick<GrowthPageState, 'growth' | 'accountId'>

/** The current account: that of the open article, of the URL, or the one selected on the workbench. */
export function currentAccount(
  { growth, accountId }: Chosen,
  owner: string | null | undefined,
  place: Pick<GrowthPlace, 'account'>,
): GrowthAccount | undefined {
  const wanted = owner || place.account || accountId
  return growth.accounts.find(account => account.accountId === wanted)
}
