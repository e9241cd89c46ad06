/** The five skills of an AI staff member: three run in sequence, two throughout the conversation. */

/**
 * Information to collect about a customer. "active": the AI asks for it. "passive": it only notes what the customer
 * mentions.
 */
export type StaffField = { key: string; name: string; mode: 'active' | 'passive'; rule: string }

/** Instructions for a skill, in the editor's Markdown dialect. */
export type SkillTexts = Partial<Record<'role' | 'style' | 'scripts' | 'flow' | 'target', string>>

type Skill = {
  /** Enabled unless false. */
  enabled?: boolean
  /** If absent, the staff member's own knowledge is used. An empty list means none. */
  knowledge_ids?: string[]
}

export type FilterSkill = Skill &
  Pick<SkillTexts, 'style' | 'scripts'> &
  Partial<{
    target: string
    mode: 'any' | 'all' | 'custom'
    conditions: string[]
    /** With the mode "custom": how the conditions are combined, such as "1 且 ( 2 或 3 )". */
    expression: string
    exclude_ads: boolean
    turn_count: number | null
    reject_action: 'stop' | 'service'
  }>

/** The card that asks a platform's customers for their number. */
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
/** `steps` apply to all customers that match no target. */
export type SilenceFollowup = Partial<{ targets: SilenceTarget[]; steps: SilenceStep[]; style: string }>

export type StaffSkills = Partial<{
  filter: FilterSkill
  lead: LeadSkill
  service: ServiceSkill
  extract: Skill
  /** Enabled by the staff member's `silent_followup`. */
  silence: Skill & SilenceFollowup
}>
export type StaffSkillId = keyof StaffSkills

export const newFollowupStep = (): SilenceStep => ({ seconds: 5, mode: 'ai', text: '', scripts: [''] })
