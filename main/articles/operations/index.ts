import type { AccountScope } from '#common/account.ts'
import type { PlainRecord } from '#common/checks.ts'
import type { WechatPlatform } from '../platform/index.ts'
import type { GrowthStore } from '../store/index.ts'
import type { GrowthStoreData, StoredArticle } from '../store/records.ts'
import type { OperationName } from './input.ts'

/** What an operation works with: the account that asked, and the store as it was then. */
export type Call = {
  given: PlainRecord
  scope: AccountScope
  store: GrowthStore
  /** The store's records as of this call; changes go through `store`. */
  read(): Promise<GrowthStoreData>
  /** The article that the input names, unless it is deleted. */
  article(): Promise<StoredArticle>
  platform: WechatPlatform | undefined
}

export type Operations = Record<OperationName, (call: Call) => Promise<unknown>>
