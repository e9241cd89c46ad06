import type { ArticlePatch, GrowthArticle, SavedArticle } from '#common/articles/records.ts'
import { picturesOf, withoutStored } from '#common/articles/stored-pictures.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { serialQueue } from '#common/queues.ts'
import { createStore } from '#ui/kit/store.ts'

type ArticleField = keyof ArticlePatch

export type OpenArticle = {
  /** The last copy from the main process with the user's changes in it; everything on the screen shows this one. */
  article: GrowthArticle | null
  /** The fields that the main process hasn't stored yet. */
  unsaved: readonly ArticleField[]
  /** Grows when the article has another text than the editor shows. */
  texts: number
}

export type ArticleSaving = ReturnType<typeof createArticleSaving>

type Parts = {
  save(article: { articleId: string; revisionId: string; patch: ArticlePatch }): Promise<SavedArticle>
  /** Hears the sentence of an autosave that failed; whoever waits for `flushArticle` hears it there. */
  failed(error: unknown): void
  pauseMs?: number
}

/** The open article and its way to the disk: one save after another, each behind a short pause of the user. */
export function createArticleSaving({ save, failed, pauseMs = 650 }: Parts) {
  const store = createStore<OpenArticle>({ article: null, unsaved: [], texts: 0 })
  const inOrder = serialQueue()
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Which change of a field is the last one: an answer settles only what was sent. */
  const changes = new Map<ArticleField, number>()
  let count = 0
  /** The pictures that the main process has of this revision; they don't go there again. */
  let stored: readonly string[] = []
  /** Why the text on the screen can't be kept, while it isn't the one that `article` holds. */
  let unkept: Error | null = null

  async function saveNow(): Promise<void> {
    const { article, unsaved } = store.read()
    if (!article || unsaved.length === 0) return
    const sent = new Map(changes)
    const patch: ArticlePatch = Object.fromEntries(unsaved.map(field => [field, article[field] ?? {}]))
    if (patch.blocks) patch.blocks = withoutStored(patch.blocks, stored)
    const { articleId, revisionId } = article
    const saved = await save({ articleId, revisionId, patch }).catch((error: Error) => {
      // Whatever it was: the next one relies on nothing.
      stored = []
      return error
    })
    const now = store.read()
    const isOpen = now.article?.articleId === articleId
    // The page took another revision in the meantime: whether that one holds what was sent, only a new save can tell.
    if (isOpen && now.article?.revisionId !== revisionId) return saveNow()
    if (saved instanceof Error) throw saved
    if (!isOpen || !now.article) return
    const later = now.unsaved.filter(field => changes.get(field) !== sent.get(field))
    const kept = Object.fromEntries(later.map(field => [field, now.article?.[field]]))
    if (patch.blocks) stored = picturesOf(article.blocks)
    store.set({ article: { ...now.article, ...saved, ...kept }, unsaved: later })
  }

  /** Saves what is unsaved, behind the saves that already run. Fails while the screen shows more than can be kept. */
  async function flushArticle(): Promise<void> {
    await inOrder(saveNow)
    if (unkept) throw unkept
  }

  function editArticle(patch: ArticlePatch) {
    const { article, unsaved } = store.read()
    if (!article) return
    if (patch.blocks) unkept = null
    const fields = Object.keys(patch) as ArticleField[]
    for (const field of fields) changes.set(field, ++count)
    store.set({ article: { ...article, ...patch }, unsaved: [...new Set([...unsaved, ...fields])] })
    saveSoon()
  }

  function saveSoon() {
    clearTimeout(timer)
    timer = setTimeout(() => void inOrder(saveNow).catch(failed), pauseMs)
  }

  return {
    store,

    /** Opens an article, or takes the copy of the main process in place of the user's. */
    adoptArticle(article: GrowthArticle | null) {
      clearTimeout(timer)
      changes.clear()
      stored = picturesOf(article?.blocks ?? [])
      unkept = null
      store.set({ article, unsaved: [], texts: store.read().texts + 1 })
    },

    /**
     * Takes the stored article as it is now and lays what the user hasn't saved over it; of that, only these fields
     * where some are named.
     */
    updateArticle(now: GrowthArticle, mine: readonly ArticleField[] = ['title', 'blocks', 'theme', 'writing']) {
      const { article, unsaved, texts } = store.read()
      const kept = unsaved.filter(field => mine.includes(field))
      const own = Object.fromEntries(kept.map(field => [field, article?.[field]]))
      const isNew = !kept.includes('blocks') && !deepEqual(article?.blocks, now.blocks)
      stored = picturesOf(now.blocks)
      if (isNew) unkept = null
      store.set({ article: { ...now, ...own }, unsaved: kept, texts: isNew ? texts + 1 : texts })
      // The save of it may have been refused for the old revision.
      if (kept.length > 0) saveSoon()
    },

    /** The stored article has another text now; the user's title and text are saved over it. */
    keepOwnText(now: GrowthArticle) {
      const { article } = store.read()
      if (!article) return
      const { title, blocks, theme, writing } = article
      stored = picturesOf(now.blocks)
      store.set({ article: { ...now, theme, writing } })
      editArticle({ title, blocks })
    },

    editArticle,
    /** A text that comes from elsewhere takes the place of the one in the editor; it is saved like the user's own. */
    replaceText({ title, blocks }: Pick<GrowthArticle, 'title' | 'blocks'>) {
      editArticle({ title, blocks })
      store.set({ texts: store.read().texts + 1 })
    },

    /** The text breaks a rule of articles. It stays on the screen, and nobody leaves it without knowing. */
    refuseBlocks(why: Error) {
      unkept = why
    },
    isKept: () => unkept === null,

    /** The user goes without what couldn't be saved. */
    giveUp() {
      unkept = null
      store.set({ unsaved: [] })
    },

    flushArticle,

    /** The last save of a page that goes. */
    close() {
      clearTimeout(timer)
      return flushArticle()
    },
  }
}
