/*
 * Computes the next draft from the current one, without changing the object it is given. The
 * choices depend on each other in order: industry, scene, template, fields. Changing an earlier
 * one clears those after it, and a choice that changes nothing returns the same object.
 */
import type { StaffData } from '#common/staff/records.ts'
import type { StaffField } from '#common/staff/skills.ts'
import { applyTemplate, fieldFrom } from './templates/apply.ts'
import type { IndustryTemplate, StaffTemplates, TemplateField } from './templates/index.ts'

/** The wizard's draft of a new staff member, and how each choice changes it. */

const MOST_FIELDS = 5

export const chooseIndustry = (data: StaffData, industry: string): StaffData =>
  industry === data.industry ? data : { ...data, industry, sub_industry: '', template: '', fields: [] }

export const chooseScene = (data: StaffData, scene: string): StaffData =>
  scene === data.sub_industry ? data : { ...data, sub_industry: scene, template: '', fields: [] }

export const templatesFor = ({ INDUSTRY_TEMPLATES }: StaffTemplates, data: StaffData): IndustryTemplate[] =>
  INDUSTRY_TEMPLATES.find(({ industry, scene }) => industry === data.industry && scene === data.sub_industry)
    ?.templates ?? []

/**
 * Templates are compared by name, so choosing the current one again keeps the user's edits to its
 * fields.
 */
export const takeTemplate = ({ TEMPLATE_PRESETS }: StaffTemplates, data: StaffData, template: IndustryTemplate) =>
  template.name === data.template ? data : applyTemplate(data, template, TEMPLATE_PRESETS[template.name])

/** At the limit no field can be added, but selected ones can still be changed. */
export const canChoose = ({ fields }: StaffData, { key }: TemplateField): boolean =>
  fields.length < MOST_FIELDS || fields.some(field => field.key === key)

export function toggleField(data: StaffData, field: TemplateField): StaffData {
  const others = data.fields.filter(({ key }) => key !== field.key)
  // A shorter list means that the field was selected, so this is a removal, which the limit
  // doesn't hinder.
  if (others.length < data.fields.length) return { ...data, fields: others }
  return canChoose(data, field) ? { ...data, fields: [...others, fieldFrom(field)] } : data
}

export function setFieldMode(data: StaffData, field: TemplateField, mode: StaffField['mode']): StaffData {
  if (!canChoose(data, field)) return data
  const isChosen = data.fields.some(({ key }) => key === field.key)
  // A selected field keeps its place in the list, while an unselected one is added at the end with
  // this mode.
  return {
    ...data,
    fields: isChosen
      ? data.fields.map(each => (each.key === field.key ? { ...each, mode } : each))
      : [...data.fields, fieldFrom(field, mode)],
  }
}
