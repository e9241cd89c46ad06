import { afterEach, describe, expect, test, vi } from 'vitest'
import type { ConversationMessage, HistoryPage } from '#common/console/conversations.ts'
import type { Customer, CustomerCondition, CustomerData, CustomerFieldDefinition } from '#common/console/customers.ts'
import {
  changedAgain,
  chosenAgain,
  chosenValue,
  fieldValue,
  toggledGroup,
  typedValue,
  visibleTo,
} from './editing/values.ts'
import { cellText, visibleColumns, withoutDoubles } from './list/columns.tsx'
import { conditionErrors, conditionsNow, initialConditions } from './list/filter-popover.tsx'
import { allowedAvatarUrl, regionOf, virtualNumbers, visitRows } from './profile/facts.ts'
import { checkedShareLink, messagesOf, olderThan } from './profile/history.tsx'

afterEach(() => void vi.useRealTimers())

const customer = (data: CustomerData, name = '林知夏'): Customer => ({
  id: 'c1',
  name,
  version: 1,
  updated_at: 0,
  data,
})
const field = (key: string, type = '文本'): CustomerFieldDefinition => ({
  id: key,
  name: key,
  version: 1,
  updated_at: 0,
  data: { key, type },
})

test.each([
  ['https://wx.qlogo.cn/a', true],
  ['https://qlogo.cn:443/a', true],
  ['http://wx.qlogo.cn/a', false],
  ['https://wx.qlogo.cn:8443/a', false],
  ['https://me@wx.qlogo.cn/a', false],
  ['https://evilqlogo.cn/a', false],
  ['https://qlogo.cn.evil.example/a', false],
  ['/a', false],
  [null, false],
])('a face is loaded from %s: %s', (address, allowed) => {
  expect(allowedAvatarUrl(address) !== null).toBe(allowed)
})

test('odd records are read as far as they make sense', () => {
  const location = { country: '中国', province: '上海', city: '上海' }
  expect(regionOf(customer({ location }))).toBe('中国 - 上海')
  expect(regionOf(customer({ location, visit_source_extra: { redbook_info: { area: '浙江' } } }))).toBe('浙江')
  const odd = { utm_info: null, ad_info: { ad_id: 7 }, location: { ip: {} }, channel: 'douyin' } as unknown
  expect(visitRows(customer(odd as CustomerData), [])).toEqual([
    ['来源账号', 'douyin'],
    ['广告', '7'],
  ])
})

test('a lent number is over once its time has come, and never without one', () => {
  const lead_info = [
    { phone_num: '1', expire_time: 1000 },
    { phone_num: '2', expire_time: '2999-01-01 00:00:00' },
    { phone_num: '3', expire_time: '' },
    { phone_num: '' },
  ]
  const data = { channel: 'douyin', visit_source_extra: { douyin_info: { lead_info } } }
  expect(virtualNumbers(customer(data))?.map(({ expired }) => expired)).toEqual([true, false, false])
  expect(virtualNumbers(customer({ ...data, channel: 'kuaishou' }))).toBeNull()
})

test('contacts are lists, and blank rows leave them', () => {
  const known = customer({ phone: '139', fields: { weixin: ['a', 'b'] } })
  expect(fieldValue(known, 'tel')).toEqual(['139'])
  expect(typedValue(known, 'tel', 0, ' ')).toEqual([])
  expect(typedValue(known, 'tel', 0, '139')).toBeNull()
  expect(typedValue(known, 'tel', 1, '')).toBeNull()
  expect(typedValue(known, 'weixin', 1, '')).toEqual(['a'])
})

test('a hidden value has no row, as what is typed there would replace it', () => {
  const fields = { birthday: '***', taste: ['***', '***'], tel: ['***', '138'] }
  const rowsOf = (data: CustomerData) =>
    visibleTo(
      customer(data),
      ['tel', 'weixin', 'birthday', 'taste'].map(key => field(key)),
    ).map(({ id }) => id)
  expect(rowsOf({ phone: '***', wechat: '***', fields: { taste: [] } })).toEqual(['birthday', 'taste'])
  expect(rowsOf({ fields })).toEqual(['tel', 'weixin'])
})

test.each([
  // The value when the editing began, the value now, the row, its text, and what is saved.
  ['a new number beside the customer’s own', [], ['139'], 0, '138', ['139', '138']],
  ['the number that the customer has told, too', [], ['139'], 0, '139', null],
  ['a number that has moved up', ['139', '138'], ['138'], 1, '137', ['137']],
  ['a number that was only looked at', ['139'], ['138'], 0, '139', null],
])('%s', (_, was, now, row, text, saved) =>
  expect(typedValue(customer({ fields: { tel: now } }), 'tel', row, text, was)).toEqual(saved),
)

test('a text that was only looked at never takes back a colleague’s', () => {
  const known = customer({ fields: { remark_name: '林姐' } })
  expect(typedValue(known, 'remark_name', 0, '小林', '小林')).toBeNull()
  expect(typedValue(known, 'remark_name', 0, '林老师', '小林')).toBe('林老师')
})

test('a choice among several begins anew where a text stood', () => {
  const taste = field('taste', '多选')
  expect(chosenValue(customer({ fields: { taste: '少糖' } }), taste, '茶味')).toEqual(['茶味'])
  expect(chosenValue(customer({ fields: { taste: ['少糖', '茶味'] } }), taste, '少糖')).toEqual(['茶味'])
})

test('a whole category is put on or taken off in one go', () => {
  expect(toggledGroup(['x', 'b'], ['a', 'b'])).toEqual(['x', 'b', 'a'])
  expect(toggledGroup(['x', 'b', 'a'], ['a', 'b'])).toEqual(['x'])
})

test('only what needs a value must have one', () => {
  const conditions: CustomerCondition[] = [
    { field: 'phone', op: 'exist', value: '' },
    { field: 'is_resource', op: 'eq', value: false },
    { field: 'customer_tag', op: 'contain', value: [] },
    { field: 'name', op: 'eq', value: '' },
  ]
  expect(Object.keys(conditionErrors(conditions))).toEqual(['2', '3'])
})

test('a range whose end nobody has chosen lasts until the customers are filtered', () => {
  vi.useFakeTimers({ now: new Date('2026-12-28T09:00:00') })
  const morning = Date.now() / 1000
  const preset = initialConditions()
  const chosen: CustomerCondition = { field: 'created_at', op: 'range', value: [0, morning] }
  vi.setSystemTime(new Date('2026-12-28T15:00:00'))
  const ends = conditionsNow([...preset, chosen]).map(({ value }) => Array.isArray(value) && value[1])
  expect(ends).toEqual([morning + 6 * 3600, morning])
})

test('the table names what the record holds by id', () => {
  const named = [{ id: 't1', name: '会员' }]
  const resources = {
    workspace_id: '',
    field_definitions: [],
    tag_records: [],
    tag_groups: [],
    channel: named,
    tag: named,
    fields: withoutDoubles([
      { key: 'phone', name: '电话', type: 'text' },
      { key: 'field:tel', name: '手机号', type: 'text' },
      { key: 'field:weixin', name: '微信号', type: 'text' },
    ]),
  }
  expect(resources.fields.map(({ key }) => key)).toEqual(['phone', 'field:weixin'])
  const known = customer({ tag_ids: ['t1', 'gone'], channel: 'wecom', fields: { taste: ['少糖', '茶味'] } })
  const texts = ['customer_tag', 'dialog_source', 'field:taste', 'taste', 'phone'].map(key =>
    cellText(known, key, resources),
  )
  expect(texts).toEqual(['会员、', 'wecom', '少糖、茶味', '少糖、茶味', '—'])
  expect(
    visibleColumns({
      version: 1,
      items: [
        { key: 'name', visible: true },
        { key: 'phone', visible: false },
      ],
    }),
  ).toEqual(['name'])
})

test.each([
  ['put on, beside a colleague’s', ['a'], ['a', 'b'], ['a', 'c'], ['a', 'c', 'b']],
  ['taken off, and a colleague’s stays', ['a', 'b'], ['b'], ['a', 'b', 'c'], ['b', 'c']],
  ['that has arrived after all', ['a'], ['a', 'b'], ['b', 'a'], null],
])('a change of tags that is made again: %s', (_, before, after, now, saved) =>
  expect(changedAgain(before, after, now)).toEqual(saved),
)

test('a choice that is made again never undoes itself', () => {
  const taste = field('taste', '多选')
  const having = (...taste: string[]) => customer({ fields: { taste } })
  expect(chosenAgain(having(), taste, '茶味', having('少糖'))).toEqual(['少糖', '茶味'])
  expect(chosenAgain(having(), taste, '茶味', having('茶味'))).toBeNull()
  expect(chosenAgain(having('茶味'), taste, '茶味', having())).toBeNull()
  const one = field('taste', '单选')
  expect(chosenAgain(customer({}), one, '茶味', customer({ fields: { taste: '少糖' } }))).toBe('茶味')
})

const token = `${'a_-9'.repeat(10)}xyz`
describe('the link of a shared history', () => {
  test.each([`https://chat.example/chat-history/${token}`, `http://127.0.0.1:8080/chat-history/${token}`])(
    '%s is taken',
    link => expect(checkedShareLink(link)).toBe(link),
  )
  test.each([
    undefined,
    `http://chat.example/chat-history/${token}`,
    `https://chat.example/chat-history/${token}?a=1`,
    `https://chat.example/chat-history/${token}#`,
    `https://me@chat.example/chat-history/${token}`,
    `https://chat.example/chat-history/${token.slice(1)}`,
    `https://chat.example/other/chat-history/${token}`,
  ])('%s is refused', link => expect(() => checkedShareLink(link)).toThrow('分享链接格式无效'))
})

test('a history goes back through the conversations, and shows each message once', () => {
  const page = (ids: string, more: Partial<HistoryPage> = {}): HistoryPage => ({
    items: [...ids].map(id => ({ id }) as ConversationMessage),
    ...more,
  })
  expect(olderThan(page('', { conversation_id: 'c', before_id: 'b', previous_conversation_id: 'p' }))).toEqual({
    conversation_id: 'c',
    before_id: 'b',
  })
  expect(olderThan(page('', { conversation_id: 'c', previous_conversation_id: 'p' }))).toEqual({ conversation_id: 'p' })
  expect(olderThan(page(''))).toBeUndefined()
  expect(messagesOf([page('cde'), page('abc')]).map(({ id }) => id)).toEqual(['a', 'b', 'c', 'd', 'e'])
})
