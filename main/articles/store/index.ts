import { randomUUID } from 'node:crypto'
import { copyFile, link, readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { validateDesign } from '#common/articles/design.ts'
import { visibleChars } from '#common/articles/plain-text.ts'
import { type ArticleKind, articleMoved, untitled } from '#common/articles/records.ts'
import { picturesOf } from '#common/articles/stored-pictures.ts'
import { FALLBACK_THEME, palettes } from '#common/articles/themes/palettes.ts'
import { validateBlocks } from '#common/articles/validate.ts'
import { isWhole, type PlainRecord } from '#common/checks.ts'
import { codeOf, Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { patiently, privateFolder, writeAtomic } from '#platform/node/index.ts'
import { sha256 } from '../sha256.ts'
import { createPictureFiles } from './pictures.ts'
import { emptyStore, type GrowthStoreData, isGrowthKey, isStoreOf, isWriting, type StoredArticle } from './records.ts'

const MOST_HISTORY = 20
const MOST_TITLE = 200

/** Where everything of one user's articles lies. */
export const ownerFolder = (root: string, ownerId: string) => join(root, sha256(ownerId))

/** How the main file was found. Only one that is sound may take the backup's place. */
type Condition = 'sound' | 'missing' | 'damaged' | 'unreadable'

/** The articles, accounts and tasks of one user: one JSON file, and the pictures beside it. */
export function createGrowthStore(root: string, ownerId: string) {
  if (typeof ownerId !== 'string' || ownerId === '') throw new Failure('请先登录')
  const folder = ownerFolder(root, ownerId)
  const file = join(folder, 'content-v1.json')
  const backup = `${file}.bak`
  const pictures = createPictureFiles(join(folder, 'pictures'))
  const inOrder = serialQueue()

  const unreadable = (cause: unknown) => new Failure('文章目录读取失败，请保留本地文件并重试', { cause })

  function parse(text: string): GrowthStoreData {
    const data: unknown = JSON.parse(text)
    if (!isStoreOf(data, ownerId)) throw new Error('Not a store of this user')
    pictures.restore(data)
    return data
  }

  async function load(): Promise<{ data: GrowthStoreData; condition: Condition }> {
    let condition: Condition = 'unreadable'
    try {
      const text = await readFile(file, 'utf8')
      condition = 'damaged'
      return { data: parse(text), condition: 'sound' }
    } catch (error) {
      if (codeOf(error) === 'ENOENT') return { data: emptyStore(ownerId), condition: 'missing' }
      try {
        return { data: parse(await readFile(backup, 'utf8')), condition }
      } catch {
        throw unreadable(error)
      }
    }
  }

  /** The main file under a second name. It is never changed in place, so no byte needs to be copied. */
  async function keepAs(name: string): Promise<void> {
    const temporary = `${name}.${randomUUID()}.tmp`
    try {
      await link(file, temporary).catch(() => copyFile(file, temporary))
      await patiently(() => rename(temporary, name))
    } finally {
      await rm(temporary, { force: true })
    }
  }

  async function save(data: GrowthStoreData, condition: Condition): Promise<void> {
    for (const { cover } of data.articles) {
      // The picture as it was generated, several times the size of the cover: nobody asks for it again.
      if (cover && 'sourceSrc' in cover) delete cover.sourceSrc
    }
    await privateFolder(folder)
    await pictures.keep(data)
    const text = pictures.stringify(data)
    if (condition === 'sound') await keepAs(backup)
    if (condition === 'damaged') await keepAs(`${file}.damaged`)
    await writeAtomic(file, text)
  }

  /** The file system's own words say nothing to a user. */
  function notWritten(cause: unknown): never {
    if (cause instanceof Failure) throw cause
    throw new Failure('文章未能保存到本机，请检查磁盘空间后重试', { cause })
  }

  const read = () => inOrder(async () => (await load()).data)

  /** Changes the stored records in one step: a failure of `change` leaves them as they were. */
  const update = <T>(change: (data: GrowthStoreData) => Promise<T> | T): Promise<T> =>
    inOrder(async () => {
      const { data, condition } = await load()
      // A lock that passes in a moment: the backup is older, and must not end up over a good file.
      if (condition === 'unreadable') throw unreadable(null)
      const result = await change(data)
      await save(data, condition).catch(notWritten)
      return result
    })

  return {
    read,
    update,

    /** With a creation id, a second call answers the article that the first one made. */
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

    /** `patch` may hold title, blocks, theme, design and writing; null takes a design away. */
    saveArticle: (id: string, revision: string, patch: PlainRecord): Promise<StoredArticle> =>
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
        const changed =
          title !== article.title ||
          theme !== article.theme ||
          text(design) !== text(stored) ||
          text(blocks) !== text(article.blocks)
        if (changed) {
          pushHistory(article)
          Object.assign(article, { title, blocks, design, theme, words: visibleChars(blocks) })
        }
        return article
      }),

    whenIdle: inOrder.idle,
  }
}

export type GrowthStore = ReturnType<typeof createGrowthStore>

/** The article that is there for the user. */
export function articleOf(data: GrowthStoreData, id: unknown): StoredArticle {
  const article = data.articles.find(({ articleId, deletedAt }) => articleId === id && !deletedAt)
  if (!article) throw new Failure('文章不存在')
  return article
}

/** Keeps the article's present state in its history and opens a new revision, for the change that follows. */
export function pushHistory(article: StoredArticle): void {
  const { revisionId, title, blocks, theme, design = null, updatedAt } = article
  article.history = [...article.history, { revisionId, title, blocks, theme, design, updatedAt }].slice(-MOST_HISTORY)
  openRevision(article)
}

export function openRevision(article: StoredArticle): void {
  article.revisionId = randomUUID()
  article.updatedAt = Date.now()
}
