/** What a staff member can do in a conversation: five skills, three in a row and two throughout. */

/** Something to learn about a customer. "active" is asked for, "passive" only written down. */
export type StaffField = { key: string; name: string; mode: 'active' | 'passive'; rule: string }

/** The texts that tell a skill how to talk, in the small markdown of their field. */
export type SkillTexts = Partial<Record<'role' | 'style' | 'scripts' | 'flow' | 'target', string>>

type Skill = {
  /** On unless false. */
  enabled?: boolean
  /** Absent: the staff member's own. An empty list is one of its own. */
  knowledge_ids?: string[]
}

export type FilterSkill = Skill &
  Pick<SkillTexts, 'style' | 'scripts'> &
  Partial<{
    target: string
    mode: 'any' | 'all' | 'custom'
    conditions: string[]
    /** How the conditions go together in the mode "custom": "1 且 ( 2 或 3 )". */
    expression: string
    exclude_ads: boolean
    turn_count: number | null
    reject_action: 'stop' | 'service'
  }>

/** The kind of card that leads customers of a platform to leave their number. */
export type LeadGuidance = { platform: string; type: string; channel_ids: string[] }
export type LeadSkill = Skill &
  SkillTexts &
  Partial<{ direct: boolean; guidance: LeadGuidance[]; fields: StaffField[] }>

export type ServiceSkill = Skill & SkillTexts & Partial<{ mode: 'normal' | 'collect'; fields: StaffField[] }>

export type SilenceStep = {
  /** Null while the input is empty. */
  seconds: number | null
  mode: 'ai' | 'fixed' | 'reference'
  text: string
  scripts?: string[]
}
type SilenceCondition = { field: string; operator: string; value: string }
export type SilenceTarget = { conditions: SilenceCondition[]; steps: SilenceStep[] }
/** `steps` are for everybody whom no target names. */
export type SilenceFollowup = Partial<{ targets: SilenceTarget[]; steps: SilenceStep[]; style: string }>

export type StaffSkills = Partial<{
  filter: FilterSkill
  lead: LeadSkill
  service: ServiceSkill
  extract: Skill
  /** Its switch is the staff member's `silent_followup`. */
  silence: Skill & SilenceFollowup
}>
export type StaffSkillId = keyof StaffSkills

export const newFollowupStep = (): SilenceStep => ({ seconds: 5, mode: 'ai', text: '', scripts: [''] })
