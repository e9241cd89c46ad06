/*
 * Checks how a template is put into a draft and how the chosen fields get their final names and
 * descriptions. It runs on the real template tables, so the expected numbers and words change with
 * the JSON files behind them.
 */
import { expect, it } from 'vitest'
import type { ConsoleRecord } from '#common/console/records.ts'
import { defaultStaffData } from '#common/staff/records.ts'
import { applyTemplate, createdFields, fieldFrom } from './apply.ts'
import { INDUSTRY_TEMPLATES, TEMPLATE_PRESETS } from './tables.ts'

/**
 * Throws on an unknown name, so a renamed template fails here with its name and not later in an
 * assertion.
 */
const templateNamed = (name: string) => {
  const template = INDUSTRY_TEMPLATES.flatMap(({ templates }) => templates).find(each => each.name === name)
  if (!template) throw new Error(`no template ${name}`)
  return template
}
const apply = (draft: ReturnType<typeof defaultStaffData>, name: string) =>
  applyTemplate(draft, templateNamed(name), TEMPLATE_PRESETS[name])

it('leaves nothing of the template before, and keeps what the user chose', () => {
  const chosen = { ...defaultStaffData(), industry: '教育培训', lead_method: 'send_card' }
  const first = apply(chosen, '职业技能招生咨询')
  expect([first.aggregation_seconds, first.reply_delay_seconds, first.fields.length]).toEqual([5, 3, 5])

  // The second template must replace the first: the delay falls from 3 to 0, and the filter has no
  // scripts left, which a merge of skills would have kept.
  const second = apply(first, 'K12课程咨询获线')
  expect(second).toMatchObject({ industry: '教育培训', lead_method: 'send_card', reply_delay_seconds: 0 })
  expect(second.skills?.filter).not.toHaveProperty('scripts')
  expect(second.fields.map(({ mode }) => mode)).toEqual(['passive', 'passive', 'passive'])

  // The push alters the draft's own list. Applying the template again must not bring the text
  // back, which holds because applyTemplate clones the preset.
  second.skills?.filter?.conditions?.push('只在草稿里')
  expect(apply(second, 'K12课程咨询获线').skills?.filter?.conditions).not.toContain('只在草稿里')
})

it("creates a field under the shop's words, else under those that its key always has", () => {
  const { fields } = templateNamed('婚纱照套餐咨询获线')
  const budget = fields.filter(({ key }) => key === 'preset_budget_range')
  const chosen = budget.map(field => fieldFrom(field, 'active'))
  const inCatalogue = (name: string, data: ConsoleRecord['data']) => [
    { id: 'f1', name, version: 1, updated_at: 0, data },
  ]
  // The result at index 0 belongs to the budget field, the single field looked at here.
  const created = (catalogue: ConsoleRecord[]) => createdFields(chosen, fields, catalogue)[0]

  expect(chosen[0]?.name).toBe('预算或价位关注点')
  expect(created([])).toMatchObject({ name: '预算范围', mode: 'active', rule: budget[0]?.savedRule })
  expect(created(inCatalogue('心理价位', { key: 'preset_budget_range', description: '' }))).toMatchObject({
    name: '心理价位',
    rule: '',
  })
  // An empty catalogue name and a missing description both fall back to the saved wording, unlike
  // the empty description above, which is kept.
  expect(created(inCatalogue('', { key: 'preset_budget_range' }))).toMatchObject({
    name: '预算范围',
    rule: budget[0]?.savedRule,
  })
})
