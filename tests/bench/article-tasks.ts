/*
 * Times a look at a generation that doesn't finish, in a temporary store already holding many
 * finished tasks. Those are written straight into the store, without running a generation; the
 * running one goes through the controller, whose agent is a local function that answers `pending`
 * each time. The looks then poll it by its key, and their median is compared with `rewriting` of
 * the store's file before the folder is removed.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { GrowthHostReceipt } from '#common/agent/article-request.ts'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { GrowthTaskInput } from '#common/articles/tasks.ts'
import { createGrowthController } from '#main/articles/controller.ts'
import { createGrowthStore, ownerFolder } from '#main/articles/store/index.ts'
import type { TaskRecord } from '#main/articles/task-records.ts'
import { median, ms, type Rows, rewriting } from '../tools/measures.ts'

const FINISHED = 200
const ROUNDS = 15
/** 41 characters; 3,000 in a result. */
const sentence = '每天早上六点，和睦路第一盏亮起来的灯，就是我们小满面包房，刚出炉的可颂又香又酥脆。'
const paragraph = (text: string): ArticleBlock => ({ tag: 'p', children: [{ text }] })
/**
 * Each call makes new random bytes, so the results don't share a picture.
 */
const picture = (): ArticleBlock => ({
  tag: 'img',
  alt: '面包房的早晨',
  src: `data:image/jpeg;base64,${randomBytes(50_000).toString('base64')}`,
})

/** Polling a running task with a growing preview, in a store of many finished ones. */
export async function rows(): Promise<Rows> {
  const root = mkdtempSync(join(tmpdir(), 'morvia-tasks-'))
  const store = createGrowthStore(root, 'ann')
  const { articleId } = await store.createArticle()
  const text = Array.from({ length: 24 }, () => paragraph(sentence.repeat(3)))
  await store.update(({ tasks }) => {
    for (let at = 0; at < FINISHED; at++) {
      const key = crypto.randomUUID()
      const input = { workflow: 'write', instruction: sentence, constraints: {} } as GrowthTaskInput
      tasks[key] = {
        key,
        articleId,
        input,
        fingerprint: '',
        pipeline: ['compose'],
        phase: 'compose',
        phaseKey: key,
        status: 'succeeded',
        message: '',
        stages: [],
        createdAt: at,
        result: { title: '早晨', blocks: [...text, picture()], sources: [] },
      } satisfies TaskRecord
    }
  })

  // Counts the previews given out. It is raised before the slice, so the first holds one paragraph
  // and the next two; with 24 paragraphs the preview can still grow in the last of 15 rounds, if a
  // look asks for it once.
  let written = 0
  const controller = createGrowthController({
    root,
    snapshot: () => ({ generation: 1, user: { id: 'ann' } }),
    myContext: { read: async () => ({ categories: [] }) },
    async agent({ operation }): Promise<GrowthHostReceipt> {
      // The question itself gets no preview, so it doesn't use up a paragraph.
      if (operation === 'ask') return { status: 'pending' }
      return { status: 'pending', preview: { title: '早晨', blocks: text.slice(0, ++written) } }
    },
  })
  const key = crypto.randomUUID()
  const task = { workflow: 'write', inputMode: 'custom', instruction: sentence }
  await controller.execute({ operation: 'generate', articleId, key, task })
  const looks: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const started = performance.now()
    await controller.execute({ operation: 'task', key })
    looks.push(performance.now() - started)
  }
  const file = join(ownerFolder(root, 'ann'), 'content-v1.json')
  const { once, beside } = rewriting(file, ROUNDS)
  rmSync(root, { recursive: true, force: true })
  // A look of 60 ms beside a `once` of 20 gives the ratio 3.00.
  const look = median(looks)
  return {
    [`a look at a running generation among ${FINISHED} finished ones`]: {
      measured: ms(look),
      beside,
      ratio: (look / once).toFixed(2),
      aim: 'at most 4',
    },
  }
}
