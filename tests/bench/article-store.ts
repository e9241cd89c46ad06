/*
 * Fills a temporary store with illustrated articles and their histories, then times saves through
 * a controller over the same folder. The median is set against `rewriting`, which is given the
 * store's own file, so the folder is removed after that call. Each save needs the revision that
 * the one before it returned.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { createGrowthController } from '#main/articles/controller.ts'
import { createGrowthStore, ownerFolder, pushHistory } from '#main/articles/store/index.ts'
import { median, ms, type Rows, rewriting } from '../tools/measures.ts'

const ARTICLES = 50
const SAVES = 20
const ROUNDS = 15
const PICTURES = 6
const PICTURE_BYTES = 200_000
/** 41 characters; 3,000 in an article. */
const sentence = '每天早上六点，和睦路第一盏亮起来的灯，就是我们小满面包房，刚出炉的可颂又香又酥脆。'

/**
 * Random bytes make each picture different; base64 turns 200,000 of them into 266,668 characters.
 */
const picture = (): ArticleBlock => ({
  tag: 'img',
  alt: '面包房的早晨',
  src: `data:image/jpeg;base64,${randomBytes(PICTURE_BYTES).toString('base64')}`,
})
const paragraph = (text: string): ArticleBlock => ({ tag: 'p', children: [{ text }] })

/** An autosave by the page, in a store of many illustrated articles with full histories. */
export async function rows(): Promise<Rows> {
  const root = mkdtempSync(join(tmpdir(), 'morvia-articles-'))
  const store = createGrowthStore(root, 'ann')
  const bodies: ArticleBlock[][] = []
  for (let article = 0; article < ARTICLES; article++) {
    const { articleId } = await store.createArticle()
    const body = Array.from({ length: 24 }, () => paragraph(sentence.repeat(3)))
    // Earlier pictures shift the later places, so they end up at 0, 5, 10, 15, 20 and 25.
    for (let at = 0; at < PICTURES; at++) body.splice(at * 5, 0, picture())
    // Newest first: `bodies[0]` belongs to the article made last, and it is saved under the
    // store's first article.
    bodies.unshift(body)
    await store.update(({ articles }) => {
      const made = articles.find(row => row.articleId === articleId)
      if (!made) return
      made.blocks = body
      for (let save = 0; save < SAVES; save++) {
        pushHistory(made)
        made.blocks = [...body, paragraph(`第${save}稿`)]
      }
    })
  }

  const controller = createGrowthController({
    root,
    snapshot: () => ({ generation: 1, user: { id: 'ann' } }),
    myContext: { read: async () => ({ categories: [] }) },
  })
  const [article] = (await store.read()).articles
  if (!article) throw new Error('No article')
  let { revisionId } = article
  const file = join(ownerFolder(root, 'ann'), 'content-v1.json')
  const saves: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // Copied before the clock starts, so that a save gets new objects and can't recognise a block
    // by identity.
    const blocks = JSON.parse(JSON.stringify([...(bodies[0] ?? []), paragraph(`又写了一句 ${round}`)]))
    const started = performance.now()
    const saved = await controller.execute({
      operation: 'save',
      articleId: article.articleId,
      revisionId,
      patch: { blocks, title: '和睦路的早晨', theme: 6, writing: {} },
    })
    saves.push(performance.now() - started)
    revisionId = (saved as typeof article).revisionId
  }
  const { once, beside } = rewriting(file, ROUNDS)
  rmSync(root, { recursive: true, force: true })
  // A save of 30 ms beside a `once` of 40 gives the ratio 0.75.
  const save = median(saves)
  return {
    [`an autosave among ${ARTICLES} illustrated articles with full histories`]: {
      measured: ms(save),
      beside,
      ratio: (save / once).toFixed(2),
      aim: 'at most 1',
    },
  }
}
