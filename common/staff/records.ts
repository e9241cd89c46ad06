import type { ConsoleRecord } from '../console/records.ts'
import type { StaffField, StaffSkills } from './skills.ts'

/** An AI staff member. */

/** The checks of a reply before it is sent. */
export type StaffResponseChecks = Partial<{
  wechat_enabled: boolean
  wechat_replacement: string
  phone_enabled: boolean
  phone_replacement: string
  scene_enabled: boolean
  scene_description: string
  scene_fallback: string
  knowledge_enabled: boolean
  knowledge_fallback: string
}>

/** "HH:MM", or empty while nothing is selected. */
export type StaffPeriod = { start: string; end: string }
/** `day`: 1 is Monday, 7 is Sunday. */
export type StaffScheduleDay = { day: number; periods: StaffPeriod[] }

/** Customers who match are ignored. `value` is null until it is selected. */
export type StaffExclusionFilter = { mode: 'any' | 'all'; rules: { field: 'is_lead'; value: true | null }[] }

export type PauseWhitelistRule = { match: 'contains' | 'exact'; content: string }
export type PlatformPause = {
  enabled: boolean
  /** 15, 30, 60 or 90. Null: the pause doesn't end by itself. */
  recover_seconds: number | null
  whitelist: PauseWhitelistRule[]
}

/** When the AI pauses so that a person can take over. */
export type StaffPauseRules = {
  pause_emotion: boolean
  /** If absent, it is on when there are keywords. */
  pause_keyword_enabled?: boolean
  /** One keyword per line. */
  pause_keywords: string
  pause_platforms: Record<string, Partial<PlatformPause>>
}

export type StaffData = StaffPauseRules & {
  industry: string
  sub_industry: string
  template: string
  persona: string
  remark?: string
  opening: string
  /** Long texts such as this one are in the editor's Markdown dialect. */
  answer_rules: string
  reply_rules: string
  response_checks?: StaffResponseChecks
  aggregation_seconds: number
  reply_delay_seconds: number
  company: string
  product: string
  terminology: string
  knowledge_ids: string[]
  task_ids: string[]
  channel_ids: string[]
  enabled: boolean
  fields: StaffField[]
  lead_scope: 'all' | 'conditions'
  /** "request_card" asks for contact details; "send_card" and "push_card" both mean sending a card. */
  lead_method: string
  after_lead: 'continue' | 'stop'
  hours: 'all' | 'weekly'
  schedule: StaffScheduleDay[]
  exclusion_filter: StaffExclusionFilter
  team_role: string
  team_role_description: string
  skills?: StaffSkills
  silent_followup?: boolean
}

/** As stored: any field may be missing. `staffDataOf` adds the defaults. */
export type AiStaff = ConsoleRecord<Partial<StaffData>>

export const DEFAULT_REPLY_RULES = [
  '- 简单确认、情绪安抚类 → 20-35字以内，保持精炼。',
  '- 核心卖点、复杂服务解释 → 详细展开，但总字数不超过60字。',
  '- 斩断一切客套和自我解释。',
  '- 禁用加粗、标题等 Markdown 语法',
  '- 不机械复述知识库长篇内容，根据用户需求提炼核心重点',
  '- 知识库有真实图片链接时原样保留；无链接时禁止输出任何图片或伪链接',
].join('\n')

export const defaultStaffData = (): StaffData => ({
  industry: '',
  sub_industry: '',
  template: '',
  persona: '根据本企业资料和当前顾客的对话，提供售前咨询与信息收集。',
  opening: '',
  answer_rules: '不得杜撰价格、联系方式、兼容性或套餐边界；不复述联系方式；不重复询问已收集字段。',
  reply_rules: DEFAULT_REPLY_RULES,
  aggregation_seconds: 0,
  reply_delay_seconds: 0,
  company: '',
  product: '',
  terminology: '',
  knowledge_ids: [],
  task_ids: [],
  channel_ids: [],
  enabled: false,
  fields: [],
  lead_scope: 'all',
  lead_method: 'request_card',
  after_lead: 'continue',
  hours: 'all',
  schedule: [],
  exclusion_filter: { mode: 'any', rules: [] },
  team_role: 'single',
  team_role_description: '',
  pause_keywords: '',
  pause_emotion: false,
  pause_platforms: {},
})
