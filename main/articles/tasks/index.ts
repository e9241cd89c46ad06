import type { SnapshotSource } from '#common/account.ts'
import { visibleChars } from '#common/articles/blocks.ts'
import { articleMoved } from '#common/articles/records.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { validateBlocks } from '#common/articles/validate.ts'
import { Failure } from '#common/failure.ts'
import { serialQueue, singleFlight } from '#common/queues.ts'
import type { Call, Operations } from '../calls.ts'
import type { ContextSources } from '../context/snapshot.ts'
import { articleOf } from '../store/index.ts'
import { publicArticle } from '../store/records.ts'
import { isActive, resultKept, type StoredTask } from '../task-records.ts'
import { fingerprintOf, newTask } from './admission.ts'
import { applyResult, isUnchanged, pictureBlock, replacing, without } from './article.ts'
import { continued, hasTextOf, isIllustrated, lastStopped, retryItems } from './pictures.ts'
import { publicTask, unfinishedMedia } from './public-task.ts'
import { createSchedule, idOf, type Work } from './schedule.ts'
import { createSteps, type StepOptions, taskOf } from './steps.ts'

export type TaskOptions = StepOptions & {
  snapshot: SnapshotSource
  myContext: ContextSources['myContext']
  /** Whether a timer advances the tasks, also while no page polls them. */
  autoAdvance?: boolean
}

const workOf = ({ scope, store }: Call, key: unknown): Work => ({ scope, store, key: String(key) })

/** The generation tasks of articles. They survive a closed page and a restart, and are paid once. */
export function createTasks({ snapshot, myContext, autoAdvance = false, ...options }: TaskOptions) {
  /** The stops that wait for their turn or run. */
  const stops = singleFlight()
  const steps = createSteps({ ...options, isStopping: work => stops.has(idOf(work)) })
  const { inTurn, arm, disarm, whenIdle } = createSchedule({ advance: steps.advance, autoAdvance })
  const admissions = serialQueue()

  async function admit(call: Call): Promise<PublicTask> {
    const { scope, store, given } = call
    const work = workOf(call, given.key)
    scope.check()
    // Read inside the queue: the admission before this one may have changed the store.
    const data = await store.read()
    const article = articleOf(data, given.articleId)
    const { articleId, revisionId } = article
    const earlier = Object.hasOwn(data.tasks, work.key) ? data.tasks[work.key] : undefined
    if (earlier) {
      if (earlier.fingerprint !== fingerprintOf(articleId, given.task)) throw new Failure('请求标识已用于另一任务')
      return publicTask(earlier)
    }
    const tasks = Object.values(data.tasks)
    if (tasks.some(task => task.articleId === articleId && isActive(task))) throw new Failure('请先等待本次生成结束')
    const task = await newTask({ key: work.key, article, task: given.task }, { data, snapshot, myContext })
    scope.check()
    const stopped = lastStopped(tasks, task)
    const admitted = stopped ? continued(stopped, work.key) : task
    await store.update(({ articles, tasks }) => {
      const current = articles.find(row => row.articleId === articleId && !row.deletedAt)
      if (current?.revisionId !== revisionId) throw new Failure('文章已更新，请重新生成')
      tasks[work.key] = admitted
    })
    if (stopped) return publicTask(admitted)
    // Sent in the task's queue: a poll before the request would find no record of it and fail the task.
    return inTurn(work, () => steps.send(work, task))
  }

  const operations = {
    async generate(call) {
      const task = await admissions(() => admit(call))
      if (isActive(task)) arm(workOf(call, task.key))
      return task
    },

    /** Advances the task. While the article's text is the one that it began with, its revision is the present one. */
    async task(call) {
      const work = workOf(call, call.given.key)
      const task = await inTurn(work, () => steps.advance(work))
      const { articles } = await work.store.read()
      const article = articles.find(({ articleId }) => articleId === task.articleId)
      const isSame = article && isUnchanged(article, task.baseRevisionId)
      return isSame ? { ...task, baseRevisionId: article.revisionId } : task
    },

    cancel(call) {
      const work = workOf(call, call.given.key)
      return stops(idOf(work), () =>
        inTurn(work, async () => {
          const task = await steps.cancel(work)
          disarm(work)
          return task
        }),
      )
    },

    /**
     * Applies a result that needs the user's consent, or that an earlier text has replaced: then as the user had left it.
     * If he had emptied it or typed over it, or the history has lost it, it comes as it was generated. Idempotent.
     */
    accept: ({ store, given }) =>
      store.update(data => {
        const article = data.articles.find(row => row.articleId === given.articleId && !row.deletedAt)
        const task = Object.hasOwn(data.tasks, String(given.key)) ? data.tasks[String(given.key)] : undefined
        const { blocks, image, ...result } = task?.result ?? {}
        if (!article || task?.articleId !== article.articleId || !(blocks || image)) throw new Failure('生成结果不存在')
        if (task.appliedRevisionId === article.revisionId) return publicArticle(article)
        if (task.status !== 'review' && !task.withdrawn) throw new Failure('这份结果不能应用或已处理')
        if (article.revisionId !== given.revisionId) throw new Failure(articleMoved)
        const isCover = task.input.workflow === 'cover'
        const replaced = isCover ? {} : replacing(task, article)
        const fewest = visibleChars(blocks ?? []) / 4
        const left =
          task.withdrawn &&
          article.history.findLast(
            row => row.replaced && row.results.at(-1) === task.key && visibleChars(row.blocks) > fewest,
          )
        // Before the history row is pushed: restoring a row with this key would count the result as present.
        article.results = without(article.results, task.key)
        if (image && isCover) applyResult(article, task.key, { cover: image })
        else {
          const text = blocks ? validateBlocks(blocks) : article.blocks
          const picture = image && !task.mediaItems ? [pictureBlock(image)] : []
          const made = { ...result, title: result.title || undefined, blocks: [...text, ...picture] }
          applyResult(article, task.key, left ? { ...made, title: left.title, blocks: left.blocks } : made)
        }
        const { revisionId } = article
        data.tasks[task.key] = {
          ...task,
          ...replaced,
          withdrawn: undefined,
          appliedRevisionId: revisionId,
          status: 'succeeded',
          message: '',
          ...(left && { result: { ...task.result, title: left.title } }),
          ...(task.mediaItems && { mediaBaseRevisionId: revisionId }),
        }
        return publicArticle(article)
      }),

    /** Keeps an applied result for `accept`, as the text that the user was typing is about to take its place. */
    setAside: ({ store, given }) =>
      store.update(data => {
        const task = taskOf(data, String(given.key))
        if (task.status !== 'succeeded') return publicTask(task)
        const article = articleOf(data, task.articleId)
        article.results = without(article.results, task.key)
        const kept: StoredTask = { ...task, status: 'review', message: resultKept }
        data.tasks[task.key] = kept
        return publicTask(kept)
      }),

    retryMedia(call) {
      const { store, given } = call
      const work = workOf(call, given.key)
      return inTurn(work, async () => {
        const answer = await store.update(data => {
          const article = articleOf(data, given.articleId)
          const { articleId, revisionId } = article
          const task = Object.hasOwn(data.tasks, work.key) ? taskOf(data, work.key) : undefined
          if (task?.articleId !== articleId || !isIllustrated(task) || !unfinishedMedia(task) || isActive(task))
            throw new Failure('没有可重试的配图')
          if (revisionId !== given.revisionId || !hasTextOf(task, article))
            throw new Failure('文章已修改，请先保留当前稿件，再重新安排配图')
          if (Object.values(data.tasks).some(other => other.articleId === articleId && isActive(other)))
            throw new Failure('请先结束当前生成任务')
          const retried = retryItems(task, article)
          // It starts again, so it is listed as the last task: after it, the failure of an earlier one no longer shows.
          delete data.tasks[work.key]
          data.tasks[work.key] = retried
          return publicTask(retried)
        })
        arm(work)
        return answer
      })
    },
  } satisfies Partial<Operations>

  return {
    operations,
    whenIdle,

    /** Restarts the timers of unfinished tasks, for instance after a restart. */
    async resume(call: Call): Promise<void> {
      for (const task of Object.values((await call.read()).tasks)) if (isActive(task)) arm(workOf(call, task.key))
    },
  }
}
