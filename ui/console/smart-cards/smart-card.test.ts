/*
 * Tests what withChoice resets. Starting from a card with every property filled, it changes one
 * choice at a time and compares the full list of emptied properties, so a reset too many fails
 * just like one too few.
 */
import { expect, test } from 'vitest'
import type { SmartCardData } from '#common/console/cards.ts'
import { withChoice } from './smart-card.ts'

/**
 * No property may be empty here: it would turn up in the results without having been reset.
 */
const chosen: SmartCardData = {
  description: '说明',
  platform: 'xiaohongshu',
  channel_id: 'a',
  message_type: 'contact_card',
  send_mode: 'attribute',
  card_ids: ['c'],
  attribute_field_id: 'f',
  default_card_id: 'c',
  mappings: [{ values: ['是'], card_id: 'c' }],
  lead_protection: true,
}
/**
 * `before` supplies only the names and their order, so the expected lists must follow the order of
 * the properties in `chosen`.
 */
const emptied = (before: SmartCardData, after: SmartCardData) =>
  Object.keys(before).filter(name => {
    const value = after[name as keyof SmartCardData]
    return value === '' || value === false || (Array.isArray(value) && value.length === 0)
  })

test('a choice empties what hangs on it, and nothing else', () => {
  const cards = ['card_ids', 'default_card_id', 'mappings']
  expect(emptied(chosen, withChoice(chosen, 'platform', 'douyin'))).toEqual([
    ...['channel_id', 'message_type', ...cards, 'lead_protection'],
  ])
  expect(emptied(chosen, withChoice(chosen, 'channel_id', 'b'))).toEqual(cards)
  expect(emptied(chosen, withChoice(chosen, 'message_type', 'xhs_lead_card'))).toEqual([...cards, 'lead_protection'])
  expect(emptied(chosen, withChoice(chosen, 'send_mode', 'random'))).toEqual([
    ...['card_ids', 'attribute_field_id', 'default_card_id', 'mappings'],
  ])
  expect(emptied(chosen, withChoice(chosen, 'attribute_field_id', 'g'))).toEqual(['default_card_id', 'mappings'])
})
