/*
 * Pins down how stored replies are read, when messages count as complete, and which differences
 * holds accepts between a stored record and the one that was sent.
 */
import { expect, test } from 'vitest'
import { holds } from '../shared/requests/request.ts'
import { areComplete, messagesOf, openingOf, type QuickReplyMessage, withoutKeys } from './messages.ts'

test('older replies open as one text', () => {
  // In order: content wins over text, text alone, neither, and real messages, which are kept as
  // they are.
  const texts = [{ content: '甲', text: '乙' }, { text: '乙' }, {}, { messages: [{ type: 'image', asset_id: 'a' }] }]
  expect(texts.map(data => withoutKeys(messagesOf(data)))).toEqual([
    [{ type: 'text', text: '甲' }],
    [{ type: 'text', text: '乙' }],
    [{ type: 'text', text: '' }],
    [{ type: 'image', asset_id: 'a' }],
  ])
  expect(texts.map(openingOf)).toEqual(['甲', '乙', '', '图片'])
})

test('every message must hold something to send', () => {
  // The rich text has no words, but its picture counts as content. A collect card needs no
  // card_id.
  const complete: QuickReplyMessage[] = [
    { type: 'text', text: '好' },
    { type: 'rich_text', text: '<p><img data-asset-id="a"></p>' },
    { type: 'image', asset_id: 'a' },
    { type: 'lead_card', channel_id: 'a', card_id: 'b' },
    { type: 'collect_card', channel_id: 'a' },
  ]
  // Each fails alone, so adding it to the complete ones must spoil the whole list.
  const empty: QuickReplyMessage[] = [
    { type: 'text', text: ' \n' },
    { type: 'rich_text', text: '<p><br></p>&nbsp;' },
    { type: 'image', text: '' },
    { type: 'lead_card', channel_id: 'a' },
    { type: 'collect_card', channel_id: '' },
  ]
  expect(areComplete(complete)).toBe(true)
  for (const message of empty) expect(areComplete([...complete, message])).toBe(false)
  expect(areComplete([])).toBe(false)
})

test('what the cloud adds by itself makes no other record', () => {
  const sent = { name: '甲', data: { color: 'red', options: ['一'], usage_count: 1 } }
  expect(
    holds({ version: 3, name: '甲', data: { usage_count: 5, options: ['一'], color: 'red', more: 1 } }, sent),
  ).toBe(true)
  // Extra fields may be added, but a longer list of options is a different record.
  expect(holds({ name: '甲', data: { ...sent.data, options: ['一', '二'] } }, sent)).toBe(false)
  expect(holds({ name: '乙', data: sent.data }, sent)).toBe(false)
})
