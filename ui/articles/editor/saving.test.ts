import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ArticlePatch, GrowthArticle } from '#common/articles/records.ts'
import { createArticleSaving } from './saving.ts'

const opened: GrowthArticle = {
  ...{ articleId: 'a', revisionId: 'r0', accountId: null, kind: 'article', title: '', blocks: [], theme: 6 },
  ...{ messages: [], createdAt: 0, updatedAt: 0 },
}

beforeEach(() => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
})

/** A store that answers each save when it is told to. */
function setUp() {
  const asked: { revisionId: string; patch: ArticlePatch; answer(): void; refuse(): void }[] = []
  const failed = vi.fn()
  const saving = createArticleSaving({
    save: ({ revisionId, patch }) =>
      new Promise((resolve, reject) =>
        asked.push({
          revisionId,
          patch,
          answer: () => resolve({ ...opened, ...patch, revisionId: `r${asked.length}` }),
          refuse: () => reject(new Error('磁盘已满')),
        }),
      ),
    failed,
  })
  saving.adoptArticle(opened)
  return { saving, asked, failed }
}
const settle = () => vi.advanceTimersByTimeAsync(0)

test('what is written during a save outlives its answer and is saved next, over the new revision', async () => {
  const { saving, asked } = setUp()
  saving.editArticle({ title: '一' })
  await vi.advanceTimersByTimeAsync(600)
  saving.editArticle({ title: '一二', theme: 3 })
  await vi.advanceTimersByTimeAsync(649)
  expect(asked).toHaveLength(0)
  await vi.advanceTimersByTimeAsync(1)
  saving.editArticle({ title: '一二三' })
  void saving.flushArticle()
  await settle()
  expect(asked).toHaveLength(1)
  asked[0]?.answer()
  await settle()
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

test('a failed save loses nothing: the next one brings it along', async () => {
  const { saving, asked, failed } = setUp()
  saving.editArticle({ title: '一' })
  await vi.advanceTimersByTimeAsync(650)
  asked[0]?.refuse()
  await settle()
  expect(failed).toHaveBeenCalledWith(new Error('磁盘已满'))
  saving.editArticle({ theme: 3 })
  void saving.close()
  await settle()
  expect(asked[1]).toMatchObject({ revisionId: 'r0', patch: { title: '一', theme: 3 } })
})

test('the answer for an article that was left changes nothing of the next one', async () => {
  const { saving, asked } = setUp()
  saving.editArticle({ title: '一' })
  void saving.flushArticle()
  await settle()
  const next = { ...opened, articleId: 'b', title: '二' }
  saving.adoptArticle(next)
  asked[0]?.answer()
  await settle()
  expect(saving.store.read()).toEqual({ article: next, unsaved: [] })
})
