/*
 * Checks which addresses count as given to an agent: first those in a plain text, then those that
 * a log of searches and page reads yields. The log mixes real sources with addresses in places
 * that must not count.
 */
import { expect, test } from 'vitest'
import { addressesIn, pageAnswer, pageOf, readIn, searchAnswer, sourcesIn } from './addresses.ts'
import type { ContentPart, LogEvent } from './events.ts'

test.each([
  ['看看https://a.cn/list写一篇', 'https://a.cn/list', true],
  ['（见 HTTP://A.cn/list?of=1）。', 'https://a.cn/list?of=1#top', true],
  ['{"text":"https://a.cn/x_(1).\\n"}', 'https://a.cn/x_(1)', true],
  ['[桃](https://a.cn/桃)', 'https://a.cn/%E6%A1%83', true],
  ['官网www.a.cn/list，照着写', 'https://www.a.cn/list', true],
  ['比比https://b.cn/1和https://a.cn/2哪个好', 'https://a.cn/2', true],
  ['官网:www.a.cn/list', 'https://www.a.cn/list', true],
  ['[https://a.cn/list](https://a.cn/list)', 'https://a.cn/list', true],
  ['https://a.cn/1,https://b.cn/2(首页)https://c.cn/3', 'https://b.cn/2', true],
  ['发到 me@a.cn', 'https://a.cn', false],
  ['https://a.cn/list?of=12', 'https://a.cn/list?of=1', false],
  ['https://a.cn/list', 'https://a.cn/list?x=1', false],
  ['https://a.cn.example/', 'https://a.cn', false],
])('%s names %s: %s', (text, address, expected) => {
  // An address that can't be parsed becomes an empty string, which the set can't hold, so it
  // counts as not named.
  expect(addressesIn(text).has(pageOf(address) ?? '')).toBe(expected)
})

test('only the sources of a search name addresses, not what a model or a page says', () => {
  let seq = 0
  const log = (name: string, content: ContentPart[], { isError = false, input = {} } = {}) => {
    // The result is matched to its call by this id, so every pair needs a new one.
    const callId = String(++seq)
    return [
      { type: 'tool/call', seq, time: 0, data: { name, label: '', callId, arguments: JSON.stringify(input) } },
      { type: 'tool/result', seq, time: 0, data: { message: { toolCallId: callId, isError, content } } },
    ] satisfies LogEvent[]
  }
  // The line break in the title must be folded, or the title's address would end a line and pass
  // for a source. The space in the URL must become %20, since the last space in a line marks where
  // the URL starts.
  const answer = searchAnswer({ text: '', sources: [{ title: '桃\nhttps://a.cn/title', url: 'https://a.cn/桃 1' }] })
  expect(answer.every(({ text }) => text.trim())).toBe(true)
  const joined = [{ type: 'text' as const, text: '没有找到\n\n来源：\n[1] 桃 https://a.cn/old' }]
  // The doubled answers have a second text part ending in an address, just like a real list of
  // sources. What excludes them is the failure in one case and the tool's name in the other.
  const events = [
    ...log('web_search', answer),
    ...log('web_search', searchAnswer({ text: 'https://a.cn/said', sources: [] })),
    ...log('web_search', joined),
    ...log('web_search', [...joined, ...joined], { isError: true }),
    ...log('web_fetch', [...joined, ...joined]),
    ...log('web_fetch', [{ type: 'text', text: pageAnswer('https://a.cn/read?of=桃', '来源：https://a.cn/told') }], {
      input: { url: 'http://a.cn/short', note: 'https://a.cn/slipped-in' },
    }),
    ...log('web_fetch', joined, { isError: true, input: { url: 'https://a.cn/refused' } }),
  ]
  expect([...sourcesIn(events)]).toEqual(['https://a.cn/%E6%A1%83%201'])
  // The address asked for comes first, with https, then the one on the answer's first line. The
  // note, the page's own text and the refused call add nothing.
  expect([...readIn(events)]).toEqual(['https://a.cn/short', 'https://a.cn/read?of=%E6%A1%83'])
})
