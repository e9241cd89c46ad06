/*
 * Runs the draft functions on the real template tables and checks two rules: what survives a
 * change of trade, and the limit of five fields. Where a choice must change nothing, `toBe`
 * demands the very same object, so an equal copy would fail.
 */
import { expect, it } from 'vitest'
import { defaultStaffData } from '#common/staff/records.ts'
import { chooseIndustry, chooseScene, setFieldMode, takeTemplate, templatesFor, toggleField } from './draft.ts'
import * as tables from './templates/tables.ts'

const hiring = (industry: string, scene: string) => chooseScene(chooseIndustry(defaultStaffData(), industry), scene)

it('keeps a template while its trade stays, and drops it with another', () => {
  const draft = hiring('教育培训', '职业技能')
  const [template] = templatesFor(tables, draft)
  if (!template) throw new Error('no template')
  const taken = takeTemplate(tables, draft, template)
  expect(taken.fields).toHaveLength(5)
  expect(chooseScene(chooseIndustry(taken, '教育培训'), '职业技能')).toBe(taken)
  // The template's name is unchanged here, so taking it again must not bring the removed field
  // back.
  const fewer = { ...taken, fields: taken.fields.slice(1) }
  expect(takeTemplate(tables, fewer, template)).toBe(fewer)
  expect(chooseScene(taken, '考研培训')).toMatchObject({ template: '', fields: [] })
  expect(chooseIndustry(taken, '摄影写真')).toMatchObject({ sub_industry: '', template: '', fields: [] })
  expect(templatesFor(tables, chooseIndustry(taken, '摄影写真'))).toEqual([])
})

it('collects five fields at most, whichever way a sixth is asked for', () => {
  const draft = hiring('教育培训', '职业技能')
  const [template] = templatesFor(tables, draft)
  if (!template) throw new Error('no template')
  const full = takeTemplate(tables, draft, template)
  const spare = template.fields.find(({ selected }) => !selected)
  const chosen = template.fields.find(({ selected }) => selected)
  if (!spare || !chosen) throw new Error('no such field')

  expect(toggleField(full, spare)).toBe(full)
  expect(setFieldMode(full, spare, 'active')).toBe(full)
  // Changing the mode of a selected field works at the limit, because it replaces an entry and
  // adds none.
  const modes = setFieldMode(full, chosen, 'active').fields.map(({ mode }) => mode)
  expect(modes.toSorted()).toEqual(['active', 'passive', 'passive', 'passive', 'passive'])
  // Dropping one field leaves four, so the spare one fits and is appended as the last.
  const swapped = setFieldMode(toggleField(full, chosen), spare, 'active')
  expect(swapped.fields.at(-1)).toEqual({ key: spare.key, name: spare.name, rule: spare.rule, mode: 'active' })
})
