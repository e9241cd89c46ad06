import { articleMoved, type GrowthArticle } from '#common/articles/records.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { singleFlight } from '#common/queues.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { dismissToast, tellWhile, toast } from '#ui/kit/notices/toasts.ts'
import { registerBeforeUpdateSave } from '#ui/kit/session/before-update-saves.ts'
import { createStore } from '#ui/kit/store.ts'
import { createArticleSaving } from '../editor/saving.ts'
import { type GrowthState, growthChange, requestWechatGrowth } from '../request.ts'
import { isCompletedRequest, writerSettings } from './brief.ts'
import { emptyGrowth, firstState, type GrowthPageState, type GrowthPlace } from './state.ts'
import { currentTask, isActiveTask } from './tasks.ts'

export type GrowthPage = ReturnType<typeof createGrowthPage>

const unsavedNotice = 'article-save'
const SAVE_AGAIN_MS = 10_000

/** The final saves of pages that were left. Loading waits for them, so that it doesn't read an outdated article. */
let leaving: Promise<unknown> = Promise.resolve()

/** State and operations of one view of the articles, as long as it is mounted. */
export function createGrowthPage(place: GrowthPlace) {
  const store = createStore<GrowthPageState>({ ...firstState, accountId: place.account })
  /** The last save has failed, or is still unanswered: closing the page would lose it. */
  let saveFailed = false
  let again: ReturnType<typeof setTimeout> | undefined
  const saving = createArticleSaving({
    async save(article) {
      saveFailed = true
      const saved = await requestWechatGrowth('save', { ...article, brief: true })
      saveFailed = false
      dismissToast(unsavedNotice)
      return saved
    },
    failed(error) {
      // Refused because a generation has just changed the article: the next poll merges both, and saves again.
      if (isActiveTask(store.read().task) && sentenceOf(error) === articleMoved) return
      toast.error(sentenceOf(error), { id: unsavedNotice, duration: Number.POSITIVE_INFINITY })
      saveAgainSoon()
    },
  })
  /** Retries a failed save, since without further typing no autosave would follow. */
  function saveAgainSoon() {
    clearTimeout(again)
    if (shown) again = setTimeout(() => void saving.flushArticle().catch(saveAgainSoon), SAVE_AGAIN_MS)
  }
  /**
   * Saves all, as the article is about to be left. A word that an input method is composing is no change yet: blurring
   * its field commits it.
   */
  function saveToLeave(): Promise<void> {
    if (saving.store.read().composing && document.activeElement instanceof HTMLElement) document.activeElement.blur()
    return saving.flushArticle()
  }
  const once = singleFlight()
  /** A token for the present mount; null when unmounted, so that late answers are ignored. */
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

  /**
   * Stores the lists and follows the open article's task in them. One that is followed while it runs is up to its polls,
   * and an outdated list doesn't start it again.
   */
  function adoptState(growth: GrowthState) {
    const articleId = saving.store.read().article?.articleId
    const { task } = store.read()
    const listed = articleId ? currentTask(growth.tasks, articleId) : null
    const isOutdated = isActiveTask(listed) && listed?.key === task?.key
    set({ growth, task: isActiveTask(task) || isOutdated ? task : listed })
  }

  async function reload() {
    const growth = await requestWechatGrowth('state')
    adoptState(growth)
    // The error that explains a missing article stays.
    if (!lacksArticle()) set({ error: '' })
    return growth
  }

  /** The article named in the URL, or the scratch article of the de-AI tool. */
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
      const task = currentTask(growth.tasks, article.articleId)
      const settings = writerSettings(article.writing)
      // The request was completed while the page was closed: left in the composer, it could be sent twice.
      if (task?.status === 'succeeded' && isCompletedRequest(article.messages, settings.composer))
        settings.composer = ''
      // Stored settings mark the article as opened: the hand-off of a topic only fills untouched articles.
      if (place.view === 'write' && !deepEqual(settings, article.writing)) saving.editArticle({ writing: settings })
      set({ task, customLength: settings.customLength })
    } catch (error) {
      if (mine === shown) failed(error)
    } finally {
      if (mine === shown) set({ loading: false })
    }
  }

  /** Doesn't wait for a save: `LeaveGuard` does, and lets the user leave when it fails. */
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

  /** The account for a new article. Outside the write view it is the selected one, whatever the URL says. */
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

    /** Mounts the page. Returns the function that unmounts it. */
    show() {
      shown = {}
      void load()
      const changed = () => void reload().catch(failed)
      /**
       * Closing the window discards the page, but a request already sent still reaches the main process. On a busy
       * computer one that is only sent with the last event is overtaken by the page's end.
       */
      const leave = () => void saveToLeave().catch(() => {})
      const leavingEvents = ['beforeunload', 'pagehide'] as const
      window.addEventListener(growthChange, changed)
      for (const name of leavingEvents) window.addEventListener(name, leave)
      // Priority -1, before all others: the saves stop at the first one that refuses.
      const unregister = registerBeforeUpdateSave(saving.flushArticle, -1)
      return () => {
        shown = null
        clearTimeout(again)
        dismissToast(unsavedNotice)
        window.removeEventListener(growthChange, changed)
        for (const name of leavingEvents) window.removeEventListener(name, leave)
        unregister()
        leaving = Promise.all([leaving, saving.close().catch(() => {})])
      }
    },

    reload,
    /** Shows the error above the page and returns its message. */
    failed,
    isShown: () => shown !== null,
    /** A background reload, which leaves the error banner unchanged. */
    async refresh(isStill: () => boolean) {
      const growth = await requestWechatGrowth('state')
      if (isStill()) adoptState(growth)
    },
    /** Loads what is missing after a failure. */
    retry: () => (lacksArticle() ? load() : reload().catch(failed)),

    /** Saves all changes before the article is left. Resolves to the error message, or "" after success. */
    saveOrExplain: () => saveToLeave().then(() => '', sentenceOf),
    hasFailedSave: () => !saving.isValid() || (saveFailed && saving.store.read().unsaved.length > 0),
    discardChanges: saving.discardChanges,

    openView,
    openArticle: (articleId: string) => openView('write', articleId),
    async back() {
      const account = saving.store.read().article?.accountId ?? undefined
      await navigate({ to: '/wechat-growth/$view', params: { view: place.from ?? 'articles' }, search: { account } })
    },

    /** Creates an article and opens it. A second click meanwhile creates no other. */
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

/** The view to which "返回" leads from the write view. */
const comingFrom = ({ view, from }: GrowthPlace): GrowthPlace['from'] => {
  if (view === 'write') return from ?? 'articles'
  return (['console', 'accounts', 'account', 'articles'] as const).find(each => each === view)
}
