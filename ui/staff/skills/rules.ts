import type { ConsoleRecord } from '#common/console/records.ts'
import type { StaffData } from '#common/staff/records.ts'
import type { StaffField, StaffSkillId, StaffSkills } from '#common/staff/skills.ts'
import { STAFF_SKILL_NODES } from '#ui/staff/shared/vocabularies.ts'
import type { StaffForm } from '../shared/form.tsx'

/** The skills that can have their own knowledge. */
export type KnowingSkill = 'filter' | 'lead' | 'service'

export const isSkillOn = ({ skills, silent_followup }: StaffData, id: StaffSkillId): boolean =>
  id === 'silence' ? silent_followup === true : skills?.[id]?.enabled !== false

/** The data that the flow shows. It contains no texts, so that typing doesn't render the flow again. */
export const outlineOf = (data: StaffData) => ({
  nodes: STAFF_SKILL_NODES.map(([id, label]) => ({
    id,
    label,
    isOn: isSkillOn(data, id),
    /** The number of the skill's own knowledge spaces; undefined if it uses those of the staff member. */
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

/** Removes the member itself: an empty list would mean that the skill has its own, empty knowledge. */
export const dropKnowledge = ({ change }: Form, id: KnowingSkill) =>
  change('skills', skills => {
    const { knowledge_ids, ...rest } = skills?.[id] ?? {}
    return { ...skills, [id]: rest }
  })

/** `options`: a customer has one of them, or with `several` any number. */
export type FieldChoice = Pick<StaffField, 'key' | 'name' | 'rule'> & { options?: readonly string[]; several?: boolean }

/** The selectable fields, and the error if the shop's own fields couldn't be loaded. */
export type FieldChoices = { items: readonly FieldChoice[]; error?: string }

/** The shop's fields. Descriptions that this staff member has changed take precedence. */
export function fieldChoices(catalogue: readonly ConsoleRecord[], own: readonly StaffField[]): FieldChoice[] {
  const choices = new Map<string, FieldChoice>()
  for (const { id, name, data } of catalogue) {
    const key = typeof data.key === 'string' && data.key ? data.key : `field_${id}`
    const several = data.type === '多选' || undefined
    const options =
      (several || data.type === '单选') && Array.isArray(data.options) ? data.options.map(String) : undefined
    choices.set(key, {
      key,
      name,
      rule: typeof data.description === 'string' ? data.description : '',
      options,
      several,
    })
  }
  for (const { key, name, rule } of own) if (key) choices.set(key, { ...choices.get(key), key, name, rule })
  return [...choices.values()]
}
