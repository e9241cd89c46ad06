/*
 * Runs the expression check and rewrite of an article against a fake agent host, and asserts on
 * the ended task, the article's blocks and the requests that the host was asked. Scripted answers
 * serve the check and the rewrite; the judge's answer is built afterwards from the documents in
 * its own request, since it must use the keys that they were sent under. The rewriting tests vary
 * the quotes that the judge objects to, or its fidelity status, and so decide whether the rewrite
 * is applied, held for the user or refused.
 */
import { expect, test } from 'vitest'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { fakeHost, paragraph, setUpTasks, written } from '../fixture.ts'

const stock = '在当今快节奏的时代，面包赋能生活。'
const plain = '早上七点，面包出炉。'
const blocks = [paragraph(stock), paragraph('每天现烤。')]
const rewritten = [paragraph(plain), paragraph('每天现烤。')]

const issue = (quote: string) => ({
  ruleId: 'stock_opening',
  blockId: 'block-0',
  quote,
  severity: 'strong',
  reason: '与本篇无关',
  suggestion: '直接说面包',
})
const check = (...quotes: string[]) => ({ issues: quotes.map(issue), summary: '直接进入具体对象' })
const found = JSON.stringify(check(stock))

/** The judge doesn't know which sample is the rewrite; the test sees it by its text. */
const audit = (documents: object, said: (text: string) => string[], status = 'pass') => {
  // With `text => (text === stock ? [stock] : [])` the original's sample gets one issue and the
  // rewrite's none, whichever key each has.
  const samples = Object.entries(documents).map(([key, document]) => [key, check(...said(document.blocks[0].text))])
  return JSON.stringify({ samples: Object.fromEntries(samples), fidelity: { status, note: '意思有变' } })
}

async function rewrite(said: (text: string) => string[], { status = 'pass', kind = 'article' } = {}) {
  const host = fakeHost([found, written('原题', rewritten)])
  const { generate, run, toEnd, article } = await setUpTasks(host, { blocks, kind: kind as 'article' })
  const { key } = await generate({ workflow: 'deai' })
  await run('task', { key })
  await run('task', { key })
  // The two scripted answers went to the check and the rewrite, so the third request is the audit.
  const [, , last] = host.asked
  const documents = last?.resultSpec?.expression?.documents ?? {}
  host.tell(last?.key ?? '', { status: 'succeeded', answer: audit(documents, said, status) })
  return { task: await toEnd(key), article, run, host }
}

const first = (body: ArticleBlock[] = []) => JSON.stringify(body[0])

test('a rewrite that reads better takes the article’s place; the judge saw neither brand nor search', async () => {
  const { task, article, host } = await rewrite(text => (text === stock ? [stock] : []))
  expect(task).toMatchObject({ status: 'succeeded', message: '', result: { afterDetection: { score: 0 } } })
  expect(first((await article()).blocks)).toContain(plain)
  expect(host.asked.every(({ allowSearch, context }) => !allowSearch && !context.includes('我的上下文'))).toBe(true)
})

test('one that reads no better waits for the user, but not in the tool', async () => {
  const { task, article, run } = await rewrite(text => [text])
  expect(task.status).toBe('review')
  // The back-reference `\1` demands the same number twice: both samples have one issue of equal
  // severity, and a tie counts as no better.
  expect(task.message).toMatch(/^本次机械表达评分未降低（原文 (\d+)，改写 \1），已保留原文。/)
  const { articleId, revisionId, blocks: before } = await article()
  expect(first(before)).toContain(stock)
  await run('accept', { articleId, revisionId, key: task.key })
  expect(first((await article()).blocks)).toContain(plain)

  // `noBetter` holds back only articles of kind `article`, so here the rewrite is applied at once
  // and the notice from the audit stays as the message.
  const tool = await rewrite(text => [text], { kind: 'deai' })
  expect(tool.task).toMatchObject({ status: 'succeeded', message: expect.stringContaining('评分未降低') })
  expect(first((await tool.article()).blocks)).toContain(plain)
})

test('one that changes the meaning is refused', async () => {
  // Neither sample has an issue, so the refusal comes from the fidelity status alone, which is
  // tested before the scores are compared.
  const { task, article } = await rewrite(() => [], { status: 'revise' })
  expect(task).toMatchObject({ status: 'failed', message: '改写未保持原意，原稿已保留：意思有变' })
  expect(first((await article()).blocks)).toContain(stock)
})

test('a text that reads well is left as it is, and nothing more is asked', async () => {
  // The second answer is for the `detect` run at the end. The first run must stop after one
  // request.
  const host = fakeHost([JSON.stringify(check()), JSON.stringify(check())])
  const { made, article } = await setUpTasks(host, { kind: 'deai' })
  const text = `${plain}\n每天现烤。`
  const task = await made({ workflow: 'deai', referenceText: text })
  expect(task).toMatchObject({
    status: 'succeeded',
    message: '未发现需要调整的表达，已保留原文。',
    sourceText: text,
    result: { unchanged: true, evaluatedInput: text },
  })
  expect((await article()).blocks).toEqual(rewritten)
  expect(host.asked).toHaveLength(1)
  expect(await made({ workflow: 'detect', referenceText: text })).toMatchObject({
    result: { score: 0, evaluatedText: text },
  })
})
