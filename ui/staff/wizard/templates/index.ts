import type { StaffData } from '#common/staff/records.ts'
import type { StaffField, StaffSkills } from '#common/staff/skills.ts'

/** Templates by industry. Their texts are long, so they load only in the wizard. */

export type TemplateField = Pick<StaffField, 'key' | 'name' | 'rule'> & {
  /** The displayed type, such as "单选 · 5 个选项". */
  type: string
  /** Preselected. */
  selected: boolean
  /**
   * Customer fields are shared by all staff, so a new field always gets this name and description, whichever template
   * adds it.
   */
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
