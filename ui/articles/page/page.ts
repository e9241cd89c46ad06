import { articleMoved, type GrowthArticle } from '#common/articles/records.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { singleFlight } from '#common/queues.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { dismissToast, tellWhile, toast } from '#ui/kit/notices/toasts.ts'
import { registerBeforeUpdateSave } from '#ui/kit/session/before-update-saves.ts'
import { createStore } from '#ui/kit/store.ts'
import { createArticleSaving } from '../editor/saving.ts'
import type { GrowthState } from '../request.ts'
import { growthChange, requestWechatGrowth } from '../request.ts'
import { isDoneWish, writerSettings } from './brief.ts'
import { emptyGrowth, firstState, type GrowthPageState, type GrowthPlace } from './state.ts'
import { isActiveTask, newestTask } from './tasks.ts'

export type GrowthPage = ReturnType<typeof createGrowthPage>

const unsavedNotice = 'article-save'
const SAVE_AGAIN_MS = 10_000

/** The last saves of pages that were left: an article is read only when they are through. */
let leaving: Promise<unknown> = Promise.resolve()

/** One view of the articles: what its pieces share, and what they do with it. It lives as long as the page is shown. */
export function createGrowthPage(place: GrowthPlace) {
  const store = createStore<GrowthPageState>({ ...firstState, accountId: place.account })
  /** The last save failed: what it held is on the screen only, and the user is told until it is stored. */
  let refused = false
  let again: ReturnType<typeof setTimeout> | undefined
  const saving = createArticleSaving({
    async save(article) {
      try {
        const saved = await requestWechatGrowth('save', { ...article, brief: true })
        if (refused) dismissToast(unsavedNotice)
        refused = false
        return saved
      } catch (error) {
        refused = true
        throw error
      }
    },
    failed(error) {
      // A generation has just put its result into the article: the page takes it in a moment, with these changes.
      if (isActiveTask(store.read().task) && sentenceOf(error) === articleMoved) return
      toast.error(sentenceOf(error), { id: unsavedNotice, duration: Number.POSITIVE_INFINITY })
      saveAgainSoon()
    },
  })
  /** Whoever has stopped typing gives no other occasion. */
  function saveAgainSoon() {
    clearTimeout(again)
    if (shown) again = setTimeout(() => void saving.flushArticle().catch(saveAgainSoon), SAVE_AGAIN_MS)
  }
  const once = singleFlight()
  /** Null while the page isn't shown: what arrives later changes nothing. */
  let shown: object | null = null

  const set = (change: Partial<GrowthPageState>) => {
    if (shown) store.set(change)
  }
  const failed = (error: unknown) => {
    const sentence = sentenceOf(error)
    set({ error: sentence })
    return sentence
  }

  const lacksArticle = () =>
    ((place.view === 'write' && place.article !== '') || place.view === 'deai') && !saving.store.read().article

  /** The open article follows its newest task from the moment that it is known. */
  function takeGrowth(growth: GrowthState) {
    const articleId = saving.store.read().article?.articleId
    const { task } = store.read()
    set({ growth, task: task ?? (articleId ? newestTask(growth.tasks, articleId) : null) })
  }

  async function reload() {
    const growth = await requestWechatGrowth('state')
    takeGrowth(growth)
    // Why the article isn't there stays on the screen.
    if (!lacksArticle()) set({ error: '' })
    return growth
  }

  /** The article of the address, or the scratch article of the de-AI tool. */
  async function articleOfView({ toolDraft }: GrowthState): Promise<GrowthArticle | null> {
    if (place.view === 'deai') return toolDraft ?? requestWechatGrowth('create', { accountId: null, kind: 'deai' })
    return place.view === 'write' && place.article ? requestWechatGrowth('read', { articleId: place.article }) : null
  }

  async function load() {
    const mine = shown
    set({ loading: true, error: '' })
    try {
      await Promise.all([leaving, saving.flushArticle()])
      const growth = await reload()
      const article = await articleOfView(growth)
      if (!article || !mine || mine !== shown) return
      saving.adoptArticle(article)
      const task = newestTask(growth.tasks, article.articleId)
      const settings = writerSettings(article.writing)
      // It was done while the user was elsewhere, and a press would have it done again.
      if (task?.status === 'succeeded' && isDoneWish(article.messages, settings.composer)) settings.composer = ''
      // Whoever fills untouched articles sees from it that this one is in the user's hands.
      if (place.view === 'write' && !deepEqual(settings, article.writing)) saving.editArticle({ writing: settings })
      set({ task, customLength: settings.customLength })
    } catch (error) {
      if (mine === shown) failed(error)
    } finally {
      if (mine === shown) set({ loading: false })
    }
  }

  /** The write view saves before it is left, and asks where that fails: who waited for a save here could never go. */
  async function openView(view: string, article?: string, account?: string) {
    const open = saving.store.read().article
    await navigate({
      to: '/wechat-growth/$view',
      params: { view },
      search: {
        article,
        account: account ?? (view === 'write' ? (open?.accountId ?? undefined) : undefined),
        from: view === 'write' ? comingFrom(place) : undefined,
      },
    })
  }

  /** On the workbench it is the one that the user sees chosen there, whatever the address said at first. */
  function accountOfNew(): string | null {
    const { growth, accountId } = store.read()
    const owner = saving.store.read().article?.accountId
    const wanted = place.view === 'write' ? place.account || owner || accountId : accountId
    const isKnown = growth === emptyGrowth || growth.accounts.some(account => account.accountId === wanted)
    return (isKnown && wanted) || null
  }

  return {
    place,
    store,
    saving,
    set,

    /** Shows the page until the returned function is called. */
    show() {
      shown = {}
      void load()
      const changed = () => void reload().catch(failed)
      /** A window that is closed takes the page with it; the save is on its way by then. */
      const leave = () => void saving.flushArticle().catch(() => {})
      window.addEventListener(growthChange, changed)
      window.addEventListener('pagehide', leave)
      // First: others may refuse, and after a refusal nobody is asked any more.
      const unregister = registerBeforeUpdateSave(saving.flushArticle, -1)
      return () => {
        shown = null
        clearTimeout(again)
        dismissToast(unsavedNotice)
        window.removeEventListener(growthChange, changed)
        window.removeEventListener('pagehide', leave)
        unregister()
        leaving = Promise.all([leaving, saving.close().catch(() => {})])
      }
    },

    reload,
    /** Shows the sentence above the page, and returns it. */
    failed,
    isShown: () => shown !== null,
    /** Leaves the banner as it is: the user hasn't asked for this one. */
    async refresh(isStill: () => boolean) {
      const growth = await requestWechatGrowth('state')
      if (isStill()) takeGrowth(growth)
    },
    /** After a failure: whatever is missing. */
    retry: () => (lacksArticle() ? load() : reload().catch(failed)),

    /** Saves what is unsaved; answers why that failed, or nothing. */
    saveTrouble: () => saving.flushArticle().then(() => '', sentenceOf),
    isRefused: () => !saving.isKept() || (refused && saving.store.read().unsaved.length > 0),
    giveUpEdits: saving.giveUp,

    openView,
    openArticle: (articleId: string) => openView('write', articleId),
    async back() {
      const account = saving.store.read().article?.accountId ?? undefined
      await navigate({ to: '/wechat-growth/$view', params: { view: place.from ?? 'articles' }, search: { account } })
    },

    /** Begins an article and opens it, for this account or the one that the page is about. Two presses begin one. */
    startNewArticle: (account?: string) =>
      once('article', async () => {
        await saving.flushArticle()
        const article = await tellWhile(
          '正在新建文章',
          requestWechatGrowth('create', { accountId: account || accountOfNew() }),
        )
        await openView('write', article.articleId, article.accountId ?? undefined)
      }),

    async copyArticle(articleId: string) {
      await saving.flushArticle()
      await requestWechatGrowth('copy', { articleId })
      toast.success('已复制')
    },
    async exportArticle(articleId: string) {
      await saving.flushArticle()
      await requestWechatGrowth('export', { articleId })
    },
  }
}

const sentenceOf = (error: unknown) => cleanBridgeError(error, '操作未完成，请重试')

/** Where "返回" leads from the write view. */
const comingFrom = ({ view, from }: GrowthPlace): GrowthPlace['from'] => {
  if (view === 'write') return from ?? 'articles'
  return (['console', 'accounts', 'account', 'articles'] as const).find(each => each === view)
}
