import type { AuthorizationRecord, GrowthAccount, GrowthArticle, SyncReceipt } from '#common/articles/records.ts'
import type { GrowthState } from '../operations.ts'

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
