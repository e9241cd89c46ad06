/*
 * Checks the search for placeholders, the list of unfinished settings and the toasts made from it.
 * Settings are built by laying a small partial over fresh defaults, and the resulting texts are
 * compared exactly and in order. The last test differs from the others: it works on the shared
 * toast store and on what `tellUnfinished` remembers between calls, so its steps depend on their
 * order.
 */
import { expect, test } from 'vitest'
import { defaultStaffData, type StaffData } from '#common/staff/records.ts'
import { newFollowupStep, type SilenceFollowup } from '#common/staff/skills.ts'
import { toastStore } from '#ui/kit/notices/toasts.ts'
import { TEMPLATE_PRESETS } from '../wizard/templates/tables.ts'
import { blankIn, tellUnfinished, unfinishedIn } from './blanks.ts'

// The search skips a bracket that holds digits alone and goes on: in the third row it passes
// 〔2026〕 and returns 〔律所名称〕. With two placeholders only the first is returned.
test.each([
  ['您好，这里是〔律所名称〕。〔城市〕也有分所。', '〔律所名称〕'],
  ['依据国办发〔2026〕5号，咨询免费。', ''],
  ['依据国办发〔2026〕5号，〔律所名称〕咨询免费。', '〔律所名称〕'],
  ['您好，欢迎！', ''],
])('%s', (opening, blank) => expect(blankIn(opening)).toBe(blank))

// The number has to be adjusted when a preset's opening gains its first placeholder or loses its
// last one.
test('of the templates’ openings eleven wait for the merchant', () =>
  expect(Object.values(TEMPLATE_PRESETS).filter(({ opening }) => blankIn(opening))).toHaveLength(11))

/**
 * These three texts repeat literals in `unfinishedIn`, so a change of wording there must be made
 * here too.
 */
const hours = '“自定义接待”还没有服务时间'
const message = '“沉默追问”还有等待时间或消息内容没有填写'
const condition = '“沉默追问”还有条件没有填写'

const step = newFollowupStep()
const vip = { field: 'level', operator: 'eq', value: 'VIP' }
const followUp = (silence: SilenceFollowup, isOn = true) => ({ silent_followup: isOn, skills: { silence } })
/**
 * An empty `end` makes this single period incomplete, and with no complete one beside it the hours
 * count as missing.
 */
const weekly = (start: string, end: string): Partial<StaffData> => ({
  hours: 'weekly',
  schedule: [{ day: 1, periods: [{ start, end }] }],
})
/**
 * A null is a rule whose value is still to be chosen.
 */
const ignoring = (...values: (true | null)[]): Partial<StaffData> => ({
  exclusion_filter: { mode: 'any', rules: values.map(value => ({ field: 'is_lead', value })) },
})

// The spread is shallow: a row that gives `skills` replaces the default skills altogether. Steps
// of targets and general steps are checked as one pool, which is why 'an empty value', with a step
// only in its target, reports the condition but no message.
test.each<[what: string, data: Partial<StaffData>, missing: string[]]>([
  ['the defaults', {}, []],
  ['hours', weekly('09:00', '18:00'), []],
  ['no hours', { hours: 'weekly' }, [hours]],
  ['hours without an end', weekly('09:00', ''), [hours]],
  ['customers to ignore', ignoring(true), []],
  ['customers to ignore who are still to be chosen', ignoring(true, null), ['“筛选顾客”还有条件没有填写']],
  ['a message for all', followUp({ steps: [step] }), []],
  ['no message', { silent_followup: true }, [message]],
  ['a message without a waiting time', followUp({ steps: [step, { ...step, seconds: null }] }), [message]],
  ['a fixed message without words', followUp({ steps: [{ ...step, mode: 'fixed', text: ' ' }] }), [message]],
  ['a message by examples', followUp({ steps: [{ ...step, mode: 'reference', scripts: ['', '还在吗'] }] }), []],
  ['a message without its examples', followUp({ steps: [{ ...step, mode: 'reference' }] }), [message]],
  ['nobody to be left alone', followUp({ targets: [{ conditions: [], steps: [] }], steps: [step] }), [condition]],
  ['some who are left alone', followUp({ targets: [{ conditions: [vip], steps: [] }], steps: [step] }), []],
  ['an empty value', followUp({ targets: [{ conditions: [{ ...vip, value: '' }], steps: [step] }] }), [condition]],
  [
    'a field that has to be empty',
    followUp({ targets: [{ conditions: [{ ...vip, operator: 'empty', value: '' }], steps: [step] }] }),
    [],
  ],
  ['what is switched off', followUp({ targets: [{ conditions: [], steps: [] }] }, false), []],
])('settings with %s', (_, data, missing) =>
  expect(unfinishedIn({ ...defaultStaffData(), ...data }).map(({ text }) => text)).toEqual(missing),
)

test('what was filled in is no longer named as missing', () => {
  // Reads the whole store, so toasts left by anything else would break the comparison.
  const told = (data: Partial<StaffData>) => {
    tellUnfinished({ ...defaultStaffData(), ...data })
    return toastStore.read().map(({ text }) => text)
  }
  expect(told({ hours: 'weekly', silent_followup: true })).toEqual([hours, message])
  expect(told({ silent_followup: true })).toEqual([message])
  expect(told({})).toEqual([])
})
