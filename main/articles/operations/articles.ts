/*
 * Answers the requests about articles, from the overview of all data to saving, deleting,
 * restoring and exporting one. New content goes through store.saveArticle together with the
 * revision id the caller names, while deleting and undeleting only set or remove `deletedAt`
 * inside store.update. A deleted article thus stays in the data: stateOf leaves it out, and
 * anyArticle still finds it for restoreDeleted. Whole articles are handed out through
 * publicArticle, the list in the state as summaries without their blocks.
 */
import { visibleChars } from '#common/articles/blocks.ts'
import {
  type ArticleSummary,
  type GrowthArticle,
  type GrowthState,
  type SavedArticle,
  versionGone,
} from '#common/articles/records.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { hasOnly } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { renderMarkdown } from '#main/articles/operations/markdown.ts'
import type { Operations } from '../calls.ts'
import type { GrowthStore } from '../store/index.ts'
import { isLostPicture } from '../store/pictures.ts'
import { type GrowthStoreData, publicArticle, type StoredArticle } from '../store/records.ts'
import { isActive } from '../task-records.ts'
import { publicTask } from '../tasks/public-task.ts'

const summaryOf = ({ articleId, accountId, title, revisionId, blocks, updatedAt }: StoredArticle): ArticleSummary => ({
  articleId,
  accountId,
  title,
  revisionId,
  words: visibleChars(blocks),
  updatedAt,
})

/**
 * Builds the overview without the accounts' `ownerId`. The articles are sorted by last change,
 * newest first; filter has made a new array by then, so the stored order isn't touched. The deai
 * draft is kept out of that list and returned apart, or as null.
 */
function stateOf({ accounts, articles, tasks }: GrowthStoreData): GrowthState<PublicTask> {
  const there = articles.filter(({ deletedAt }) => !deletedAt)
  const toolDraft = there.find(({ kind }) => kind === 'deai')
  return {
    accounts: accounts.map(({ ownerId, ...account }) => account),
    articles: there
      .filter(({ kind }) => kind === 'article')
      .sort((a, b) => b.updatedAt - a.updatedAt)
      .map(summaryOf),
    toolDraft: toolDraft ? publicArticle(toolDraft) : null,
    tasks: Object.values(tasks).map(publicTask),
  }
}

/**
 * The fields a caller may change. `design` isn't among them, so `restore` calls store.saveArticle
 * itself instead of going through `save`.
 */
const patchFields = ['title', 'blocks', 'theme', 'writing']

async function save(store: GrowthStore, articleId: unknown, revisionId: unknown, patch: unknown) {
  if (!hasOnly(patch, patchFields)) throw new Failure('文章修改参数无效')
  return publicArticle(await store.saveArticle(String(articleId), String(revisionId), patch))
}

/** The article with this id, whether it is deleted or not. */
function anyArticle(data: GrowthStoreData, id: unknown): StoredArticle {
  const article = data.articles.find(({ articleId }) => articleId === id)
  if (!article) throw new Failure('文章不存在')
  return article
}

/**
 * Replaces each character that file systems refuse, and line breaks, by one underscore: `a/b?`
 * with `.md` becomes `a_b_.md`.
 */
const fileName = (title: string, ending: string) => title.replace(/[\\/:*?"<>|\r\n]/g, '_') + ending

export const articleOperations = {
  state: async ({ read }) => stateOf(await read()),
  read: async ({ article }) => publicArticle(await article()),
  copy: async ({ article }) => publicArticle(await article()),
  // Newest first, provided rows are appended; toReversed copies, so the stored history keeps its
  // order.
  history: async ({ article }) => (await article()).history.toReversed(),

  // An empty account id becomes null, the value for an article without an account.
  create: async ({ store, given }) =>
    publicArticle(
      await store.createArticle(
        (given.accountId as string | undefined) || null,
        given.kind as GrowthArticle['kind'] | undefined,
        given.creationId as string | undefined,
      ),
    ),
  async save({ store, given }): Promise<SavedArticle> {
    const article = await save(store, given.articleId, given.revisionId, given.patch)
    // Only a strict true shortens the answer. The caller then gets the new revision id and the
    // other fields without the blocks and the cover, which can be large.
    if (given.brief !== true) return article
    const { blocks, cover, ...saved } = article
    return saved
  },
  rename: ({ store, given }) => save(store, given.articleId, given.revisionId, { title: given.title }),

  delete: ({ store, given: { articleId } }) =>
    store.update(data => {
      // Checked within the same update that marks the article, so both see the same data. A
      // finished task doesn't block the deletion.
      if (Object.values(data.tasks).some(task => task.articleId === articleId && isActive(task)))
        throw new Failure('请先结束当前生成任务')
      // Deleting twice keeps the time of the first deletion.
      anyArticle(data, articleId).deletedAt ??= Date.now()
      return { deleted: true }
    }),

  restoreDeleted: ({ store, given }) =>
    store.update(data => {
      const article = anyArticle(data, given.articleId)
      delete article.deletedAt
      return publicArticle(article)
    }),

  // Saves an old version as new content. `historyId` names the version to take, `revisionId` the
  // one the caller is working from.
  async restore({ store, article, given }) {
    const { articleId, history } = await article()
    const row = history.find(({ revisionId }) => revisionId === given.historyId)
    if (!row) throw new Failure(versionGone)
    // A row without a design gives null, so the saved version states that there is none. The
    // results aren't part of the version and go in as a separate argument.
    const { title, blocks, theme, design = null, results } = row
    const version = { title, blocks, theme, design }
    return publicArticle(await store.saveArticle(articleId, String(given.revisionId), version, results))
  },

  async export({ article }) {
    const { title, blocks } = await article()
    return { name: fileName(title || '公众号文章', '.md'), text: renderMarkdown({ title, blocks }) }
  },

  async imageExport({ article }) {
    const { title, cover } = await article()
    // Comes first because the checks below read `cover` without a guard. A picture that is marked
    // as lost counts as no cover.
    if (!cover?.src || isLostPicture(cover.src)) throw new Failure('请先生成封面')
    if (cover.textPolicy !== 'none') throw new Failure('请先重新生成无字封面')
    // Any other rendition, or none, is refused, so a cover has to be generated again before it can
    // be exported.
    if (cover.rendition !== 'native-wide-v3') throw new Failure('请先重新生成横版封面')
    return { name: fileName(title || '公众号封面', '.jpg'), dataUrl: cover.src }
  },
} satisfies Partial<Operations>
