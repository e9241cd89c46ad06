import type { ConsoleRecord } from '#common/console/records.ts'
import { defaultStaffData, type StaffData } from '#common/staff/records.ts'
import type { StaffField } from '#common/staff/skills.ts'
import type { IndustryTemplate, TemplateField, TemplatePreset } from './index.ts'

export const fieldFrom = ({ key, name, rule }: TemplateField, mode: StaffField['mode'] = 'passive'): StaffField => ({
  key,
  name,
  rule,
  mode,
})

/** Replaces the draft's texts, skills and preselected fields by those of the template. */
export function applyTemplate(draft: StaffData, template: IndustryTemplate, preset?: TemplatePreset): StaffData {
  const fresh = defaultStaffData()
  return {
    ...draft,
    opening: fresh.opening,
    answer_rules: fresh.answer_rules,
    reply_rules: fresh.reply_rules,
    company: fresh.company,
    product: fresh.product,
    terminology: fresh.terminology,
    aggregation_seconds: fresh.aggregation_seconds,
    reply_delay_seconds: fresh.reply_delay_seconds,
    skills: {},
    ...structuredClone(preset),
    template: template.name,
    fields: template.fields.filter(({ selected }) => selected).map(field => fieldFrom(field)),
  }
}

/**
 * The selected fields with the names and descriptions that are saved. The shop's catalogue takes precedence, even with
 * an empty description.
 */
export const createdFields = (
  chosen: readonly StaffField[],
  offered: readonly TemplateField[],
  catalogue: readonly ConsoleRecord[],
): StaffField[] =>
  chosen.map(field => {
    const known = catalogue.find(({ data }) => data.key === field.key)
    const own = offered.find(({ key }) => key === field.key)
    const description = known?.data.description
    return {
      ...field,
      name: known?.name || own?.savedName || field.name,
      rule: typeof description === 'string' ? description : (own?.savedRule ?? field.rule),
    }
  })
