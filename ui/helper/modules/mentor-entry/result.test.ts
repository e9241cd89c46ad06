/*
 * Runs the card's summary over a table of calls, each row pairing an action and its arguments with
 * the tool's answer and the fields expected back.
 */
import { expect, test } from 'vitest'
import { resultOf } from './result.ts'

const rows = (...ids: string[]) => ids.map(id => ({ id, title: id, date: '2026-01-05' }))
const calendar = { topics: rows('a', 'b', 'c'), batches: [{ id: 'x', topics: rows('x:1', 'x:2') }] }

// The cut-off answer in the third row doesn't parse, so its row comes from the arguments. Reading
// gives 600, the answer's own total, although it lists three topics.
test.each<[string, object, unknown, object]>([
  ['read', {}, { ...calendar, topicCount: 600 }, { title: '内容日历', count: 600 }],
  ['save_batch', { id: 'x' }, calendar, { batchId: 'x', count: 2 }],
  ['save_batch', { id: 'x', topics: rows('x:1') }, '被截断的{', { batchId: 'x', rows: [{ id: 'x:1' }] }],
  ['adopt', { batchId: 'x', topics: [{ id: 'b' }] }, calendar, { rows: [{ id: 'b' }], count: 1 }],
  ['schedule', { items: [{ id: 'a' }, { id: 'c' }] }, calendar, { count: 2 }],
  ['save_topic', { topic: { id: 'c' } }, calendar, { rows: [{ id: 'c' }] }],
  ['remove_topic', { id: 'a' }, calendar, { rows: [] }],
])('a card after %s %j', (action, input, saved, expected) => {
  const text = typeof saved === 'string' ? saved : JSON.stringify(saved)
  const call = { name: 'ip_companion', label: '', argsRaw: JSON.stringify({ action, input }) }
  const block = { kind: 'settled' as const, call, isError: false, content: [{ type: 'text' as const, text }] }
  // Fields left out of a row aren't checked, but a listed array must match in length.
  expect(resultOf({ phase: 'result', block })).toMatchObject(expected)
})
