/*
 * Runs the autosave on a fake clock against a store whose answers are given by hand, so that edits
 * can fall before, during and after a save. `setUp` opens an empty article and records the
 * requests in `asked`; a test edits, lets the clock or a flush start the save, then calls `answer`
 * or `refuse` on the entry it expects. `settle` has to follow an answer before the state is read,
 * since the saving code continues in promise callbacks.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ArticleElement } from '#common/articles/blocks.ts'
import { type ArticlePatch, type GrowthArticle, MOST_WRITING } from '#common/articles/records.ts'
import { picturesOf } from '#common/articles/stored-pictures.ts'
import { blocksOfText, type Rewrites, withSource } from '../deai/scores.ts'
import { createArticleSaving } from './saving.ts'

const opened: GrowthArticle = {
  articleId: 'a',
  revisionId: 'r0',
  accountId: null,
  kind: 'article',
  title: '',
  blocks: [],
  theme: 6,
  messages: [],
  createdAt: 0,
  updatedAt: 0,
}

beforeEach(() => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
})

/**
 * The fake answer is built from this, without blocks: the saving code spreads an answer over the
 * open article, and blocks in it would replace the text there.
 */
const { blocks: _, ...rest } = opened

/** A fake store that answers each save when the test says so. */
function setUp() {
  const asked: { revisionId: string; patch: ArticlePatch; answer(): void; refuse(): void }[] = []
  const failed = vi.fn()
  const saving = createArticleSaving({
    save: ({ revisionId, patch }) =>
      new Promise((resolve, reject) =>
        asked.push({
          revisionId,
          patch,
          answer() {
            const { blocks, ...fields } = patch
            // The number is that of the requests so far, refused ones included: an answer to the
            // second request gives r2 even if the first one failed.
            resolve({ ...rest, ...fields, revisionId: `r${asked.length}` })
          },
          refuse: () => reject(new Error('磁盘已满')),
        }),
      ),
    failed,
  })
  saving.adoptArticle(opened)
  return { saving, asked, failed }
}
/**
 * Runs the waiting promise callbacks without moving the clock, so no pending autosave comes due.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

test('what is written during a save outlives its answer and is saved next, over the new revision', async () => {
  const { saving, asked } = setUp()
  saving.editArticle({ title: '一' })
  await vi.advanceTimersByTimeAsync(600)
  saving.editArticle({ title: '一二', theme: 3 })
  // The pause counts from the last edit: 1249 ms after the first edit, but only 649 ms after the
  // second, nothing is sent. One more millisecond completes the 650.
  await vi.advanceTimersByTimeAsync(649)
  expect(asked).toHaveLength(0)
  await vi.advanceTimersByTimeAsync(1)
  saving.editArticle({ title: '一二三' })
  void saving.flushArticle()
  await settle()
  // The flush waits in the queue behind the running save, so there is still one request.
  expect(asked).toHaveLength(1)
  asked[0]?.answer()
  await settle()
  // The title was sent as change 2 and the theme as change 3. The title has meanwhile become
  // change 4, so the answer settles only the theme.
  expect(saving.store.read()).toMatchObject({
    article: { title: '一二三', theme: 3, revisionId: 'r1' },
    unsaved: ['title'],
  })
  expect(asked.map(({ revisionId, patch }) => [revisionId, patch])).toEqual([
    ['r0', { title: '一二', theme: 3 }],
    ['r1', { title: '一二三' }],
  ])
  asked[1]?.answer()
  await settle()
  expect(saving.store.read().unsaved).toEqual([])
})

test('a picture goes to the store once, and whole again after a failure', async () => {
  const { saving, asked } = setUp()
  const picture = (letter: string): ArticleElement => ({ tag: 'img', src: `data:image/png;base64,${letter}`, alt: '' })
  const [a, b] = [picture('A'), picture('B')]
  const sources = (at: number) => picturesOf(asked[at]?.patch.blocks ?? [])
  saving.adoptArticle({ ...opened, blocks: [a] })
  saving.editArticle({ blocks: [{ tag: 'section', children: [b, a] }] })
  await vi.advanceTimersByTimeAsync(650)
  asked[0]?.answer()
  saving.editArticle({ blocks: [a, b, a] })
  await vi.advanceTimersByTimeAsync(650)
  asked[1]?.refuse()
  await settle()
  void saving.flushArticle()
  await settle()
  // A placeholder holds an index into the pictures of the last known text. At first that list is
  // [A], so A goes as stored:0. The first save makes it [B, A], so A becomes stored:1 and B
  // stored:0. The refusal empties it, and the third request carries the data again.
  expect([0, 1, 2].map(sources)).toEqual([
    [b.src, 'stored:0'],
    ['stored:1', 'stored:0', 'stored:1'],
    [a.src, b.src, a.src],
  ])
  expect(saving.store.read().article?.blocks).toEqual([a, b, a])
})

test('an undo across a generated text is saved before more is undone, redone or typed, however often that fails', async () => {
  const { saving, asked } = setUp()
  // Undo and redo bring back the same object each time.
  const texts: Record<string, ArticleElement[]> = {}
  const text = (words: string) => (texts[words] ??= [{ tag: 'p', children: [{ text: words }] }])
  saving.adoptArticle({ ...opened, blocks: text('自己写的') })
  // Both calls record the text before and after them as a replacement. An edit that equals one of
  // these counts as an undo or redo and is saved without the pause.
  for (const words of ['生成的', '又生成的']) saving.updateArticle({ ...opened, blocks: text(words) })
  const returned = ['生成的', '自己写的', '生成的', '自己写的']
  for (const words of [...returned, '自己写', '自己写完']) {
    saving.editArticle({ blocks: text(words) })
    await settle()
  }
  // The first text appears twice because a refused one stays at the head of those waiting. The
  // text typed in between, 自己写, is missing: it was typed over before its turn and, unlike the
  // returned ones, isn't kept for a save of its own.
  const saved = ['生成的', ...returned, '自己写完']
  for (const at of saved.keys()) {
    asked[at]?.[at === 0 ? 'refuse' : 'answer']()
    await vi.advanceTimersByTimeAsync(650)
  }
  expect(asked.map(({ patch }) => patch.blocks)).toEqual(saved.map(text))
  expect(saving.store.read()).toMatchObject({ article: { blocks: text('自己写完') }, unsaved: [] })
})

test('an original text that is typed after its rewrite takes that away at once, and is saved in a pause', async () => {
  const { saving, asked } = setUp()
  const rewrites: Rewrites = new Map()
  const type = (source: string) => saving.editArticle(withSource(saving.store.read().article, source, rewrites))
  // Replaces the empty text of `opened`, so the empty text is recorded too. That is why emptying
  // the blocks at the first letter is saved at once, while the next two letters wait for the
  // pause.
  saving.updateArticle({ ...opened, blocks: blocksOfText('改写') })
  for (const source of ['早', '早上', '早上好']) {
    type(source)
    await settle()
    // In the later rounds this is still the first request, whose promise is already resolved, so
    // answering again does nothing.
    asked.at(-1)?.answer()
    await settle()
  }
  await vi.advanceTimersByTimeAsync(650)
  expect(asked.map(({ patch }) => [patch.writing?.reference, patch.blocks])).toEqual([
    ['早', []],
    ['早上好', undefined],
  ])
  // The rewrite comes back with the text that it was made of, as the user has left it.
  for (const corrected of ['改写', '改写得更好']) {
    type('')
    expect(saving.store.read().article?.blocks).toEqual(blocksOfText(corrected))
    saving.editArticle({ blocks: blocksOfText('改写得更好') })
    type('早')
    expect(saving.store.read().article?.blocks).toEqual([])
  }
})

test('a failed save loses nothing: the next one brings it along', async () => {
  const { saving, asked, failed } = setUp()
  saving.editArticle({ title: '一' })
  await vi.advanceTimersByTimeAsync(650)
  asked[0]?.refuse()
  await settle()
  expect(failed).toHaveBeenCalledWith(new Error('磁盘已满'))
  saving.editArticle({ theme: 3 })
  // Closing saves without waiting for the pause. The title is still marked as unsaved, so it goes
  // along with the theme, over r0 because no answer has brought a new revision.
  void saving.close()
  await settle()
  expect(asked[1]).toMatchObject({ revisionId: 'r0', patch: { title: '一', theme: 3 } })
})

test('a text that can’t be kept holds back whoever saves before leaving, until it is mended', async () => {
  const { saving, asked, failed } = setUp()
  saving.editArticle({ title: '一' })
  saving.markInvalid(new Error('文章图片过大'))
  await vi.advanceTimersByTimeAsync(650)
  asked[0]?.answer()
  await settle()
  // An autosave stores the last valid state and doesn't report the invalid text. Only
  // `flushArticle` rejects, and it does so even when nothing is left to save.
  expect(saving.store.read().unsaved).toEqual([])
  expect(failed).not.toHaveBeenCalled()
  await expect(saving.flushArticle()).rejects.toThrow('文章图片过大')
  // An edit with blocks, even an empty list, ends the invalid state.
  saving.editArticle({ blocks: [] })
  const flushed = saving.flushArticle()
  await settle()
  asked[1]?.answer()
  await flushed
})

test('the answer for an article that was left changes nothing of the next one', async () => {
  const { saving, asked } = setUp()
  saving.editArticle({ title: '一' })
  void saving.flushArticle()
  await settle()
  // Both articles have revision r0, so only the article's id shows that the answer belongs to the
  // former one.
  const next = { ...opened, articleId: 'b', title: '二' }
  saving.adoptArticle(next)
  asked[0]?.answer()
  await settle()
  expect(saving.store.read()).toMatchObject({ article: next, unsaved: [] })
})

test('a pasted text that is too long for the settings is cut, and holds up no save', async () => {
  const { saving, asked } = setUp()
  // One character over the limit: the edit itself cuts it, before the patch is built.
  saving.editArticle({ title: '一', writing: { remix: 'text', reference: '长'.repeat(MOST_WRITING + 1), 立场: true } })
  void saving.flushArticle()
  await settle()
  const { title, writing } = asked[0]?.patch ?? {}
  expect([title, writing?.reference?.length, writing?.立场]).toEqual(['一', MOST_WRITING, true])
})
