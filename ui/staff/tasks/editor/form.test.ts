/*
 * Checks the form of a task without rendering it: which fault is told first, how a typed keyword
 * is taken in, and the way from stored data to the form and back. The cases spread their changes
 * over `sound`, so each names just what differs from a complete form.
 */
import { expect, test } from 'vitest'
import type { SmartTask } from '#common/staff/tasks.ts'
import { faultOf, type TaskForm, taskDataFrom, taskFormOf, withWord } from './form.ts'

/**
 * Takes the defaults of a new task and fills in just enough for `faultOf` to return an empty
 * string, as the first row below confirms.
 */
const sound: TaskForm = {
  ...taskFormOf(undefined, undefined),
  name: '发价目',
  keywords: ['价格'],
  message_type: 'text',
  text: '这是价目',
}
/**
 * Complete in itself, so a fault comes from listing it twice or from the field that a case
 * empties.
 */
const card = { channel_id: 'account', card_id: 'card' }

// Rows that break two things pin the order of the checks: faulty cards are told before a missing
// name, the name before missing keywords, and the channels before an empty text. Others pin a
// limit: a description of 2000 characters passes, one of 2001 doesn't.
test.each<[string, Partial<TaskForm>]>([
  ['', {}],
  ['', { action: 'pause', message_type: '', text: '' }],
  ['', { trigger: 'intent', intent_type: 'custom', intent_description: '问'.repeat(2000) }],
  ['请选择小红书账号及笔记卡，不能重复选择', { name: '', trigger: 'note_card', note_cards: [card, card] }],
  ['请选择小红书账号及笔记卡，不能重复选择', { trigger: 'note_card', note_cards: [{ ...card, card_id: '' }] }],
  ['请选择发送账号及卡片，不能重复选择', { name: '', message_type: 'contact_card' }],
  ['请输入任务名称', { name: ' ', keywords: [] }],
  ['请选择意图场景并填写1–2000字的场景定义', { trigger: 'intent', intent_type: 'custom' }],
  [
    '请选择意图场景并填写1–2000字的场景定义',
    { trigger: 'intent', intent_type: 'custom', intent_description: '问'.repeat(2001) },
  ],
  ['请描述需要匹配的图片特征，最多2000字', { trigger: 'image', image_scope: 'description' }],
  ['请输入关键词', { keywords: [], scope: 'partial' }],
  ['请选择接待渠道', { scope: 'partial', text: '' }],
  ['请选择消息内容类型并填写内容', { message_type: '' }],
  ['请选择消息内容类型并填写内容', { message_type: 'image' }],
  ['该消息素材需要渠道发送适配器，当前尚未接通', { message_type: 'video' as 'text' }],
])('the first thing that is missing is told: %s %o', (fault, part) => {
  expect(faultOf({ ...sound, ...part })).toBe(fault)
})

// The word is trimmed, added to the list and cleared from its box. A word of 101 characters is one
// too long and throws. Under a trigger other than `keyword` the very same object comes back, hence
// `toBe`.
test('a keyword that was typed and not confirmed is saved with the others', () => {
  expect(withWord({ ...sound, word: ' 价目 ' })).toMatchObject({ keywords: ['价格', '价目'], word: '' })
  expect(() => withWord({ ...sound, word: '长'.repeat(101) })).toThrow('最多200条关键词，每条最多100字')
  const other = { ...sound, trigger: 'image', word: '价目' } as const
  expect(withWord(other)).toBe(other)
})

test('a task keeps what the form does not show, and stores nothing that its choices hide', () => {
  // The cast admits data that the type forbids, such as a number among the channels and a string
  // in place of the cards.
  const stored = {
    data: {
      trigger: 'image',
      image_scope: 'description',
      image_description: '蛋糕',
      keywords: ['旧的'],
      action: 'message',
      message_type: 'image',
      asset_id: 'picture',
      enabled: false,
      later: 1,
      scope: 'partial',
      channel_ids: ['one', 7],
      output_cards: 'none',
      type: 'public',
      staff_ids: ['me'],
    },
  } as unknown as SmartTask
  const form = taskFormOf(stored, undefined)
  // The number 7 is dropped from the channels, the string `none` turns into one empty card, and
  // the missing supplement becomes `null`.
  expect(form).toMatchObject({
    channel_ids: ['one'],
    output_cards: [{ channel_id: '', card_id: '' }],
    advice_text: null,
  })
  // Under the image trigger the old keyword is hidden and so not stored, while `staff_ids` comes
  // through from the stored data.
  expect(taskDataFrom(form, stored.data, false)).toMatchObject({ asset_id: 'picture', keywords: [], staff_ids: ['me'] })
  expect(taskDataFrom({ ...form, image_scope: 'all' }, stored.data, false)).toMatchObject({ image_description: '' })

  // Changing the trigger brings the old keyword back, as the form still holds it. With the type
  // now `text`, `asset_id` no longer has a value; with the scope `all`, the channels are emptied;
  // a supplement of `null` is stored as an empty string. `later`, which isn't a field of the form,
  // is carried over.
  const changed: TaskForm = { ...form, trigger: 'keyword', message_type: 'text', text: '收到', scope: 'all' }
  expect(taskDataFrom(changed, stored.data, false)).toEqual({
    trigger: 'keyword',
    image_scope: 'description',
    image_description: '蛋糕',
    keywords: ['旧的'],
    action: 'message',
    message_type: 'text',
    text: '收到',
    advice_text: '',
    enabled: false,
    later: 1,
    scope: 'all',
    channel_ids: [],
    note_cards: [],
    output_cards: [],
    lead_scope: 'all',
    type: 'public',
    staff_ids: ['me'],
  })
})
