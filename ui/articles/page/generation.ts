import { visibleChars } from '#common/articles/blocks.ts'
import { articleMoved, type GrowthArticle, versionGone } from '#common/articles/records.ts'
import type { GrowthWorkflow, PublicTask } from '#common/articles/tasks.ts'
import { singleFlight } from '#common/queues.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { requestWechatGrowth } from '../request.ts'
import { buildGrowthTask, isCompletedRequest, topicWith, writerSettings } from './brief.ts'
import type { GrowthPage } from './page.ts'
import { hasOwnText, isActiveTask, isBusy, isWaiting, tasksOf, topicsOf } from './tasks.ts'

export type Generation = ReturnType<typeof createGeneration>

type GenerationOptions = {
  /** Built from the writing settings if omitted. */
  instruction?: string
  coverFeedback?: string
  /** The text to work on in the de-AI tool. */
  sourceText?: string
}

const firstCover = '结合这篇文章的主题和品牌背景，生成一张有设计感的公众号封面，不要文字。'
/** Workflows that follow the user's own words and replace the text. */
const textWorkflows: readonly GrowthWorkflow[] = ['write', 'remix', 'rewrite']
/** May mean the selected part; without a selection, the whole article. */
const meansPart = /选中|这一?段/
/** Can only mean the selected part. */
const namesSelection = /选中的?[这那些一两三几个]{0,3}(?:段|句|部分|文字|内容)/

/** The tasks whose suggestions were shown before, in any page: a title that is typed after that stays. */
const shownTopics = new Set<string>()

/** Generations for the open article: starts them, polls them, and merges their results into the page. */
export function createGeneration(page: GrowthPage) {
  const { store, set, saving } = page
  const once = singleFlight()
  /** The key of the last task whose message was shown. */
  let lastShown = ''
  /** The error of the last failed poll, until one succeeds. */
  let pollError = ''
  const openArticle = () => saving.store.read().article

  function taskFor(
    workflow: GrowthWorkflow,
    { articleId, blocks, writing }: GrowthArticle,
    options: GenerationOptions,
  ) {
    const settings = writerSettings(writing)
    const { topic, customLength, selectedBlocks } = store.read()
    const wanted = options.instruction || settings.composer
    const selected = selectedBlocks()
    if (textWorkflows.includes(workflow) && namesSelection.test(wanted) && selected.length === 0)
      throw new Error('请先在正文里选中要修改的段落')
    return buildGrowthTask({
      ...options,
      workflow,
      settings,
      customLength,
      topics: topicsOf(store.read(), articleId),
      selectedTopic: topic,
      bodyWords: visibleChars(blocks),
      selectedBlocks: workflow === 'rewrite' && meansPart.test(wanted) ? selected : undefined,
    })
  }

  /** Starts a generation for the open article, unless one is running. Returns its task, or null if none was started. */
  async function start(workflow: GrowthWorkflow, options: GenerationOptions = {}): Promise<PublicTask | null> {
    const state = store.read()
    if (isBusy(state) || state.loading) return null
    set({ starting: workflow })
    try {
      await saving.flushArticle()
      const article = openArticle()
      if (!article) return null
      const { articleId } = article
      const key = crypto.randomUUID()
      const task = await requestWechatGrowth('generate', { articleId, key, task: taskFor(workflow, article, options) })
      if (openArticle()?.articleId === articleId) {
        const { dialog } = store.read()
        // A dialog that was opened since the press stays.
        set({ task, starting: null, error: '', dialog: dialog === state.dialog ? null : dialog })
      }
      // Ended tasks aren't polled, so their message is shown here.
      if (!isActiveTask(task)) tell(task)
      return task
    } catch (error) {
      if (page.isShown()) toastFailure(error)
      return null
    } finally {
      set({ starting: null })
    }
  }

  function tell({ key, status, message }: PublicTask) {
    if (!message || lastShown === key) return
    lastShown = key
    const isFine = status === 'succeeded' || status === 'review'
    // The message is the toast's id, so repeated ones aren't stacked.
    if (isFine) toast.info(message, { id: message })
    else toast.error(message, { id: message })
  }

  /** Clears the composer if its text was the request just completed; newly typed text stays. */
  function clearComposer() {
    const { messages = [], writing } = openArticle() ?? {}
    if (isCompletedRequest(messages, writing?.composer)) saving.editArticle({ writing: { ...writing, composer: '' } })
  }

  /** Merges the finished article into the page. Returns the task as the user should see it. */
  async function takeResult(task: PublicTask, isStill: () => boolean): Promise<PublicTask | null> {
    const { result, articleId, workflow } = task
    const now = await requestWechatGrowth('read', { articleId })
    // The next poll takes it once the user has finished the word, which then counts as his own text.
    if (!isStill() || saving.store.read().composing) return null
    if (task.status === 'succeeded' && result?.blocks && hasOwnText(saving.store.read())) {
      const kept = await requestWechatGrowth('setAside', { key: task.key })
      saving.keepOwnText(now)
      clearComposer()
      // A failure is reported by the autosave that follows.
      await saving.flushArticle().catch(() => {})
      return kept
    }
    saving.updateArticle(now)
    // The instruction of a task that wasn't finished stays, to be sent again.
    if (task.withdrawn) return task
    clearComposer()
    if (task.status === 'review') return task
    // Neither an open dialog nor a caret in a text is interrupted: both results have buttons of their own.
    const isOccupied =
      document.querySelector('[role="dialog"]') || document.activeElement?.matches('iframe, :read-write')
    if (workflow === 'cover' && !isOccupied) set({ dialog: 'cover' })
    if (result?.titles) set({ titles: result.titles, ...(!isOccupied && { dialog: 'titles' }) })
    return task
  }

  async function follow(isStill: () => boolean): Promise<void> {
    const followed = store.read().task
    if (!isActiveTask(followed) || !followed) return
    // If the result is already in the stored article, saves are refused until the page has merged it.
    await saving.flushArticle().catch(error => {
      if ((error as Error).message !== articleMoved) throw error
    })
    const task = await requestWechatGrowth('task', { key: followed.key })
    const isSame = () => isStill() && store.read().task?.key === followed.key
    if (!isSame()) return
    if (isActiveTask(task)) return set({ task })
    tell(task)
    const hasResult = task.status === 'succeeded' || isWaiting(task)
    const ended = hasResult ? await takeResult(task, isSame) : task
    if (!ended) return
    // The task is updated first: the buttons depend on it.
    set({ task: ended })
    await page.reload()
  }

  /** Polls the running task once; an error stays above the page until a poll succeeds. */
  const ask = (isStill: () => boolean = page.isShown) =>
    once('task', async () => {
      try {
        await follow(isStill)
        if (pollError && store.read().error === pollError) set({ error: '' })
        pollError = ''
      } catch (error) {
        if (isStill()) pollError = page.failed(error)
      }
    })

  return {
    start,
    ask,
    makeCover: () => start('cover', { instruction: firstCover }),

    /** Sends the composer's text: writes an empty article, or rewrites the present one. */
    async send() {
      const article = openArticle()
      if (!article) return
      await start(article.blocks.length > 0 ? 'rewrite' : 'write')
    },

    /** Called when suggestions are shown: drops a topic that was chosen from earlier ones, but none that was typed. */
    takeTopics() {
      const article = openArticle()
      if (!article) return
      const lists = tasksOf(store.read(), article.articleId)
      const [newest, ...earlier] = lists.flatMap(({ key, result }) => (result?.topics ? { key, ...result } : []))
      if (!newest || shownTopics.has(newest.key)) return
      shownTopics.add(newest.key)
      const settings = writerSettings(article.writing)
      const { title } = settings
      const present = topicWith(title, newest.topics) ?? null
      if (store.read().topic) set({ topic: present })
      if (!present && earlier.some(({ topics }) => topicWith(title, topics)))
        saving.editArticle({ writing: { ...settings, title: '' } })
    },

    async cancel(key: string) {
      await requestWechatGrowth('cancel', { key })
      await ask()
    },

    /** "使用生成结果": replaces the user's text by the result of this task, which needn't be the last one. */
    async accept({ key, result }: PublicTask) {
      await saving.flushArticle()
      const article = openArticle()
      if (!article) return
      const { articleId, revisionId } = article
      const accepted = await requestWechatGrowth('accept', { articleId, revisionId, key })
      if (!page.isShown()) return
      saving.updateArticle(accepted, result?.blocks ? ['writing'] : undefined)
      clearComposer()
      await page.reload()
    },

    /** "恢复生成前的正文": brings back what this task's result has replaced. In the editor that is one undo step. */
    async restore({ replacedRevisionId: historyId, result }: PublicTask) {
      await saving.flushArticle()
      const article = openArticle()
      if (!article || !historyId) return
      const { articleId, revisionId, title, theme } = article
      const restored = await requestWechatGrowth('restore', { articleId, revisionId, historyId }).catch(error => {
        throw (error as Error).message === versionGone ? new Error('生成前的正文已不在最近二十个版本中') : error
      })
      if (!page.isShown()) return
      saving.updateArticle(restored, ['writing'])
      // The version has a theme and a title of its own, but those that the user has chosen since then stay.
      saving.editArticle({ theme, title: title === result?.title ? restored.title : title })
      toast.success('已恢复生成前的正文')
      // Its result can be used again, and so can those of later tasks.
      await page.reload()
    },

    /** Generates the missing pictures of a finished article. */
    async retryMedia({ key }: PublicTask) {
      await saving.flushArticle()
      const article = openArticle()
      if (!article) return
      const { articleId, revisionId } = article
      const task = await requestWechatGrowth('retryMedia', { key, articleId, revisionId })
      // The same task ends a second time, and its message must be shown again.
      lastShown = ''
      set({ task })
      await page.reload()
    },
  }
}
