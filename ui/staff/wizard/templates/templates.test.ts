/*
 * Checks the finished tables as a whole and then each template alone, against counts and length
 * ranges written down here. An edit to the JSON texts that changes a count or leaves a range fails
 * until the numbers here follow. Most checks collect the offending items and compare them with an
 * empty list, so that a failure shows which ones they are.
 */
import { describe, expect, it } from 'vitest'
import { escapeHtml } from '#common/articles/markup.ts'
import { DEFAULT_REPLY_RULES } from '#common/staff/records.ts'
import { markdownToHtml } from '#ui/staff/shared/markdown/markdown-lite.ts'
import type { TemplateField } from './index.ts'
import { INDUSTRY_SCENES, INDUSTRY_TEMPLATES, TEMPLATE_PRESETS } from './tables.ts'

/** Requirements for the texts, so that the wizard can show them and the AI can use them. */

const templates = INDUSTRY_TEMPLATES.flatMap(({ templates }) => templates)
/**
 * A field counts once for each template that offers it, so the 15 photography fields appear three
 * times.
 */
const fields = templates.flatMap(({ fields }) => fields)

/**
 * The numbers of fields and preselected ones, the aggregation interval in seconds, and the number of filter conditions.
 */
const table: Record<string, [number, number, number, number]> = {
  语言课程咨询获线: [7, 3, 5, 6],
  K12课程咨询获线: [5, 3, 0, 6],
  留学移民咨询获线: [6, 3, 0, 5],
  考研备考咨询获线: [9, 4, 0, 6],
  职业技能招生咨询: [12, 5, 5, 8],
  职业资格考证咨询: [6, 3, 0, 6],
  婚纱照套餐咨询获线: [15, 3, 5, 7],
  新生儿·儿童写真获线: [15, 3, 0, 6],
  写真旅拍套餐咨询获线: [15, 5, 0, 9],
  医美变美咨询获线: [5, 3, 0, 6],
  月嫂月子中心获线咨询: [5, 3, 0, 6],
  民事纠纷案情预审获线: [11, 4, 5, 10],
  法律咨询预审获线: [11, 2, 0, 5],
  业主装修家居选购获客: [12, 5, 5, 8],
  技术SaaS定制方案获线: [13, 3, 0, 10],
  标准化SaaS售前获线: [13, 3, 0, 10],
}

/** Minimum and maximum of characters. */
const lengths = {
  opening: [42, 116],
  answer_rules: [297, 578],
  company: [153, 590],
  product: [194, 765],
  terminology: [325, 1147],
} as const

/**
 * Both bounds are allowed. In range the result is undefined, otherwise the length itself, which
 * then shows in the failure: for 19 to 31, a text of 31 passes and one of 32 gives 32.
 */
const outside = (text: string, [least, most]: readonly [number, number]) =>
  text.length < least || text.length > most ? text.length : undefined

/** The rendered text and the source, both without markers and white space. */
const shown = (text: string) =>
  markdownToHtml(text)
    .replace(/<li value="(\d+)">/g, '$1.')
    .replace(/<[^>]+>|\s/g, '')
/**
 * Removes bold markers, list dashes and white space, then escapes, because the rendered text has
 * its special characters escaped as well. Numbers of ordered lists stay, which is why the rendered
 * side puts them back from the value attribute.
 */
const said = (text: string) => escapeHtml(text.replace(/\*\*|^ *- |\s/gm, ''))

const countBy = <T>(rows: T[], key: (row: T) => string) => {
  const counts = new Map<string, number>()
  for (const row of rows) counts.set(key(row), (counts.get(key(row)) ?? 0) + 1)
  return counts
}

/** A description must name as many options as the field's type says. */
const wrongChoices = ({ type, rule }: TemplateField) => {
  // A type that is neither text nor a well-formed choice leaves this undefined; Number then gives
  // NaN, which equals nothing, so the field counts as wrong.
  const told = /^(?:单选|多选) · (\d+) 个选项$/.exec(type)?.[1]
  // The options must close the rule, separated by 、 and ended by a full stop: 选项：甲、乙、丙。 gives 3,
  // which agrees with 单选 · 3 个选项.
  const named = /选项：([^。]+)。$/.exec(rule)?.[1]?.split('、').length
  return type === '文本' ? named !== undefined : Number(told) !== named
}

it('offers every template of the table once, in its order', () => {
  expect(templates.map(({ name }) => name)).toEqual(Object.keys(table))
  // A preset is stored under its template's name, so two files with one name would merge and
  // shorten this list.
  expect(Object.keys(TEMPLATE_PRESETS)).toEqual(Object.keys(table))
  const pairs = INDUSTRY_TEMPLATES.map(({ industry, scene }) => `${industry}/${scene}`)
  const offered = Object.entries(INDUSTRY_SCENES).flatMap(([industry, scenes]) => scenes.map(s => `${industry}/${s}`))
  // Sorted on both sides because the display order of industries differs from the order in which
  // the templates are listed.
  expect(pairs.toSorted()).toEqual(offered.toSorted())
})

it('asks for 95 different things, each under one saved wording', () => {
  const keys = countBy(fields, ({ key }) => key)
  // The 16 templates hold 160 fields in total under 95 keys, of which 44 occur more than once.
  expect([fields.length, keys.size, [...keys.values()].filter(count => count > 1).length]).toEqual([160, 95, 44])
  expect(Object.fromEntries(countBy(fields, ({ type }) => type.slice(0, 2)))).toEqual({ 文本: 88, 单选: 59, 多选: 13 })
  // Counting key, name and rule together must again give 95; a second saved wording for some key
  // would raise the number.
  expect(countBy(fields, ({ key, savedName, savedRule }) => key + savedName + savedRule).size).toBe(95)
  expect(fields.filter(({ name, savedName }) => name !== savedName)).toHaveLength(9)
  expect(fields.filter(({ rule, savedRule }) => rule !== savedRule)).toHaveLength(14)
  // The saved wording must be one that a field with the same key really displays, with name and
  // rule taken from the same field.
  for (const { key, savedName, savedRule } of fields)
    expect(fields.some(f => f.key === key && f.name === savedName && f.rule === savedRule)).toBe(true)
})

it('writes a flow anew for every trade, but for the two that are shared', () => {
  const presets = Object.values(TEMPLATE_PRESETS)
  const uses = (skill: 'lead' | 'service') =>
    [...countBy(presets, preset => preset.skills[skill]?.flow ?? '').values()].filter(count => count > 1)
  // The numbers are group sizes: one lead flow is used by 5 presets and one service flow by 8,
  // while each other flow occurs once.
  expect([uses('lead'), uses('service')]).toEqual([[5], [8]])
})

describe.each(templates)('$name', ({ name, description, tags, fields }) => {
  const preset = TEMPLATE_PRESETS[name]
  // The fallback keeps a missing preset from throwing while the tests are collected; the
  // assertions inside fail instead.
  const { filter, lead, service } = preset?.skills ?? {}

  it('is described and asks for its fields', () => {
    // The numbers become strings because stringMatching accepts nothing else. The patterns allow 8
    // to 12 characters for the name, 15 to 40 for the description, and 3 or 4 tags.
    expect([name.length, description.length, tags.length].map(String)).toEqual([
      expect.stringMatching(/^([89]|1[0-2])$/),
      expect.stringMatching(/^(1[5-9]|[23]\d|40)$/),
      expect.stringMatching(/^[34]$/),
    ])
    const picked = fields.filter(({ selected }) => selected).length
    expect([fields.length, picked, preset?.aggregation_seconds, filter?.conditions?.length]).toEqual(table[name])
    expect(preset?.reply_delay_seconds).toBe(name === '职业技能招生咨询' ? 3 : 0)
    // Fields are found by key when chosen and saved, so a key may occur once per template.
    expect(new Set(fields.map(({ key }) => key)).size).toBe(fields.length)
    const odd = fields.filter(
      field =>
        !/^preset(_[a-z]+)+$/.test(field.key) ||
        outside(field.key, [10, 28]) ||
        outside(field.name, [2, 10]) ||
        outside(field.rule, [57, 286]) ||
        wrongChoices(field),
    )
    expect(odd).toEqual([])
  })

  it('has texts of a length that can be read and edited', () => {
    // Measured on the JSON form, where a line break counts as two characters and the property
    // names count too.
    expect(JSON.stringify(preset).length).toBeGreaterThanOrEqual(7000)
    expect(JSON.stringify(preset).length).toBeLessThanOrEqual(14_000)
    const texts = Object.entries(lengths).map(([key, range]) => [
      key,
      outside(preset?.[key as keyof typeof lengths] ?? '', range),
    ])
    expect(texts.filter(([, length]) => length !== undefined)).toEqual([])
    expect(preset?.opening.split('\n').length).toBeLessThanOrEqual(3)
    expect(preset?.answer_rules.split('\n').length).toBeLessThanOrEqual(13)
    expect(preset?.reply_rules).toBe(DEFAULT_REPLY_RULES)
    expect(outside(filter?.target ?? '', [19, 31])).toBeUndefined()
    expect(filter?.conditions?.filter(condition => outside(condition, [12, 53]))).toEqual([])
    expect(outside(lead?.flow ?? '', [1194, 2102])).toBeUndefined()
    expect(outside(service?.flow ?? '', [1107, 1899])).toBeUndefined()
    expect(lead?.scripts?.length).toBeLessThanOrEqual(2190)
  })

  it('marks labels and what the merchant fills in', () => {
    for (const text of [preset?.company, preset?.product]) expect(text).toMatch(/〔[^〔〕]{2,}〕/)
    // The s flag lets the match run over line breaks, so the bold text may stand lines below the
    // label.
    for (const text of [lead?.flow, service?.flow]) expect(text).toMatch(/【.+】.*\*\*.+\*\*/s)
    if (filter?.scripts !== undefined) expect(filter.scripts).toMatch(/【.+】/)
  })

  it('has lines to say that keep to the length of a reply', () => {
    const lines = [filter?.scripts, lead?.scripts, service?.scripts].flatMap(text => text?.split('\n') ?? [])
    // A line is a label in 【】, a dash with 1 to 60 characters after it, or empty. The limit leaves
    // out the dash and its space.
    expect(lines.filter(line => !/^(【.+】|- .{1,60})$/.test(line) && line !== '')).toEqual([])
  })

  it('is shown by the field without losing a word', () => {
    // Lists, numbers and nested objects are skipped, which is why the three skills are listed
    // beside the preset.
    const texts = [preset, filter, lead, service].flatMap(part =>
      Object.values(part ?? {}).filter(value => typeof value === 'string'),
    )
    // Guards the next check, which would pass on an empty list if the preset were missing.
    expect(texts.length).toBeGreaterThan(15)
    expect(texts.filter(text => shown(text) !== said(text))).toEqual([])
  })
})
