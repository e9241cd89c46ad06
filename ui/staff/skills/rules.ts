import type { ConsoleRecord } from '#common/console/records.ts'
import type { StaffData } from '#common/staff/records.ts'
import type { StaffField, StaffSkillId, StaffSkills } from '#common/staff/skills.ts'
import type { StaffForm } from '../shared/form.ts'

/** The skills that can have knowledge of their own. */
export type KnowingSkill = 'filter' | 'lead' | 'service'

export const isSkillOn = ({ skills, silent_followup }: StaffData, id: StaffSkillId): boolean =>
  id === 'silence' ? silent_followup === true : skills?.[id]?.enabled !== false

export const putSkill = <Id extends StaffSkillId>({ data, change }: StaffForm, id: Id, part: StaffSkills[Id]) =>
  change('skills', { ...data.skills, [id]: { ...data.skills?.[id], ...part } })

export const switchSkill = (form: StaffForm, id: StaffSkillId, enabled: boolean) =>
  id === 'silence' ? form.change('silent_followup', enabled) : putSkill(form, id, { enabled })

/** An empty list is knowledge of its own, too: without the member the skill knows what the staff member knows. */
export function dropKnowledge({ data, change }: StaffForm, id: KnowingSkill) {
  const { knowledge_ids, ...rest } = data.skills?.[id] ?? {}
  change('skills', { ...data.skills, [id]: rest })
}

export type FieldChoice = Pick<StaffField, 'key' | 'name' | 'rule'>

/** What can be asked of customers: the shop's fields, in the words of this staff member where it has its own. */
export function fieldChoices(catalogue: readonly ConsoleRecord[], own: readonly StaffField[]): FieldChoice[] {
  const choices = new Map<string, FieldChoice>()
  for (const { id, name, data } of catalogue) {
    const key = typeof data.key === 'string' && data.key ? data.key : `field_${id}`
    choices.set(key, { key, name, rule: typeof data.description === 'string' ? data.description : '' })
  }
  for (const { key, name, rule } of own) if (key) choices.set(key, { key, name, rule })
  return [...choices.values()]
}
