import type { ConsoleRecord } from '#common/console/records.ts'
import type { StaffData } from '#common/staff/records.ts'
import type { StaffField, StaffSkillId, StaffSkills } from '#common/staff/skills.ts'
import { STAFF_SKILL_NODES } from '#ui/staff/shared/vocabularies.ts'
import type { StaffForm } from '../shared/form.tsx'

/** The skills that can have knowledge of their own. */
export type KnowingSkill = 'filter' | 'lead' | 'service'

export const isSkillOn = ({ skills, silent_followup }: StaffData, id: StaffSkillId): boolean =>
  id === 'silence' ? silent_followup === true : skills?.[id]?.enabled !== false

/** What the flow shows of the skills: none of their texts, so that a key in one leaves it as it is. */
export const outlineOf = (data: StaffData) => ({
  nodes: STAFF_SKILL_NODES.map(([id, label]) => ({
    id,
    label,
    isOn: isSkillOn(data, id),
    /** How many knowledge spaces of its own; undefined without any of its own. */
    knowledge: data.skills?.[id]?.knowledge_ids?.length,
  })),
  rejectedAreServed: data.skills?.filter?.reject_action === 'service',
  isDirect: data.skills?.lead?.direct === true,
  sendsCards: data.lead_method === 'push_card',
})
export type SkillOutline = ReturnType<typeof outlineOf>

type Form = Pick<StaffForm, 'change'>

export const putSkill = <Id extends StaffSkillId>({ change }: Form, id: Id, part: StaffSkills[Id]) =>
  change('skills', skills => ({ ...skills, [id]: { ...skills?.[id], ...part } }))

export const switchSkill = ({ change }: Form, id: StaffSkillId, enabled: boolean) =>
  id === 'silence' ? change('silent_followup', enabled) : putSkill({ change }, id, { enabled })

/** An empty list is knowledge of its own, too: without the member the skill knows what the staff member knows. */
export const dropKnowledge = ({ change }: Form, id: KnowingSkill) =>
  change('skills', skills => {
    const { knowledge_ids, ...rest } = skills?.[id] ?? {}
    return { ...skills, [id]: rest }
  })

export type FieldChoice = Pick<StaffField, 'key' | 'name' | 'rule'>

/** What can be chosen, and why the shop's own fields are missing there. */
export type FieldChoices = { items: readonly FieldChoice[]; error?: string }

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
