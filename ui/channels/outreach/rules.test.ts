/*
 * Checks the sending rules and the cleaning of a task's data with plain objects, without a server
 * or a rendered form. Most cases put one changed part into the default audience and compare the
 * whole message, so a reworded text in the rules fails here too. An empty text stands for "nothing
 * is wrong". The cases also fix which parts of an audience are ignored: conditions under
 * `specific`, chosen customers under `condition`.
 */
import { expect, test } from 'vitest'
import { defaultMassAudience, type MassAudience, type MassCondition } from '#common/channels/outreach.ts'
import { planTrouble, recipientsOf, tagTrouble, taskTrouble } from './rules.ts'
import { newTask, taskDataOf } from './task-form.ts'

/**
 * Spreads the part over fresh defaults, so a case names just the fields that matter to it. The
 * default selection goes by conditions; the last table below relies on that.
 */
const audienceOf = (part: Partial<MassAudience>): MassAudience => ({ ...defaultMassAudience(), ...part })

// The last column is the condition's label inside the message, or empty where no trouble is
// expected.
test.each<[string, MassCondition, MassAudience['selection'], string]>([
  ['a tag that is there', { field: 'customer_tag', op: 'contain', value: ['vip'] }, 'condition', ''],
  ['one of two is gone', { field: 'customer_tag', op: 'not_contain', value: ['vip', 'gone'] }, 'condition', '顾客标签'],
  [
    'a customer tag among the WeCom tags',
    { field: 'wecom_tag', op: 'contain', value: ['vip'] },
    'condition',
    '顾客企微标签',
  ],
  ['a name is no tag', { field: 'name', op: 'eq', value: 'gone' }, 'condition', ''],
  [
    'chosen customers, so conditions don’t count',
    { field: 'customer_tag', op: 'contain', value: ['gone'] },
    'specific',
    '',
  ],
])('a task isn’t sent by a deleted tag: %s', (_, condition, selection, field) => {
  // `vip` exists only among the customer tags and `old` only among the WeCom tags, so `vip` in a
  // `wecom_tag` condition must count as deleted.
  const resources = { channel: [], tag: [{ id: 'vip', name: '会员' }], wecom_tag: [{ id: 'old', name: '老顾客' }] }
  const usual: MassCondition = { field: 'customer_tag', op: 'contain', value: ['vip'] }
  // The sound condition comes first, which proves that the search goes on past it to the second
  // one.
  const troubleWith = (condition: MassCondition) =>
    tagTrouble(audienceOf({ selection, conditions: [usual, condition] }), resources)
  // `field &&` yields the empty text itself when no field is named, so both outcomes fit one
  // comparison.
  expect(troubleWith(condition)).toBe(field && `“${field}”条件里有标签已失效，请换掉它或删除这个条件`)
  // An emptied tag list gets its own message, since it is tested before the lookup of deleted
  // tags.
  if (field) expect(troubleWith({ ...condition, value: [] })).toContain(`“${field}”条件还没有选标签`)
})

// The boolean tells whether the task is refused. Blank here includes the full-width space and the
// zero-width space, which a plain look at the field would not reveal.
test.each<[string, MassCondition, MassAudience['selection'], boolean]>([
  ['everybody’s name lacks no words', { field: 'name', op: 'not_contain', value: '' }, 'condition', true],
  ['blanks', { field: 'name', op: 'contain', value: ' 　' }, 'condition', true],
  ['a character that nobody sees', { field: 'name', op: 'not_contain', value: '\u200b' }, 'condition', true],
  ['a name', { field: 'name', op: 'not_contain', value: '张' }, 'condition', false],
  ['no text is asked for', { field: 'is_resource', op: 'eq', value: false }, 'condition', false],
  ['chosen customers', { field: 'name', op: 'not_contain', value: '' }, 'specific', false],
])('a condition without words selects nobody: %s', (_, condition, selection, isRefused) => {
  // Account, customer, text and task name are all filled in, so the name condition is the one
  // thing left that can be refused. Customer `a` keeps the `specific` row from stopping at the
  // missing choice of customers.
  const audience = audienceOf({ channel_ids: ['shop'], customer_ids: ['a'], selection, conditions: [condition] })
  expect(
    taskTrouble('新品', { ...audience, text: '周六见', media_ids: [] }, { accounts: [{ id: 'shop' }], estimate: null }),
  ).toBe(isRefused ? '“顾客姓名”条件还没有填写，请填写或删除这个条件' : '')
})

test('who is left out by a name stays out, though the name was copied with a tab or unseen characters', () => {
  const conditions = [
    { field: 'name', op: 'not_contain', value: '\u2068张伟\t\u200b ' },
    { field: 'name', op: 'neq', value: '\u2068张伟\u2069\t' },
    { field: 'wecom_tag', op: 'contain', value: ['old'] },
  ]
  // `not_contain` loses the invisible characters and outer blanks, while `neq` loses the tab but
  // keeps the isolate marks, as they may belong to a stored name. The tag list passes through
  // untouched.
  const task = taskDataOf({ ...newTask(), audience: audienceOf({ conditions }) })
  expect(task.conditions.map(({ value }) => value)).toEqual(['张伟', '\u2068张伟\u2069', ['old']])
})

test('nothing is sent from accounts that are all gone', () => {
  const task = { ...audienceOf({ channel_ids: ['gone', 'shop'] }), text: '周六见', media_ids: [] }
  const plan = { channel_id: 'gone', plan_type: 'live', crowd_type: 'intent', content: '您好', card_id: '' } as const
  // Runs both checks on the same accounts: the task has two accounts chosen, the plan just one.
  const troubles = (accounts: { id: string }[]) => [
    taskTrouble('新品', task, { accounts, estimate: null }),
    planTrouble({ name: '新品', plan, withCard: false }, accounts),
  ]
  // With `shop` present the task passes, as one surviving account is enough, but the plan hangs on
  // `gone` alone.
  expect(troubles([{ id: 'other' }])).toEqual(['请选择渠道账号', '请选择渠道账号'])
  expect(troubles([{ id: 'shop' }])).toEqual(['', '请选择渠道账号'])
})

test.each<[string, Partial<MassAudience>, number | null, string]>([
  ['chosen ones', { selection: 'specific', customer_ids: ['a', 'b', 'c'] }, null, '所选的 3 位顾客'],
  ['as many as were counted', { selection: 'specific', customer_ids: ['a', 'b', 'c'] }, 2, '所选的 2 位顾客'],
  ['conditions, with the chosen ones of the other tab', { customer_ids: ['a', 'b'] }, null, '所有符合条件的顾客'],
])('the question before sending says to whom: %s', (_, part, sendable_count, words) => {
  // The three figures fit together, 9 counted less 7 unsendable leaves 2, and the wording must
  // pick the 2 over both the 9 and the 3 chosen.
  const estimate = sendable_count === null ? null : { estimated_count: 9, non_sendable_count: 7, sendable_count }
  expect(recipientsOf(audienceOf(part), estimate)).toBe(words)
})
