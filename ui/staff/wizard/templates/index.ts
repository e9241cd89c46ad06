import type { StaffData } from '#common/staff/records.ts'
import type { StaffField, StaffSkills } from '#common/staff/skills.ts'

/** Ready-made staff members of a trade. Their texts are long, so they load when somebody hires. */

export type TemplateField = Pick<StaffField, 'key' | 'name' | 'rule'> & {
  /** What the wizard shows, such as "单选 · 5 个选项". */
  type: string
  /** Ticked in advance. */
  selected: boolean
  /** A key means the same for every staff member, so a new customer field takes these, whichever template asks. */
  savedName: string
  savedRule: string
}

export type IndustryTemplate = { name: string; description: string; tags: string[]; fields: TemplateField[] }
export type IndustryTemplateScene = { industry: string; scene: string; templates: IndustryTemplate[] }

export type TemplatePreset = Pick<
  StaffData,
  | 'opening'
  | 'answer_rules'
  | 'reply_rules'
  | 'company'
  | 'product'
  | 'terminology'
  | 'aggregation_seconds'
  | 'reply_delay_seconds'
> & { skills: StaffSkills }

export type StaffTemplates = typeof import('./tables.ts')

export const loadStaffTemplates = (): Promise<StaffTemplates> => import('./tables.ts')
