import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { visibleChars } from '#common/articles/blocks.ts'
import { validateDesign } from '#common/articles/design.ts'
import { type ArticleKind, articleMoved, untitled } from '#common/articles/records.ts'
import { picturesOf } from '#common/articles/stored-pictures.ts'
import { FALLBACK_THEME, palettes } from '#common/articles/themes/palettes.ts'
import { validateBlocks } from '#common/articles/validate.ts'
import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { markOf, privateFolder } from '#platform/node/index.ts'
import { refuseLater, storedFile } from '#platform/node/stored-file.ts'
import { sha256 } from '../../sha256.ts'
import { createContent, openRecords } from './changes.ts'
import { createPictureFiles, mayHoldPictures } from './pictures.ts'
import { emptyStore, type GrowthStoreData, isGrowthKey, isStoreOf, isWriting, type StoredArticle } from './records.ts'
import { addResults, bringResults } from './results.ts'

const MOST_HISTORY = 20
const MOST_TITLE = 200

/** The folder of one user's articles. */
export const ownerFolder = (root: string, ownerId: string) => join(root, sha256(ownerId))

/** Drops the cover's unscaled original, which is several times its size and never read again. */
function dropSource(article: StoredArticle): void {
  const { cover } = article
  if (!cover || !('sourceSrc' in cover)) return
  const { sourceSrc, ...rest } = cover
  article.cover = rest
}

/**
 * Cache of the records that were read or written last, and by which store: parsing many articles with their histories
 * is slow.
 */
let known: { by: object; mark: string; data: GrowthStoreData } | undefined

/**
 * The articles, accounts and tasks of one user: one JSON file, and the pictures beside it. Records that were handed out
 * are immutable.
 */
export function createGrowthStore(root: string, ownerId: string) {
  if (typeof ownerId !== 'string' || ownerId === '') throw new Failure('请先登录')
  const folder = ownerFolder(root, ownerId)
  const file = join(folder, 'content-v1.json')
  const pictures = createPictureFiles(join(folder, 'pictures'))
  const contentOf = createContent(pictures)
  const stored = storedFile(file, {
    name: '公众号文章',
    parse,
    copy: 'previous',
    closed: '文章目录读取失败，请保留本地文件并重试',
  })
  const inOrder = serialQueue()

  function parse(text: string): GrowthStoreData {
    const data: unknown = JSON.parse(text)
    if (isRecord(data)) refuseLater(data.schemaVersion, 1)
    if (!isStoreOf(data, ownerId)) throw new Error('Not a store of this user')
    addResults(data)
    pictures.restore(data)
    // Not frozen while the JSON still contains pictures of an earlier version: the first save moves them into files.
    if (!mayHoldPictures(text)) pictures.freeze(data)
    return data
  }

  async function load(): Promise<GrowthStoreData> {
    // The mark is taken before reading: a file that is replaced in between must not pass for the one that was read.
    const mark = await markOf(file).catch(() => null)
    if (mark !== null && known?.by === stored && known.mark === mark) return known.data
    const data = (await stored.read()) ?? emptyStore(ownerId)
    known = mark === null ? undefined : { by: stored, mark, data }
    return data
  }

  async function save(data: GrowthStoreData, twice: boolean): Promise<void> {
    await privateFolder(folder)
    await stored.write(await contentOf(data), { twice })
    for (const part of [data, data.accounts, data.articles, data.tasks]) Object.freeze(part)
    // A missing mark only costs the cache; the file is saved.
    const mark = await markOf(file).catch(() => null)
    known = mark === null ? undefined : { by: stored, mark, data }
  }

  /** Replaces the file system's English messages by a sentence for the user. */
  function notWritten(cause: unknown): never {
    if (cause instanceof Failure) throw cause
    throw new Failure('文章未能保存到本机，请检查磁盘空间后重试', { cause })
  }

  const read = () => inOrder(load)

  /** Runs one atomic change of the stored records; when `change` fails, nothing is stored. */
  const update = <T>(change: (data: GrowthStoreData) => Promise<T> | T): Promise<T> =>
    inOrder(async () => {
      const before = await load()
      const { data, changed } = openRecords(before)
      const result = await change(data)
      data.articles.forEach(dropSource)
      // A new task's key is what finds a paid order again, so it is written to both copies.
      const isOrder = Object.keys(data.tasks).length > Object.keys(before.tasks).length
      await save(changed(), isOrder).catch(notWritten)
      return result
    })

  return {
    read,
    update,

    /** Creates an article. The creation id is an idempotency key: a second call returns the first one's article. */
    async createArticle(
      accountId: string | null = null,
      kind: ArticleKind = 'article',
      creationId?: string,
    ): Promise<StoredArticle> {
      if (kind !== 'article' && kind !== 'deai') throw new Failure('文章类型无效')
      if (creationId !== undefined && !isGrowthKey(creationId)) throw new Failure('文章创建身份无效')
      return update(data => {
        const earlier = data.articles.find(({ articleId }) => articleId === creationId)
        if (earlier) {
          const same = !earlier.deletedAt && earlier.kind === kind && earlier.accountId === accountId
          if (!same) throw new Failure('原文章已变更，请从文章管理打开')
          return earlier
        }
        if (accountId !== null && !data.accounts.some(account => account.accountId === accountId))
          throw new Failure('公众号不存在')
        const now = Date.now()
        const article: StoredArticle = {
          ownerId,
          accountId,
          kind,
          articleId: creationId ?? randomUUID(),
          revisionId: randomUUID(),
          title: untitled,
          blocks: [],
          results: [],
          theme: FALLBACK_THEME,
          messages: [],
          history: [],
          createdAt: now,
          updatedAt: now,
        }
        data.articles.unshift(article)
        return article
      })
    },

    /**
     * `patch` may hold title, blocks, theme, design and writing; null takes a design away. `results` are those of the
     * earlier state that `patch` brings back.
     */
    saveArticle: (id: string, revision: string, patch: PlainRecord, results?: string[]): Promise<StoredArticle> =>
      update(async data => {
        const article = articleOf(data, id)
        if (article.revisionId !== revision) throw new Failure(articleMoved)
        const writing = patch.writing ?? article.writing ?? {}
        if (!isWriting(writing)) throw new Failure('写作设置无效')
        const stored = article.design ?? null
        const design = patch.design === undefined ? stored : patch.design === null ? null : validateDesign(patch.design)
        const blocks =
          patch.blocks === undefined ? article.blocks : validateBlocks(patch.blocks, picturesOf(article.blocks))
        const { title = article.title } = patch
        if (typeof title !== 'string' || title.length > MOST_TITLE) throw new Failure('标题过长')
        const theme = isWhole(patch.theme, 0, palettes.length - 1) ? patch.theme : article.theme

        article.writing = writing
        await pictures.keep([blocks, article.blocks]).catch(notWritten)
        const text = (value: unknown) => pictures.stringify(value)
        const body = text(blocks)
        const hasNewText = (state: Pick<StoredArticle, 'blocks'>) =>
          state.blocks.length === blocks.length && text(state.blocks) === body
        const hasOtherText = !hasNewText(article)
        // An undo or redo across a generated text brings an earlier one back, too. One within typing doesn't.
        const earlier = hasOtherText ? article.history.findLast(hasNewText) : undefined
        const brought = results ?? (earlier?.replaced && earlier.results)
        const changed =
          title !== article.title ||
          theme !== article.theme ||
          text(design) !== text(stored) ||
          hasOtherText ||
          (brought && text(brought) !== text(article.results))
        if (changed) {
          pushHistory(article, { replaced: brought !== undefined })
          Object.assign(article, { title, blocks, design, theme, words: visibleChars(blocks) })
          if (brought) bringResults(data, article, brought)
        }
        return article
      }),

    whenIdle: inOrder.idle,
  }
}

export type GrowthStore = ReturnType<typeof createGrowthStore>

/** The article with this id; fails for a deleted one. */
export function articleOf(data: GrowthStoreData, id: unknown): StoredArticle {
  const article = data.articles.find(({ articleId, deletedAt }) => articleId === id && !deletedAt)
  if (!article) throw new Failure('文章不存在')
  return article
}

/**
 * Keeps the article's present state in its history and opens a new revision, for the change that follows. Each pause in
 * typing makes a state, so these make room first.
 */
export function pushHistory(article: StoredArticle, { replaced = false } = {}): void {
  const { revisionId, title, blocks, results, theme, design = null, updatedAt, history } = article
  const typed = history.findIndex(row => !row.replaced)
  const earlier = history.length < MOST_HISTORY ? history : history.toSpliced(Math.max(0, typed), 1)
  const state = { revisionId, title, blocks, results, theme, design, updatedAt }
  article.history = [...earlier, replaced ? { ...state, replaced } : state]
  openRevision(article)
}

export function openRevision(article: StoredArticle): void {
  article.revisionId = randomUUID()
  article.updatedAt = Date.now()
}
