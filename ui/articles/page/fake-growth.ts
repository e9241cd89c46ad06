/*
 * Keeps articles, their past revisions and generation tasks in maps, and answers the requests that
 * a page sends through `answer`. A request is looked up by its operation name, while a test moves
 * the newest task along with `advance` and changes articles behind the page's back with `revise`.
 * Content changes go through `revise` and get a new revision; a save or acceptance that names an
 * outdated revision is refused, which is how tests provoke conflicts. One counter supplies both
 * ids and times, so runs are repeatable.
 */
import { articleMoved, type GrowthArticle, versionGone } from '#common/articles/records.ts'
import type { GrowthTaskRequest, PublicTask } from '#common/articles/tasks.ts'
import type { GrowthState } from '../request.ts'

/**
 * The fields of all operations together. A request carries just those its operation needs, which
 * is why `create` has defaults for fields declared here as present.
 */
type Input = {
  operation: string
  articleId: string
  revisionId: string
  accountId: string | null
  historyId: string
  key: string
  kind: GrowthArticle['kind']
  patch: Partial<GrowthArticle>
  task: GrowthTaskRequest
}

/** An in-memory fake of the article service. The test decides how its tasks proceed. */
export function createFakeGrowth() {
  const articles = new Map<string, GrowthArticle>()
  /** All articles as they were, by revision. */
  const versions = new Map<string, GrowthArticle>()
  // Insertion order matters: `advance` takes the last entry as the newest. Setting an existing key
  // again keeps its place.
  const tasks = new Map<string, PublicTask>()
  // Keeps each task's instruction by key until `advance` adds it to the article's messages.
  const instructions = new Map<string, string>()
  /** All received requests. */
  const asked: Input[] = []
  /** Operations that are refused, with their error messages. */
  const refusals: Record<string, string> = {}
  // Shared by ids and times. The first `create` yields `article-1` and `revision-2`, with both
  // times at 3.
  let count = 0
  const next = (what: string) => `${what}-${++count}`

  function articleOf(articleId: string): GrowthArticle {
    const article = articles.get(articleId)
    if (!article) throw new Error('文章不存在')
    return article
  }
  // Stores the article under its current revision too. If the revision is unchanged, that entry is
  // overwritten, so no history is added.
  function put(article: GrowthArticle): GrowthArticle {
    articles.set(article.articleId, article)
    versions.set(article.revisionId, article)
    return article
  }
  /** Changes an article's content, which gives it a new revision. */
  const revise = (articleId: string, change: Partial<GrowthArticle>) =>
    put({ ...articleOf(articleId), ...change, revisionId: next('revision'), updatedAt: ++count })

  const operations: Record<string, (input: Input) => unknown> = {
    state: (): GrowthState => {
      const all = [...articles.values()]
      const listed = all.filter(({ kind }) => kind === 'article').map(article => ({ ...article, words: 0 }))
      return {
        accounts: [],
        articles: listed,
        tasks: [...tasks.values()],
        toolDraft: all.find(({ kind }) => kind === 'deai') ?? null,
      }
    },
    read: ({ articleId }) => articleOf(articleId),
    create: ({ accountId = null, kind = 'article' }) =>
      put({
        accountId,
        kind,
        articleId: next('article'),
        revisionId: next('revision'),
        title: '未命名文章',
        blocks: [],
        theme: 6,
        messages: [],
        createdAt: ++count,
        updatedAt: count,
      }),
    save({ articleId, revisionId, patch }) {
      const article = articleOf(articleId)
      if (article.revisionId !== revisionId) throw new Error(articleMoved)
      // Notes of the writing form aren't content: a patch of just `writing` keeps the revision, so
      // it doesn't conflict with a running generation. An empty patch counts as such too.
      const isWriting = Object.keys(patch).every(field => field === 'writing')
      const { blocks, cover, ...saved } = isWriting ? put({ ...article, ...patch }) : revise(articleId, patch)
      return saved
    },
    generate({ articleId, key, task: { workflow, referenceText, instruction } }) {
      // The revision at the start is kept as `baseRevisionId`, and later saves don't change it.
      const { revisionId } = articleOf(articleId)
      instructions.set(key, instruction)
      const task: PublicTask = {
        key,
        articleId,
        workflow,
        status: 'pending',
        message: '',
        sourceText: referenceText,
        result: null,
        mediaFailures: 0,
        stages: [],
        plannedStages: [],
        preview: null,
        baseRevisionId: revisionId,
        createdAt: ++count,
      }
      tasks.set(key, task)
      return task
    },
    task: ({ key }) => tasks.get(key),
    setAside({ key }) {
      const task = { ...tasks.get(key), status: 'review', message: '文章已更新，生成结果已保留' } as PublicTask
      tasks.set(key, task)
      return task
    },
    restore({ articleId, historyId }) {
      // An unknown revision gives an empty object, whose absent `blocks` lead to the error below.
      // Messages and writing settings aren't taken from the old version; they stay as they are
      // now.
      const { title, blocks, theme } = versions.get(historyId) ?? {}
      if (!blocks) throw new Error(versionGone)
      return revise(articleId, { title, blocks, theme })
    },
    accept({ articleId, revisionId, key }) {
      const task = tasks.get(key)
      if (task?.status !== 'review') throw new Error('这份结果不能应用或已处理')
      if (articleOf(articleId).revisionId !== revisionId) throw new Error(articleMoved)
      // Remembers the revision being replaced, so that the text before the acceptance can be
      // restored from `versions`.
      tasks.set(key, { ...task, status: 'succeeded', message: '', replacedRevisionId: revisionId })
      const { title, blocks } = task.result ?? {}
      return revise(articleId, { title, blocks })
    },
  }

  /** Updates the newest task. */
  function advance(change: Partial<PublicTask>): void {
    const task = [...tasks.values()].at(-1)
    if (!task) throw new Error('生成任务不存在')
    tasks.set(task.key, { ...task, ...change })
    const article = articleOf(task.articleId)
    const message = { role: 'user', content: instructions.get(task.key) ?? '' } as const
    // The instruction joins the conversation once the task has an outcome to show; a failed one
    // leaves no message. `put` rather than `revise`, because a message doesn't make a new
    // revision.
    if (change.status === 'succeeded' || change.status === 'review' || change.withdrawn)
      put({ ...article, messages: [...article.messages, message] })
  }

  return {
    articles,
    tasks,
    asked,
    refusals,
    revise,
    advance,
    /** Copies requests and answers, as the bridge does. */
    async answer(input: unknown): Promise<unknown> {
      const given = structuredClone(input) as Input
      // Recorded before the refusal check, so refused requests can be found in `asked` as well.
      asked.push(given)
      const refusal = refusals[given.operation]
      if (refusal) throw new Error(refusal)
      // An unknown operation, or one that answers undefined, gives an empty object.
      return structuredClone(operations[given.operation]?.(given) ?? {})
    },
  }
}
