/*
 * Checks the article preview at two levels. The first tests give `partialArticle` the arguments of
 * a submission, cut at every length or holding blocks that can't be shown. The others send frames
 * through `createArticleStreams` with a small driver that types a tool call as a model would, and
 * they check when an article appears, stays or goes.
 */
import { expect, test } from 'vitest'
import type { StreamChunk } from '#common/agent/events.ts'
import { partialArticle } from './partial-article.ts'
import { createArticleStreams } from './streams.ts'

const paragraph = (text: string) => ({ tag: 'p' as const, children: [{ text }] })
const picture = { tag: 'img', src: 'https://pictures.invalid/1', alt: '' }
/**
 * The answer is JSON within a JSON string, so its quotes are escaped twice. The note contains a
 * false `result` that must not be taken for the real member.
 */
const submission = (answer: object) => JSON.stringify({ note: '{"result":"x"}', result: JSON.stringify(answer) })

test('of an answer that stops anywhere, everything complete is shown', () => {
  // The nested title and blocks under `sources` come first, to show that only outermost members
  // count. The brackets, quotes and escapes inside the texts must not end a value early.
  const written = {
    sources: [{ title: '不是标题', blocks: [paragraph('不是正文')] }],
    title: '“桂花”\\新\u0007品',
    blocks: [paragraph('一]}"'), { tag: 'section', children: [picture, paragraph('二\n')] }, picture],
  }
  // Each picture is expected as an empty paragraph, so the number of blocks stays the same.
  const shown = [written.blocks[0], { tag: 'section', children: [{ tag: 'p' }, paragraph('二\n')] }, { tag: 'p' }]
  const text = submission(written)
  let most = 0
  for (let length = 0; length <= text.length; length++) {
    const preview = partialArticle(text.slice(0, length))
    // A null preview equals itself here. The next check limits that: once a block has been shown,
    // a longer text must not show fewer.
    expect(preview).toEqual(preview && { title: written.title, blocks: shown.slice(0, preview.blocks.length) })
    expect(preview?.blocks.length ?? 0).toBeGreaterThanOrEqual(most)
    most = preview?.blocks.length ?? 0
  }
  // Without this, a reader that returned null at every length would pass.
  expect(most).toBe(3)
})

// In the last case four paragraphs of 80,000 characters make 320,000 together. No preview is
// expected then, not the part that would fit.
test.each([
  ['a block of another kind', { blocks: [paragraph('一'), { tag: 'script' }, paragraph('三')] }, 1],
  ['an unsafe link', { blocks: [paragraph('一'), { tag: 'a', href: 'javascript:1' }] }, 1],
  ['something that is no list', { blocks: { 0: paragraph('一') } }, undefined],
  ['more text than an article holds', { blocks: Array(4).fill(paragraph('字'.repeat(80_000))) }, undefined],
])('%s is left out', (_, answer, blocks) => {
  expect(partialArticle(submission(answer))?.blocks.length).toBe(blocks)
})

function typing() {
  const streams = createArticleStreams()
  // The revision runs on across attempts, while `begin` starts the chunk index at 0 again.
  let revision = 0
  let index = 0
  const frame = () => ({ attemptId: 'one', revision: ++revision })
  const send = (chunk: StreamChunk) => streams.accept('key', { ...frame(), type: 'chunk', index: index++, chunk })
  return {
    ...streams,
    begin() {
      index = 0
      streams.accept('key', { ...frame(), type: 'start' })
    },
    write: (name: string, text: string) => {
      send({ type: 'text-delta', text: '我写好了' })
      send({ type: 'tool-call-delta', index: 1, id: 'call', name, argumentsDelta: '' })
      for (const argumentsDelta of text) send({ type: 'tool-call-delta', index: 1, id: 'call', argumentsDelta })
    },
    end: (kind: 'completed' | 'abandoned') => streams.accept('key', { ...frame(), type: 'end', outcome: { kind } }),
    /** Skips one chunk, as if it were lost. */
    miss: () => void frame(),
    titles: () => streams.read('key')?.title,
  }
}

test('the last article that could be read stays until its stream breaks', () => {
  const one = typing()
  one.begin()
  // The arguments have the form of an article, but the tool is not a submission, so nothing may be
  // shown.
  one.write('web_fetch', submission({ title: '页', blocks: [paragraph('一')] }))
  expect(one.titles()).toBeUndefined()
  one.begin()
  one.write('submit_content', submission({ title: '一', blocks: [paragraph('一')] }))
  one.end('completed')
  expect(one.titles()).toBe('一')
  one.begin()
  expect(one.titles()).toBe('一')
  one.write('submit_content', submission({ title: '二', blocks: [paragraph('一')] }))
  // The end of another attempt must not remove this one's article, even with a far higher
  // revision.
  one.accept('key', { attemptId: 'other', revision: 9999, type: 'end', outcome: { kind: 'abandoned' } })
  expect(one.titles()).toBe('二')
  // This leaves a gap in the revisions, which the next chunk reveals.
  one.miss()
  one.write('submit_content', '')
  expect(one.titles()).toBeUndefined()
})

test('an abandoned attempt takes its article away', () => {
  const one = typing()
  one.begin()
  one.write('submit_content', submission({ title: '一', blocks: [paragraph('一')] }))
  one.end('abandoned')
  expect(one.titles()).toBeUndefined()
})
