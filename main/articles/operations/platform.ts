/*
 * Connects the article operations to the official-account platform: handlers make sure that the
 * platform is there, check ids that come from the input, and pass the call on with its account
 * scope. `connections` and `syncTo` also write the outcome to the local store, after checking that
 * the account is still the same one.
 */
import type { GrowthAccount } from '#common/articles/records.ts'
import { matches } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { Operations } from '../calls.ts'
import type { WechatPlatform } from '../platform/index.ts'
import type { StoredAccount } from '../store/records.ts'

/**
 * The id of an account that was authorised through the platform; accounts with other ids exist on this computer only.
 */
const isPlatformId = matches(/^wx[A-Za-z0-9]{16}:wx[A-Za-z0-9]{16}$/)
/**
 * `bindStatus` and `syncStatus` put the id into a cloud path as it stands, so nothing but 32 or 64
 * lowercase hex digits may pass.
 */
const isRequestId = matches(/^([0-9a-f]{32}|[0-9a-f]{64})$/)

/**
 * Platform accounts that are no longer listed disappear, while accounts that exist locally only
 * stay.
 */
function mergeAccounts(local: StoredAccount[], listed: GrowthAccount[], ownerId: string): StoredAccount[] {
  const kept = local.filter(({ accountId }) => !isPlatformId(accountId))
  const current = listed.map(row => {
    const known = local.find(({ accountId }) => accountId === row.accountId)
    // Listed values win over stored ones, except for the name: a stored "A" survives a listed "B",
    // but an empty stored name gives way to "B". Fields that only the store has are kept.
    return { ...known, ...row, name: known?.name || row.name, ownerId }
  })
  return [...kept, ...current]
}

function requestId(id: unknown): string {
  if (!isRequestId(id)) throw new Failure('公众号请求标识无效')
  return id
}

const needed = (platform: WechatPlatform | undefined, sentence: string): WechatPlatform => {
  if (!platform) throw new Failure(sentence)
  return platform
}
const connected = (platform: WechatPlatform | undefined) => needed(platform, '公众号连接暂时不可用')
const syncing = (platform: WechatPlatform | undefined) => needed(platform, '暂时无法同步到公众号草稿箱，请稍后重试')

export const platformOperations = {
  async connections({ platform, scope, store }) {
    const state = await needed(platform, '暂时无法读取公众号连接，请稍后重试').state(scope)
    // The account may have changed during the request; its list must not reach the store then.
    scope.check()
    await store.update(data => {
      data.accounts = mergeAccounts(data.accounts, state.accounts, scope.ownerId)
    })
    return state
  },

  bind: async ({ platform, scope }) => needed(platform, '暂时无法完成公众号授权，请稍后重试').bind(scope),
  bindStatus: async ({ platform, scope, given }) => connected(platform).bindStatus(scope, requestId(given.id)),
  syncStatus: async ({ platform, scope, given }) => connected(platform).syncStatus(scope, requestId(given.id)),
  retrySync: async ({ platform, scope, given }) => connected(platform).retry(scope, requestId(given.id)),

  async detachAccount({ platform, scope, given: { accountId } }) {
    const service = connected(platform)
    if (!isPlatformId(accountId)) throw new Failure('请选择公众号')
    return service.detach(scope, accountId)
  },

  async sync({ platform, scope, article }) {
    // Uses the article's own account and the default intent, so repeating it for an unchanged
    // revision gives the same request key.
    const current = await article()
    if (!current.accountId) throw new Failure('请先绑定公众号，再同步到草稿箱')
    return syncing(platform).sync(scope, current, current.accountId)
  },

  async syncTo({ platform, scope, store, read, article, given: { revisionId, accountId, intent } }) {
    const service = syncing(platform)
    const current = await article()
    // The caller names the revision it means; a newer one in the store must not be sent in its
    // place.
    if (current.revisionId !== revisionId) throw new Failure('文章已更新，请保存后重新同步')
    const target = (await read()).accounts.find(row => row.accountId === accountId)
    // An unknown account leaves `target` undefined and fails here too.
    if (target?.officialState !== 'authorized') throw new Failure('请选择已授权的公众号')
    const receipt = await service.sync(scope, current, target.accountId, String(intent))
    scope.check()
    await store.update(({ articles }) => {
      // Looks the article up again, because it may have been edited or deleted while the sync ran;
      // the account is noted only on the revision that was sent.
      const synced = articles.find(({ articleId }) => articleId === current.articleId)
      // Where an earlier sync is still open, its receipt comes back, with the account that it was for.
      if (synced?.revisionId === revisionId) synced.accountId = receipt.accountId
    })
    return receipt
  },
} satisfies Partial<Operations>
