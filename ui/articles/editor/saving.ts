import type { ArticleBlock } from '#common/articles/blocks.ts'
import { type ArticlePatch, type GrowthArticle, type SavedArticle, withinLength } from '#common/articles/records.ts'
import { picturesOf, withoutStored } from '#common/articles/stored-pictures.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { serialQueue } from '#common/queues.ts'
import { createStore } from '#ui/kit/store.ts'

type ArticleField = keyof ArticlePatch

export type OpenArticle = {
  /** The copy from the main process with the user's unsaved changes applied (optimistic update). */
  article: GrowthArticle | null
  /** The changed fields that the main process hasn't stored yet. */
  unsaved: readonly ArticleField[]
  /** Version counter of the text: a higher number tells the editor to load the text again. */
  textVersion: number
  /** An input method (IME) is composing a word of title or text. `article` lacks it until it is committed. */
  composing: boolean
  /** The revisions before the present one that have the same title and text, in another theme. */
  sameText: readonly string[]
}

export type ArticleSaving = ReturnType<typeof createArticleSaving>

type Parts = {
  save(article: { articleId: string; revisionId: string; patch: ArticlePatch }): Promise<SavedArticle>
  /** Called when an autosave fails; `flushArticle` rejects instead. */
  failed(error: unknown): void
  pauseMs?: number
}

/** The open article and its autosave: debounced, one save at a time. */
export function createArticleSaving({ save, failed, pauseMs = 650 }: Parts) {
  const store = createStore<OpenArticle>({
    article: null,
    unsaved: [],
    textVersion: 0,
    composing: false,
    sameText: [],
  })
  const inOrder = serialQueue()
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The number of each field's last change: an answer only marks as saved what hasn't changed since the request. */
  const changes = new Map<ArticleField, number>()
  let count = 0
  /** The pictures that the main process already holds for this revision; they aren't sent again. */
  let stored: readonly string[] = []
  /** The texts before and after each replacement in the editor: an undo or redo may bring them back. */
  let replacements: ArticleBlock[][] = []
  /** Those that an undo or redo has brought back and that wait for their save. */
  let returned: ArticleBlock[][] = []
  /** Why the text on the screen is invalid; meanwhile `article` holds the last valid one. */
  let invalidity: Error | null = null

  async function saveNow(): Promise<void> {
    const { article, unsaved } = store.read()
    if (!article || unsaved.length === 0) return
    const sent = new Map(changes)
    const patch: ArticlePatch = Object.fromEntries(unsaved.map(field => [field, article[field] ?? {}]))
    const blocks = patch.blocks && (returned[0] ?? patch.blocks)
    if (blocks) patch.blocks = withoutStored(blocks, stored)
    // The text on the screen is a later one: it follows in a save of its own.
    const isEarlier = blocks !== undefined && blocks !== article.blocks
    if (isEarlier) sent.delete('blocks')
    const { articleId, revisionId } = article
    const saved = await save({ articleId, revisionId, patch }).catch((error: Error) => {
      // After a failed save it is unknown which pictures are stored: the next save sends them all.
      stored = []
      return error
    })
    const now = store.read()
    const isOpen = now.article?.articleId === articleId
    // The page has adopted another revision meanwhile, which may lack these changes: they are saved on top of it.
    if (isOpen && now.article?.revisionId !== revisionId) return saveNow()
    if (saved instanceof Error) throw saved
    if (!isOpen || !now.article) return
    const later = now.unsaved.filter(field => changes.get(field) !== sent.get(field))
    const kept = Object.fromEntries(later.map(field => [field, now.article?.[field]]))
    if (blocks) stored = picturesOf(blocks)
    // Only the first: after a redo and another undo the same text waits once more.
    if (returned[0] === blocks) returned.shift()
    const sameText = 'title' in patch || blocks ? [] : [...new Set([...now.sameText, revisionId])]
    store.set({ article: { ...now.article, ...saved, ...kept }, unsaved: later, sameText })
    if (isEarlier) return saveNow()
  }

  /** Saves all unsaved changes, after the saves in the queue. Rejects while the text on the screen is invalid. */
  async function flushArticle(): Promise<void> {
    await inOrder(saveNow)
    if (invalidity) throw invalidity
  }

  function editArticle({ ...patch }: ArticlePatch) {
    const { article, unsaved } = store.read()
    if (!article) return
    if (patch.writing) patch.writing = withinLength(patch.writing)
    const { blocks } = patch
    if (blocks) invalidity = null
    if (!unsaved.includes('blocks')) returned = []
    const fields = Object.keys(patch) as ArticleField[]
    for (const field of fields) changes.set(field, ++count)
    store.set({ article: { ...article, ...patch }, unsaved: [...new Set([...unsaved, ...fields])] })
    // An undo or redo across a generated text. The store recognises it by this very text, so no later one may overtake it.
    if (blocks && replacements.some(each => deepEqual(each, blocks))) {
      returned.push(blocks)
      autosave()
    } else saveSoon()
  }

  function autosave() {
    clearTimeout(timer)
    void inOrder(saveNow).catch(failed)
  }

  function saveSoon() {
    clearTimeout(timer)
    timer = setTimeout(autosave, pauseMs)
  }

  return {
    store,

    /** Opens an article and drops the user's unsaved changes. */
    adoptArticle(article: GrowthArticle | null) {
      clearTimeout(timer)
      changes.clear()
      stored = picturesOf(article?.blocks ?? [])
      replacements = []
      invalidity = null
      store.set({ article, unsaved: [], textVersion: store.read().textVersion + 1, sameText: [] })
    },

    /**
     * Adopts the stored article and keeps the user's unsaved changes on top of it; only those to the fields in `mine`,
     * if given.
     */
    updateArticle(now: GrowthArticle, mine: readonly ArticleField[] = ['title', 'blocks', 'theme', 'writing']) {
      const { article, unsaved, textVersion } = store.read()
      const kept = unsaved.filter(field => mine.includes(field))
      const own = Object.fromEntries(kept.map(field => [field, article?.[field]]))
      const isNew = !kept.includes('blocks') && !deepEqual(article?.blocks, now.blocks)
      stored = picturesOf(now.blocks)
      if (isNew) {
        invalidity = null
        replacements.push(article?.blocks ?? [], now.blocks)
      }
      store.set({
        article: { ...now, ...own },
        unsaved: kept,
        textVersion: isNew ? textVersion + 1 : textVersion,
        sameText: [],
      })
      // The last save of these changes may have been refused because of the outdated revision.
      if (kept.length > 0) saveSoon()
    },

    /** Adopts the stored article but overwrites its title and text with the user's. */
    keepOwnText(now: GrowthArticle) {
      const { article } = store.read()
      if (!article) return
      const { title, blocks, theme, writing } = article
      stored = picturesOf(now.blocks)
      store.set({ article: { ...now, theme, writing } })
      editArticle({ title, blocks })
    },

    editArticle,

    /** Called when a composition begins and ends. */
    compose(composing: boolean) {
      if (composing !== store.read().composing) store.set({ composing })
    },

    /** Records that the text on the screen is invalid, so that the page warns before it is left. */
    markInvalid(why: Error) {
      invalidity = why
    },
    isValid: () => invalidity === null,

    /** Discards the unsaved changes. */
    discardChanges() {
      invalidity = null
      store.set({ unsaved: [] })
    },

    flushArticle,

    /** Saves once more when the page is left. */
    close() {
      clearTimeout(timer)
      return flushArticle()
    },
  }
}
