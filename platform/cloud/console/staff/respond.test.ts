/*
 * Plays short conversations against `respond` and checks the last answer, the fields collected and
 * whether the conversation is handed over. `staffWith` starts from the default settings with the
 * filter and lead skills off, so a case turns on just what it is about. `after` feeds in the lines
 * one by one and passes the memory of each answer to the next call, which is why earlier lines in
 * a case matter though only the last answer is compared.
 */
import { expect, test } from 'vitest'
import { defaultStaffData, type StaffData } from '#common/staff/records.ts'
import { passagesOf, rowsOf } from './passages.ts'
import { type CustomerAction, type Memory, respond, type Staff } from './respond.ts'

const off = { enabled: false }
const quiet = { filter: off, lead: off }
/**
 * The last row has a comma and doubled quotes inside quoted cells. Both must survive parsing, and
 * the cells are then joined by a full-width comma: `吐司, 原味，26元 "一条"`.
 */
const price = rowsOf('商品,价格\r\n海盐卷,9元一个\r\n"吐司, 原味","26元 ""一条"""\r\n')

/**
 * `data` replaces whole settings: a case that passes `skills` loses `quiet` unless it spreads it
 * in again, and a skill that is left out counts as enabled.
 */
const staffWith = (data: Partial<StaffData>, more: Partial<Staff> = {}): Staff => ({
  data: { ...defaultStaffData(), opening: '欢迎', skills: quiet, ...data },
  tasks: [],
  spaces: { price },
  card: '',
  ...more,
})
const task: Staff['tasks'][number] = {
  name: '菜单',
  cards: [],
  trigger: 'keyword',
  keywords: ['菜单'],
  message_type: 'text',
  text: '见图',
}

/** The staff member's answer to the last of these lines. */
function after(staff: Staff, ...lines: (string | CustomerAction)[]) {
  let memory: Memory = { fields: {} }
  let said = ''
  let leaves = false
  for (const line of lines) {
    const heard = typeof line === 'string' ? ({ type: 'text', content: line } as const) : line
    const answer = respond(staff, memory, heard)
    memory = answer.memory
    leaves = answer.leaves ?? false
    said = answer.says.map(({ content, label }) => `${label}：${content}`).join(' ')
  }
  return { said, fields: memory.fields, leaves }
}
/**
 * `respond` doesn't search the text for a number, so the action has to carry it in `phone` as
 * well.
 */
const phone: CustomerAction = { type: 'text', content: '电话13712345678', phone: '13712345678' }
const asksAge = [{ key: 'age', name: '年龄', mode: 'active', rule: '' }] as const
/**
 * An empty list is still a list: `respond` falls back to the staff member's own spaces only where
 * the skill has none set.
 */
const own = { enabled: true, knowledge_ids: [] }

// In the case with the age, the first line is answered by asking for a number. As no question
// comes twice in a row, the second is answered by asking the age, so the third is stored as `age`
// and the number is asked for again.
test.each<[about: string, staff: Staff, lines: (string | CustomerAction)[], expected: object]>([
  ['a greeting', staffWith({}), [{ type: 'text', content: '在吗', isFirst: true }], { said: '开场白：欢迎' }],
  [
    'whoever comes in',
    staffWith({}),
    [{ type: 'event', content: '进入私信', isFirst: true }],
    { said: '开场白：欢迎' },
  ],
  ['nothing to an event amid the talk', staffWith({}), ['在吗', { type: 'event', content: '互相关注' }], { said: '' }],
  ['a price list', staffWith({ knowledge_ids: ['price'] }), ['吐司多少钱'], { said: '服务：吐司, 原味，26元 "一条"' }],
  [
    'a skill that has knowledge of its own, and be it none',
    staffWith({ knowledge_ids: ['price'], skills: { ...quiet, service: own } }),
    ['海盐卷多少钱'],
    { said: expect.stringContaining('先问一下') },
  ],
  [
    'what is still to be filled in',
    staffWith({ product: '- 蛋糕〔价格〕元\n- **蛋糕**提前一天订' }),
    ['蛋糕怎么订'],
    { said: '服务：蛋糕提前一天订' },
  ],
  ['a task', staffWith({}, { tasks: [task] }), ['有菜单吗'], { said: '菜单：见图' }],
  [
    'a task of other accounts',
    staffWith({}, { tasks: [{ ...task, scope: 'partial', channel_ids: ['b'] }], channelId: 'a' }),
    ['有菜单吗'],
    { said: expect.stringContaining('先问一下') },
  ],
  [
    'an intent that pauses, only once there is a number',
    staffWith(
      {},
      {
        tasks: [
          { ...task, trigger: 'intent', intent_description: '顾客说：我要退款', action: 'pause', lead_scope: 'known' },
        ],
      },
    ),
    [phone, '那我要退款了'],
    { said: '', leaves: true },
  ],
  [
    'an advertiser',
    staffWith({ skills: { filter: { exclude_ads: true } } }),
    ['我们做推广引流'],
    { said: expect.stringMatching(/^筛选：/), leaves: true },
  ],
  [
    'a question to everybody, in the words of the shop',
    staffWith({ skills: { filter: { scripts: '【来意】\n- 给谁买？' }, lead: off } }),
    ['生日蛋糕'],
    { said: expect.stringMatching(/筛选：给谁买？$/) },
  ],
  [
    'a field and a number, one after the other',
    staffWith({ skills: { filter: off }, fields: [...asksAge] }),
    ['想买蛋糕', '先看看', '三岁'],
    { fields: { age: '三岁' }, said: expect.stringMatching(/获线：方便留个电话/) },
  ],
  [
    'a number, after which people go on',
    staffWith({ skills: { filter: off }, after_lead: 'stop' }),
    [phone],
    { fields: { phone: '13712345678' }, leaves: true },
  ],
])('answers %s', (_, staff, lines, expected) => {
  // Only the properties named in `expected` are compared, so a case may leave out `fields` or
  // `leaves`.
  expect(after(staff, ...lines)).toMatchObject(expected)
})

test('a question in a document is answered by what stands below it', () => {
  expect(passagesOf('## 能开发票吗？\n答：可以，\\*电子票\n')).toEqual([
    { told: '可以，*电子票', found: '能开发票吗？ 答：可以，*电子票' },
  ])
})
