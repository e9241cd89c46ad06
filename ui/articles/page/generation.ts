import { visibleChars } from '#common/articles/blocks.ts'
import { articleMoved, type GrowthArticle } from '#common/articles/records.ts'
import type { GrowthWorkflow, PublicTask } from '#common/articles/tasks.ts'
import { singleFlight } from '#common/queues.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { requestWechatGrowth } from '../request.ts'
import { buildGrowthTask, isDoneWish, writerSettings } from './brief.ts'
import type { GrowthPage } from './page.ts'
import { hasOwnText, isActiveTask, isBusy, topicsOf } from './tasks.ts'

export type Generation = ReturnType<typeof createGeneration>

type GenerationWish = {
  /** Without one the writer's fields say what is wanted. */
  instruction?: string
  coverFeedback?: string
  /** The text of the de-AI tool that this is about. */
  sourceText?: string
  /** The paragraphs that are selected in the editor, if there is one. */
  selectedBlocks?(): string[]
}

const firstCover = '结合这篇文章的主题和品牌背景，生成一张有设计感的公众号封面，不要文字。'
const namesSelection = /选中|这一?段/

/** What a model does for the open article: asked for, followed, and brought into the page. */
export function createGeneration(page: GrowthPage) {
  const { store, set, saving } = page
  const once = singleFlight()
  /** The last task whose message was told. */
  let told = ''
  /** Why the last question was not answered. */
  let trouble = ''
  const openArticle = () => saving.store.read().article

  function taskFor(workflow: GrowthWorkflow, { articleId, blocks, writing }: GrowthArticle, wish: GenerationWish) {
    const settings = writerSettings(writing)
    const wanted = wish.instruction || settings.composer.trim() || settings.title
    const isPart = workflow === 'rewrite' && namesSelection.test(wanted)
    const { topic, customLength } = store.read()
    return buildGrowthTask({
      ...wish,
      workflow,
      settings,
      customLength,
      topics: topicsOf(store.read(), articleId),
      selectedTopic: topic,
      bodyWords: visibleChars(blocks),
      selectedBlocks: isPart ? wish.selectedBlocks?.() : undefined,
    })
  }

  /** Begins a generation for the open article, unless one runs. Answers its task, or null where it didn't begin. */
  async function start(workflow: GrowthWorkflow, wish: GenerationWish = {}): Promise<PublicTask | null> {
    const state = store.read()
    if (isBusy(state) || state.loading) return null
    set({ starting: workflow })
    try {
      await saving.flushArticle()
      const article = openArticle()
      if (!article) return null
      const { articleId } = article
      const key = crypto.randomUUID()
      const task = await requestWechatGrowth('generate', { articleId, key, task: taskFor(workflow, article, wish) })
      if (openArticle()?.articleId === articleId) set({ task, starting: null, error: '', dialog: null, setAside: null })
      // Nobody asks again about one that couldn't even begin.
      if (!isActiveTask(task)) tell(task)
      // It has begun, whether or not the lists can follow.
      await page.reload().catch(page.failed)
      return task
    } catch (error) {
      if (page.isShown()) toastFailure(error)
      return null
    } finally {
      set({ starting: null })
    }
  }

  function tell({ key, status, message }: PublicTask) {
    if (!message || told === key) return
    told = key
    const isFine = status === 'succeeded' || status === 'review'
    // Whoever stops and begins again and again reads it once.
    if (isFine) toast.info(message, { id: message })
    else toast.error(message, { id: message })
  }

  /** What was typed for the last task has been done; a new wish stays. */
  function clearWish() {
    const { messages = [], writing } = openArticle() ?? {}
    if (isDoneWish(messages, writing?.composer)) saving.editArticle({ writing: { ...writing, composer: '' } })
  }

  /** Brings the article as it is now into the page. Answers how the task stands for the user. */
  async function takeResult(task: PublicTask, isStill: () => boolean): Promise<PublicTask | null> {
    const { result, articleId, workflow } = task
    const now = await requestWechatGrowth('read', { articleId })
    if (!isStill()) return null
    if (result?.blocks && hasOwnText(saving.store.read())) {
      saving.keepOwnText(now)
      clearWish()
      // Should it fail, the user hears it from the save that follows by itself.
      await saving.flushArticle().catch(() => {})
      set({ setAside: now })
      return { ...task, status: 'review', message: '文章已更新，生成结果已保留' }
    }
    saving.updateArticle(now)
    clearWish()
    if (workflow === 'cover') set({ dialog: 'cover' })
    if (result?.titles) set({ titles: result.titles, dialog: 'titles' })
    return task
  }

  async function follow(isStill: () => boolean): Promise<void> {
    const followed = store.read().task
    if (!isActiveTask(followed) || !followed) return
    // The result may be in the article already: then only bringing it in lets the next save through.
    await saving.flushArticle().catch(error => {
      if ((error as Error).message !== articleMoved) throw error
    })
    const task = await requestWechatGrowth('task', { key: followed.key })
    const isSame = () => isStill() && store.read().task?.key === followed.key
    if (!isSame()) return
    if (isActiveTask(task)) return set({ task })
    tell(task)
    const ended = task.status === 'succeeded' ? await takeResult(task, isSame) : task
    if (!ended) return
    // The buttons wait for the task; the lists can follow.
    set({ task: ended })
    await page.reload()
  }

  /** One question about the running task; a failure stands above the page until an answer comes. */
  const ask = (isStill: () => boolean = page.isShown) =>
    once('task', async () => {
      try {
        await follow(isStill)
        if (trouble && store.read().error === trouble) set({ error: '' })
        trouble = ''
      } catch (error) {
        if (isStill()) trouble = page.failed(error)
      }
    })

  return {
    start,
    ask,
    makeCover: () => start('cover', { instruction: firstCover }),

    /** Begins what the composer's text asks for. */
    async send(selectedBlocks: () => string[]) {
      const article = openArticle()
      if (!article) return
      await start(article.blocks.length > 0 ? 'rewrite' : 'write', { selectedBlocks })
    },

    async cancel(key: string) {
      await requestWechatGrowth('cancel', { key })
      await ask()
    },

    /** "使用生成结果": the result takes the place of the user's text. */
    async accept() {
      const { task, setAside } = store.read()
      if (!task) return
      if (setAside) saving.replaceText(setAside)
      else {
        await saving.flushArticle()
        const article = openArticle()
        if (!article) return
        const { articleId, revisionId } = article
        const accepted = await requestWechatGrowth('accept', { articleId, revisionId, key: task.key })
        if (!page.isShown()) return
        saving.updateArticle(accepted, task.result?.blocks ? ['writing'] : undefined)
      }
      clearWish()
      set({ setAside: null, task: { ...task, status: 'succeeded', message: '' } })
      await page.reload()
    },

    /** Makes the pictures that are missing in a finished article. */
    async retryMedia({ key }: PublicTask) {
      await saving.flushArticle()
      const article = openArticle()
      if (!article) return
      const { articleId, revisionId } = article
      const task = await requestWechatGrowth('retryMedia', { key, articleId, revisionId })
      // It ends a second time.
      told = ''
      set({ task })
      await page.reload()
    },
  }
}
