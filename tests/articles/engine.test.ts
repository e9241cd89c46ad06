/*
 * Starts generations against the local cloud, disturbs them by killing the program or by orders to
 * the cloud, and checks that they end as expected without asking or paying twice. Each journey
 * creates an article, gets a key from `generate`, and follows the task by that key through `seen`,
 * also after the program has started again. What was asked and paid is read from the cloud's own
 * records, which go on counting across a kill.
 */
import { expect } from 'vitest'
import { type ArticleBlock, isText } from '#common/articles/blocks.ts'
import type { GrowthArticle, GrowthState } from '#common/articles/records.ts'
import type { GrowthTaskRequest, PublicTask } from '#common/articles/tasks.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import type { RunningProgram } from '../support/program.ts'

const growth = <T>({ call }: RunningProgram, operation: string, fields: object = {}) =>
  call('wechatGrowth', { operation, ...fields }) as Promise<T>

const pictures = (blocks: ArticleBlock[]) => blocks.filter(block => !isText(block) && block.tag === 'img').length

/**
 * The key is made here and returned, so a test can still ask for the task after a restart. Fields
 * of `task` replace the defaults: the cover journey passes its own workflow and instruction and
 * keeps only `inputMode`.
 */
async function generate(program: RunningProgram, articleId: string, task: Partial<GrowthTaskRequest>) {
  const key = crypto.randomUUID()
  const wish = { workflow: 'write', inputMode: 'custom', instruction: '写一篇面包店的早晨，配两张图', ...task }
  await growth(program, 'generate', { articleId, key, task: wish })
  return key
}

/** Polls the task until it is in the wanted state. */
async function seen(program: RunningProgram, key: string, wanted: (task: PublicTask) => boolean): Promise<PublicTask> {
  // The loop has no limit of its own, so the wanted state must be one that surely comes. It must
  // also last longer than the 200 ms between two polls, or it can be missed.
  for (;;) {
    // A failed call counts as "not yet", so polling carries on while a call can't be answered.
    const task = await growth<PublicTask>(program, 'task', { key }).catch(() => null)
    if (task && wanted(task)) return task
    await new Promise(resolve => setTimeout(resolve, 200))
  }
}
/**
 * Failure counts as an end too, so callers must check the status themselves.
 */
const hasEnded = ({ status }: PublicTask) => !['prepared', 'pending', 'unknown'].includes(status)

const prompts = ({ cloud }: RunningProgram) =>
  cloud.requests.filter(({ path }) => path === '/v1/assistant/messages').length

hurriedJourney('a power cut costs neither a picture nor a second payment', patient, async ({ program }) => {
  const { articleId } = await growth<GrowthArticle>(program, 'create')
  const constraints = { imagePolicy: 'search_or_generate', maxVisibleChars: 600 } as const
  const key = await generate(program, articleId, { constraints })
  // By the media phase the prompts have been sent, so the number taken next must still hold at the
  // end.
  await seen(program, key, ({ preview }) => preview?.phase === 'media')
  const asked = prompts(program)
  await program.kill({ browser: true })
  await program.startAgain()
  await growth<GrowthState>(program, 'state')
  const task = await seen(program, key, hasEnded)
  expect(task).toMatchObject({ status: 'succeeded', mediaFailures: 0 })
  const { blocks } = await growth<GrowthArticle>(program, 'read', { articleId })
  expect(pictures(blocks)).toBe(2)
  // The default instruction asks for two pictures. Ordering one again after the restart would make
  // this 3.
  expect(program.cloud.counts.chargesByKind.poster).toBe(2)
  expect(prompts(program)).toBe(asked)
})

hurriedJourney(
  'a cut while the model writes frees the article, and asks nothing again',
  patient,
  async ({ program }) => {
    const { articleId } = await growth<GrowthArticle>(program, 'create')
    // Must be ordered before the generation, or the answer could arrive whole.
    program.cloud.order({ do: 'article', as: 'halt' })
    const key = await generate(program, articleId, {})
    // Waits for the first blocks, so that the cut falls in the middle of the answer.
    await seen(program, key, ({ preview }) => (preview?.blocks.length ?? 0) > 0)
    const asked = prompts(program)
    await program.kill({ browser: true })
    await program.startAgain()
    const task = await seen(program, key, hasEnded)
    expect(task.status).toBe('failed')
    expect(prompts(program)).toBe(asked)
    // Throws if the article is still taken by the failed task.
    await generate(program, articleId, {})
  },
)

hurriedJourney(
  'a cover survives a lost order, a lost poll and a lost picture, and is paid once',
  patient,
  async ({ program }) => {
    const { articleId } = await growth<GrowthArticle>(program, 'create')
    const lost = program.cloud.order({ do: 'lose', method: 'POST', path: '/v1/posters/jobs', when: 'before' })
    const trouble = program.cloud.order({
      do: 'answer',
      method: 'GET',
      path: '/v1/posters/jobs/<id>',
      when: 'before',
      status: 503,
    })
    const unfetched = program.cloud.order({ do: 'fail-job', kind: 'poster', code: 'IMAGE_DOWNLOAD_FAILED' })
    const key = await generate(program, articleId, { workflow: 'cover', instruction: '面包店的封面' })
    const task = await seen(program, key, hasEnded)
    // Shows that each of the three troubles really occurred; otherwise the journey could pass
    // undisturbed.
    await Promise.all([lost.met, trouble.met, unfetched.met])
    expect(task).toMatchObject({ status: 'succeeded' })
    const { cover } = await growth<GrowthArticle>(program, 'read', { articleId })
    expect(cover).toMatchObject({ width: 1200, height: 511, textPolicy: 'none' })
    expect(program.cloud.counts.chargesByKind.poster).toBe(1)
  },
)
