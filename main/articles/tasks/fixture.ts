/*
 * Runs the real article controller on a temporary folder, with a fake agent host and fake pictures
 * in place of the paid services. The host files each answer under the request's key and hands it
 * out only when that key is queried, so a task goes through the same pending state as in use. The
 * helpers that `setUpTasks` returns share one controller, one article and one mutable account.
 * They work through `execute`, except for `store`, which reads and changes the saved data
 * directly.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { GrowthHostAsk, GrowthHostReceipt, GrowthHostRequest } from '#common/agent/article-request.ts'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import type { GrowthTaskRequest, PublicTask } from '#common/articles/tasks.ts'
import { createGrowthController, type GrowthControllerOptions } from '../controller.ts'
import type { MediaRequest, MediaStep } from '../media/index.ts'
import { createGrowthStore } from '../store/index.ts'

export const paragraph = (text: string): ArticleBlock => ({ tag: 'p', children: [{ text }] })
/**
 * Four equal letters form one complete base64 group, so different letters give different images
 * and no padding is needed.
 */
export const picture = (letter: string) => ({ tag: 'img' as const, src: `data:image/png;base64,${letter.repeat(4)}` })

/** A writing stage's answer, as the submission tool passes it on. */
export const written = (title: string, blocks: ArticleBlock[], more: object = {}) =>
  JSON.stringify({ title, blocks, sources: [], ...more })

const ids = ['brand', 'request', 'facts', 'expression', 'publication']
/**
 * Marks the checks named in `open` as to be revised and passes the others: with `['facts']`,
 * `facts` gets `revise` and the remaining four get `pass`.
 */
export const reviewed = (title: string, blocks: ArticleBlock[], open: string[] = []) => {
  const checks = ids.map(id => ({ id, status: open.includes(id) ? 'revise' : 'pass', note: `${id}已核对` }))
  return written(title, blocks, { quality: { checks } })
}

/**
 * A plain string is short for a succeeded receipt with that answer; a receipt is handed out as it
 * is.
 */
type Answer = string | GrowthHostReceipt

/** A fake agent host that records the requests and gives the test's answers. */
export function fakeHost(answers: Answer[] = []) {
  const asked: GrowthHostAsk[] = []
  const receipts = new Map<string, GrowthHostReceipt>()
  const host = {
    asked,
    answers,
    cancelled: [] as string[],
    /** Called before each request; if it throws, the request never arrives. */
    before: async (_: GrowthHostRequest) => {},
    async agent(request: GrowthHostRequest): Promise<GrowthHostReceipt> {
      // Looked up at each request, so a test can replace `before` while a task is running. It
      // comes before any recording: a request that fails here shows up neither in `asked` nor in
      // `cancelled`.
      await host.before(request)
      if (request.operation === 'cancel') host.cancelled.push(request.key)
      if (request.operation !== 'ask') return receipts.get(request.key) ?? { status: 'not_found' }
      asked.push(request)
      // Answers go out in the order of the asks, whatever their keys. When none is left the task
      // stays pending until the test calls `tell`.
      const answer = answers.shift() ?? { status: 'pending' }
      receipts.set(request.key, typeof answer === 'string' ? { status: 'succeeded', answer } : answer)
      // Even a ready answer is reported as pending first, so at least one more request is needed
      // to fetch it.
      return { status: 'pending' }
    },
    tell: (key: string, receipt: GrowthHostReceipt) => void receipts.set(key, receipt),
  }
  return host
}

/** Fake pictures, each finished at its second step. `fails` may return an error for a picture. */
export function fakeMedia(fails: (request: MediaRequest) => Error | undefined = () => undefined) {
  // Notes only first steps, so a picture that is ordered twice appears twice.
  const orders: string[] = []
  const media = async (request: MediaRequest): Promise<MediaStep> => {
    // Asked at both steps, so a picture can fail when it is ordered or when it is fetched.
    const error = fails(request)
    if (error) throw error
    const { key, state, spec } = request
    if (!state.jobId) {
      orders.push(key)
      return { status: 'pending', state: { jobId: key } }
    }
    const described = { assetId: 'a'.repeat(32), model: 'm', alt: spec.alt, width: 960, height: 540 }
    // Made from the key, so that pictures of different keys can be told apart although they share
    // one asset id.
    const src = `data:image/png;base64,${Buffer.from(key).toString('base64')}`
    return { status: 'succeeded', state, image: { ...described, src } }
  }
  return { media, orders }
}

/** The article engine with a folder of its own, signed in as ann, and an article with these blocks. */
export async function setUpTasks(
  host: ReturnType<typeof fakeHost>,
  { blocks = [], kind = 'article', ...more }: Partial<GrowthControllerOptions> & Partial<GrowthArticle> = {},
) {
  const root = await mkdtemp(join(tmpdir(), 'tasks-'))
  // Vitest runs these hooks in reverse order, so the folder is removed only after the controllers
  // registered below are idle.
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  // Tests change `user.id` in place to sign in somebody else; the next snapshot then shows that
  // user.
  const account = { generation: 1, user: { id: 'ann' } }
  // Calling it again gives a second controller on the same folder and account, as after a restart.
  const start = () => {
    const controller = createGrowthController({
      root,
      agent: request => host.agent(request),
      snapshot: () => ({ ...account }),
      myContext: { read: async () => ({ categories: [], updated_at: 0 }) },
      ...more,
    })
    onTestFinished(() => controller.whenIdle())
    const run = <T = PublicTask>(operation: string, fields: object = {}) =>
      controller.execute({ operation, ...fields }) as Promise<T>
    return { run, whenIdle: controller.whenIdle }
  }
  const { run, whenIdle } = start()
  const created = await run<GrowthArticle>('create', { kind })
  const { articleId } = created
  const revision = { articleId, revisionId: created.revisionId }
  await run('save', { ...revision, patch: { title: '原题', blocks } })
  const article = () => run<GrowthArticle>('read', { articleId })
  /** Sends a request about the present state of the article. */
  async function ask(operation: string, fields: object): Promise<GrowthArticle> {
    // The revision is read right before the request, since any edit or applied result gives the
    // article a new one.
    const { revisionId } = await article()
    return run(operation, { articleId, revisionId, ...fields })
  }
  /** Changes the article while a task is running, as a user would. */
  const edit = (title: string) => ask('rename', { title })

  // `constraints` is merged separately, so that a test which sets one constraint keeps the image
  // policy. Repeating a `key` repeats the request instead of starting another task.
  function generate({ constraints, ...wish }: Partial<GrowthTaskRequest> = {}, key: string = crypto.randomUUID()) {
    const task: GrowthTaskRequest = {
      workflow: 'rewrite',
      inputMode: 'ai_topic',
      instruction: '写得更好读',
      ...wish,
      constraints: { imagePolicy: 'existing_only', ...constraints },
    }
    return run('generate', { articleId, key, task })
  }
  /** Polls until the task has ended. */
  async function toEnd(key: string): Promise<PublicTask> {
    // Needs no pause, as each `task` operation advances the task itself. It doesn't return while
    // the host has nothing but a pending receipt, so such tests call `tell` first.
    for (;;) {
      const task = await run('task', { key })
      if (!['prepared', 'pending', 'unknown'].includes(task.status)) return task
    }
  }
  const made = async (task: Partial<GrowthTaskRequest> = {}) => toEnd((await generate(task)).key)
  const store = createGrowthStore(root, 'ann')
  return { articleId, account, start, run, whenIdle, article, ask, edit, generate, toEnd, made, store }
}
