import type { AuthorizationRecord, GrowthAccount, GrowthArticle, SyncReceipt } from '#common/articles/records.ts'
import type { GrowthTitle, GrowthTopic, GrowthWorkflow, PublicTask } from '#common/articles/tasks.ts'
import type { GrowthState } from '../request.ts'
import { DEFAULT_CUSTOM_LENGTH } from './brief.ts'

/** The place that the address names. */
export type GrowthPlace = {
  view: string
  article: string
  account: string
  from?: 'console' | 'accounts' | 'account' | 'articles'
}

/** Only one dialog is open at a time, whatever the view. The editor keeps its own: a link, a picture. */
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

/** What the views and dialogs of the page share. The open article lies in `saving`, where its changes are. */
export type GrowthPageState = {
  growth: GrowthState
  /** The sentence of a load that failed. */
  error: string
  loading: boolean
  dialog: GrowthDialog | null
  /** Chosen on the workbench; the account's dialogs act on it, too. */
  accountId: string
  /** The article that a preview shows: a stored one, or the open one in another theme. */
  previewed: GrowthArticle | null
  /** The article that is renamed, or asked about before it is deleted. */
  renaming: string
  /** A binding, a sync or a retry runs. */
  platformBusy: boolean
  authorization: AuthorizationRecord | null
  receipt: SyncReceipt | null
  syncTarget: string
  /** What the user asked to sync. */
  syncBase: { articleId: string; revisionId: string } | null
  /** The generation that the open article is about: the running one, else the last. */
  task: PublicTask | null
  /** What is being asked for and has no task yet. */
  starting: GrowthWorkflow | null
  /** The suggestion that the user chose to write about. */
  topic: GrowthTopic | null
  titles: GrowthTitle[]
  /** What stands in the field of the length, also while it is no length. */
  customLength: number
  /** A written article that gave way to what the user was typing. */
  setAside: GrowthArticle | null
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
  platformBusy: false,
  authorization: null,
  receipt: null,
  syncTarget: '',
  syncBase: null,
  task: null,
  starting: null,
  topic: null,
  titles: [],
  customLength: DEFAULT_CUSTOM_LENGTH,
  setAside: null,
}

type Chosen = Pick<GrowthPageState, 'growth' | 'accountId'>

/** The account that the page is about: the open article's, the address's, or the one chosen on the workbench. */
export function currentAccount(
  { growth, accountId }: Chosen,
  owner: string | null | undefined,
  place: Pick<GrowthPlace, 'account'>,
): GrowthAccount | undefined {
  const wanted = owner || place.account || accountId
  return growth.accounts.find(account => account.accountId === wanted)
}
