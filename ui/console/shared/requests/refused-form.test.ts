/*
 * Runs `writtenIn` on a form and the state it was opened with, and compares the text left for
 * copying.
 */
import { expect, test } from 'vitest'
import { writtenIn } from './refused-form.ts'

const id = 'a'.repeat(32)
const before = { id, name: '营业时间', data: { type: 'text', messages: [{ type: 'text', text: '十点开门' }] } }

// In the first case 十点开门 is a bare string in the form but sits in an object in `before`; it still
// counts as known, because texts are compared without their place.
test.each<[string, unknown, unknown, string]>([
  [
    'only what is new',
    { name: '营业时间', data: { messages: ['十点开门', { text: '周一休息\n周二照常' }] } },
    before,
    '周一休息\n周二照常',
  ],
  [
    'no ids, choices, secrets or blanks',
    [
      id,
      '1b4e28ba-2fa1-41d2-883f-0016d3cca427',
      'rich_text',
      'any',
      ' ',
      { client_secret: '1a2B3c' },
      { url: 'https://a.cn/b' },
    ],
    undefined,
    'https://a.cn/b',
  ],
  [
    'each text once',
    { name: 'VIP 客户', keywords: ['生日', '生日', '13800000000'] },
    undefined,
    'VIP 客户\n生日\n13800000000',
  ],
  ['nothing where nothing was typed', { ...before, data: { type: 'image', enabled: true } }, before, ''],
])('%s', (_, form, opened, text) => expect(writtenIn(form, opened)).toBe(text))
