import { type AuthorizationRecord, coverMissing, type SyncReceipt } from '#common/articles/records.ts'
import { cloudNow } from '#common/cloud/time.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { whenState } from '#ui/kit/store.ts'
import { requestWechatGrowth } from '../request.ts'
import { isMoving, isUnfinished, newestPending } from './accounts.ts'
import { createLeftSyncs } from './left-syncs.ts'
import type { GrowthPage } from './page.ts'
import type { GrowthDialog } from './state.ts'

export type Platform = ReturnType<typeof createPlatform>

/** What the page does with official accounts: binding them, and syncing articles to their draft boxes. */
export function createPlatform(page: GrowthPage, makeCover: () => Promise<unknown>) {
  const { store, set, saving } = page
  const openArticle = () => saving.store.read().article
  const leftSyncs = createLeftSyncs(page.openArticle)

  async function refreshConnections() {
    const connections = await requestWechatGrowth('connections')
    await page.reload()
    return connections
  }

  /** Runs one binding, sync or retry at a time, and shows its failure. */
  async function runAlone(work: () => Promise<void>, tell = toastFailure) {
    if (store.read().platformBusy) return
    set({ platformBusy: true })
    try {
      await work()
    } catch (error) {
      tell(error)
    } finally {
      // `set` ignores a page that was left; there, a sync that has read the accounts would never be sent.
      store.set({ platformBusy: false })
    }
  }

  /**
   * Opens a dialog whose content was waited for. One that the user has opened since the press may hold typed text: it
   * stays, and this one follows it if it is still wanted then.
   */
  async function openLate(dialog: GrowthDialog, atPress: GrowthDialog | null, isWanted = () => true) {
    const { dialog: open } = store.read()
    if (open === dialog) return
    if (open !== atPress) await whenState(store, state => state.dialog === null)
    if (isWanted()) set({ dialog })
  }

  const bindAccount = () =>
    runAlone(async () => {
      const { dialog } = store.read()
      set({ authorization: await requestWechatGrowth('bind') })
      // Not awaited: no other binding or sync has to wait for the user.
      void openLate('wechat-auth', dialog, () => store.read().authorization?.status !== 'succeeded')
    })

  /** Closes the QR code's dialog. Settings that it has covered while they were typed come back. */
  const closeBinding = () => set({ dialog: store.read().accountDraft ? 'account-settings' : null, syncBase: null })

  /** The id of the sync that was begun or retried here. An earlier one is only followed while the page is shown. */
  let asked = ''

  /** Stores the sync that the page polls from now on. One that comes after the page was left is followed without it. */
  function followSync(receipt: SyncReceipt) {
    asked = receipt.id
    set({ receipt })
    if (!page.isShown()) void leftSyncs.follow(receipt)
  }

  const lastOf = (syncs: SyncReceipt[]) => syncs.findLast(({ articleId }) => articleId === page.place.article)

  /** Shows why a sync failed; if the cover is missing, with a button that generates it. */
  function tellSyncFailure(error: unknown): void {
    const sentence = cleanBridgeError(error, '操作未完成，请重试')
    if (!page.isShown())
      return void leftSyncs.tell({ articleId: page.place.article, state: 'failed', message: sentence })
    const run = () => {
      // Closes the dialog, as the conversation behind it shows the progress.
      set({ dialog: null, syncBase: null })
      void makeCover()
    }
    const action = { label: '封面生成', run }
    toast.error(sentence, sentence === coverMissing ? { action, duration: 15_000 } : undefined)
  }

  const syncToAccount = (accountId: string, intent = 'sync', atPress = store.read().dialog) =>
    runAlone(async () => {
      await saving.flushArticle()
      const article = openArticle()
      if (!article || !accountId) return
      const { articleId, revisionId } = store.read().syncBase ?? article
      if (article.articleId !== articleId || article.revisionId !== revisionId) {
        set({ syncBase: null })
        throw new Error('文章已更新，请保存后重新同步')
      }
      const receipt = await requestWechatGrowth('syncTo', { articleId, revisionId, accountId, intent })
      followSync(receipt)
      if (!page.isShown()) return
      set({ syncBase: null })
      void openLate('wechat-sync', atPress)
      await adoptAccount(articleId)
    }, tellSyncFailure)

  /** After a sync the article belongs to its target account. Other fields stay, as the user may be typing. */
  async function adoptAccount(articleId: string) {
    const { articles } = await page.reload()
    const synced = articles.find(row => row.articleId === articleId)
    const { article } = saving.store.read()
    if (synced && article?.articleId === articleId)
      saving.store.set({ article: { ...article, accountId: synced.accountId } })
  }

  return {
    refreshConnections,
    bindAccount,
    closeBinding,
    syncToAccount,

    /** Goes on following the running sync after its page was left. */
    leave() {
      const { receipt } = store.read()
      if (receipt?.id === asked && isMoving(receipt)) void leftSyncs.follow(receipt)
    },

    /** Resumes the binding and the sync that were pending when the page was left. */
    async resume() {
      const { authorizations, syncs } = await refreshConnections()
      const { authorization, receipt } = store.read()
      set({
        authorization: authorization ?? newestPending(authorizations, cloudNow()),
        receipt: receipt ?? lastOf(syncs) ?? null,
      })
    },

    /** Opens the record of the last sync. An earlier visit to the page may have begun it, and it has ended since. */
    async showRecord() {
      set({ dialog: 'wechat-sync' })
      await runAlone(async () => {
        const { syncs } = await refreshConnections()
        set({ receipt: lastOf(syncs) ?? store.read().receipt })
      })
    },

    /** Shows an unfinished sync; otherwise syncs to the article's own account, or asks for one. */
    async syncArticle() {
      const { platformBusy, dialog } = store.read()
      if (platformBusy) return
      let accountId = ''
      await runAlone(async () => {
        await saving.flushArticle()
        const article = openArticle()
        if (!article) return
        const { articleId, revisionId } = article
        set({ syncBase: { articleId, revisionId } })
        const { accounts, syncs } = await refreshConnections()
        const unfinished = syncs.findLast(sync => sync.articleId === articleId && isUnfinished(sync))
        if (unfinished) {
          followSync(unfinished)
          set({ syncBase: null })
          return void openLate('wechat-sync', dialog)
        }
        const own = accounts.find(account => account.accountId === article.accountId)
        if (own?.officialState === 'authorized') accountId = own.accountId
        else if (page.isShown()) {
          set({ syncTarget: '' })
          void openLate('wechat-target', dialog)
        } else throw new Error('请打开文章，选择公众号后再同步')
      }, tellSyncFailure)
      if (accountId) await syncToAccount(accountId, 'sync', dialog)
    },

    async retrySync() {
      const { receipt } = store.read()
      if (!receipt) return
      asked = receipt.id
      await runAlone(
        async () => followSync(await requestWechatGrowth('retrySync', { id: receipt.id })),
        error => {
          // Once the page is left, the end of a running sync is told anyway.
          if (page.isShown() || !isMoving(receipt)) tellSyncFailure(error)
        },
      )
    },

    /** Creates a further draft after the synced one was changed or deleted on WeChat's side. */
    async saveAsNewDraft({ accountId, id }: SyncReceipt) {
      set({ syncBase: null })
      await syncToAccount(accountId, `copy-${id}`)
    },

    async askBinding({ id }: AuthorizationRecord, isStill: () => boolean) {
      const answer = await requestWechatGrowth('bindStatus', { id })
      if (!isStill() || answer.status === 'pending') return
      if (answer.status === 'succeeded') {
        await refreshConnections()
        if (!isStill()) return
        toast.success('公众号已授权')
        const { syncBase, dialog } = store.read()
        if (syncBase) set({ syncTarget: answer.accountId ?? '', dialog: 'wechat-target' })
        else if (dialog === 'wechat-auth') closeBinding()
      }
      const { authorization } = store.read()
      if (authorization?.id === id) set({ authorization: { ...authorization, ...answer } })
    },

    async askSync({ id }: SyncReceipt, isStill: () => boolean) {
      const receipt = await requestWechatGrowth('syncStatus', { id })
      if (isStill()) set({ receipt })
    },
  }
}
