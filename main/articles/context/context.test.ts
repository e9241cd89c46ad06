/*
 * Checks how a writing task is validated, how its context snapshot is built, and how that snapshot
 * becomes text for the model. The validation cases change one valid task and compare the message
 * or the completed constraints. The snapshot cases go through `builder`, which supplies working
 * sources that a case can replace one by one.
 */
import { expect, test } from 'vitest'
import type { GrowthConstraints } from '#common/articles/tasks.ts'
import { type ContextSources, createWechatGrowthContextBuilder, formatWechatGrowthContext } from './snapshot.ts'
import { validateTask } from './task.ts'

const task = { workflow: 'write', inputMode: 'ai_topic', instruction: '写一篇' }
/**
 * `wx(16)` gives two groups of `wx` and 16 characters, joined by a colon, which is accepted below
 * as an account. `wx(15)` is one character short and is refused.
 */
const wx = (length: number) => `wx${'a'.repeat(length)}:wx${'b'.repeat(16)}`

// Each change is laid over the valid `task`, so the rest of the task can't be the cause. The
// `remix` case, for example, fails because it keeps the input mode `ai_topic`.
test.each([
  [{ more: 1 }, '任务字段无效'],
  [{ workflow: 'draw' }, '当前创作方式不支持'],
  [{ workflow: 'topic', inputMode: 'custom' }, 'AI选题的输入方式无效'],
  [{ workflow: 'remix' }, '仿写的输入方式无效'],
  [{ accountId: wx(15) }, '任务引用无效'],
  [{ workflow: 'diagnose' }, '请先确定当前公众号'],
  [{ articleId: 'a' }, '文章与版本必须同时指定'],
  [{ constraints: { tone: 'x' } }, '写作约束无效'],
  [{ constraints: { stance: 'yes' } }, '写作开关无效'],
  [{ constraints: { maxVisibleChars: 0 } }, '字数上限无效'],
  [{ constraints: { blockIds: ['a b'] } }, '文章资源引用无效'],
  [{ constraints: { style: 'x'.repeat(121) } }, '任务文字为空或超过长度上限'],
  [{ constraints: { editScope: 'all' } }, '事实或编辑范围约束无效'],
  [{ instruction: '  ' }, '任务文字为空或超过长度上限'],
  [{ coverFeedback: '亮一点' }, '封面修改意见只能用于封面生成'],
  [{ referenceUrl: 'ftp://a.example/' }, '参考链接无效'],
  [{ referenceUrl: 'https://a:b@a.example/' }, '参考链接无效'],
  [{ referenceText: null }, '任务文字为空或超过长度上限'],
])('the task %j is refused: %s', (change, sentence) => {
  expect(() => validateTask({ ...task, ...change })).toThrow(sentence)
})

test('what may be missing is missing, and a wish keeps its spaces', () => {
  // The blank `coverFeedback` counts as not given. With text in it, the same `write` task would be
  // refused, as the case above shows.
  const given = { ...task, accountId: wx(16), sessionId: null, instruction: ' 写 ', coverFeedback: ' ' }
  expect(validateTask(given)).toEqual({
    workflow: 'write',
    inputMode: 'ai_topic',
    instruction: ' 写 ',
    referenceText: '',
    referenceUrl: '',
    accountId: wx(16),
    sessionId: null,
    articleId: null,
    baseRevisionId: null,
    constraints: {
      allowSearch: false,
      factsPolicy: 'provided_and_cited_only',
      editScope: 'full',
      imagePolicy: 'off',
    },
  })
})

// The wording can only tighten a number: 800 in the text lowers a limit of 1500, but a limit of
// 500 stays although the text says 800.
test.each<[string, Partial<GrowthConstraints>, Partial<GrowthConstraints>]>([
  ['不要联网，不超过800字', { allowSearch: true, maxVisibleChars: 1500 }, { allowSearch: false, maxVisibleChars: 800 }],
  ['最多是 800 字', { maxVisibleChars: 500 }, { maxVisibleChars: 500 }],
  ['写600字以内', {}, { maxVisibleChars: 600 }],
  ['别再去查资料', { allowSearch: true }, { allowSearch: false }],
  ['只改标题', {}, { editScope: 'title_only' }],
  ['保留原有图片', {}, { imagePolicy: 'existing_only' }],
  ['保留原有图片，不要配图', { imagePolicy: 'search_or_generate' }, { imagePolicy: 'off' }],
])('“%s” weighs more than the switches', (instruction, constraints, expected) => {
  expect(validateTask({ ...task, instruction, constraints }).constraints).toMatchObject(expected)
})

// The same wish for the title only gives `title_only` in a `write` task, while `layout` keeps its
// own fixed constraints.
test('a new layout changes nothing else, whatever the wish says', () => {
  const { constraints } = validateTask({ ...task, workflow: 'layout', instruction: '只改标题，不要图片' })
  expect(constraints).toMatchObject({ editScope: 'full', imagePolicy: 'existing_only', allowSearch: false })
})

/**
 * `accountId` is null like that of the task in `builder`; any other value would be a scope
 * mismatch.
 */
const article = { ownerId: 'ann', accountId: null, articleId: 'a', revisionId: 'r', title: '题', theme: 6 }

function builder(more: Partial<ContextSources> = {}) {
  // `snapshot` returns a fresh copy each time, so a test can raise `account.generation` and have
  // only later readings show it.
  const account = { generation: 1, user: { id: 'ann' } }
  // The only value is a space, which is why the merchant part counts as empty below.
  const categories = [{ id: 'industry', title: '行业', values: { industry: ' ' } }]
  const sources = {
    snapshot: () => ({ ...account }),
    myContext: { read: async (): Promise<unknown> => ({ categories }) },
    readAccount: () => null,
    readSession: () => null,
    readArticle: () => article,
    ...more,
  }
  const { prepare } = createWechatGrowthContextBuilder(sources)
  return { account, prepare: (change = {}) => prepare({ ...task, articleId: 'a', baseRevisionId: 'r', ...change }) }
}

// In the last case 700,000 characters of three bytes each make 2,100,000 bytes, just over the
// limit of 2,097,152. Counted in characters, the article would still fit.
test.each<[string, Partial<ContextSources>, object?]>([
  ['SCOPE_MISMATCH', { readArticle: () => ({ ...article, ownerId: 'bob' }) }],
  ['REVISION_CONFLICT', { readArticle: () => ({ ...article, revisionId: 's' }) }],
  ['CONTEXT_UNAVAILABLE', { readArticle: () => null }],
  ['CONTEXT_UNAVAILABLE', { myContext: { read: () => Promise.reject(new Error('offline')) } }],
  ['INVALID_CONTEXT', { myContext: { read: async () => ({ categories: [{}] }) } }],
  ['AUTH_REQUIRED', { snapshot: () => null }],
  ['CONTEXT_TOO_LARGE', { readArticle: () => ({ ...article, blocks: ['字'.repeat(700_000)] }) }],
])('%s', async (code, sources, change) => {
  await expect(builder(sources).prepare(change)).rejects.toMatchObject({ name: 'ContextSnapshotError', code })
})

test('a snapshot belongs to whom it was made for, and its text holds no template variable', async () => {
  const { prepare, account } = builder()
  const snapshot = await prepare({ instruction: '写 {{{name}}}' })
  expect(snapshot).toMatchObject({ merchant: { empty: true }, account: null, article: { revisionId: 'r' } })
  expect(formatWechatGrowthContext(snapshot)).not.toContain('{{')
  // `prepare` notes the generation before its first wait, so raising it right after the call hits
  // a snapshot that is still being read.
  const late = prepare()
  account.generation++
  await expect(late).rejects.toMatchObject({ code: 'SCOPE_CHANGED' })
})
