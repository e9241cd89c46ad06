/*
 * Supplies the shapes, label tables and starting values for outreach, both for plans that wait for
 * a trigger and for bulk tasks. The label tables are keyed by the codes that the data carries. A
 * plan's audience, trigger and recommended script come from one table that is indexed by plan type
 * and then by crowd type. Records of both kinds share one shape with optional data members, so
 * code that reads a record must check which ones are there.
 */
import type { ConsoleRecord, RecordPage } from '../console/records.ts'

/** Messages on the shop's initiative: plans react to events, tasks are sent once. */

export type OutreachKind = 'auto_reach' | 'mass_send'

/**
 * The key type is plain string, so a status without an entry here compiles and yields undefined.
 * The entry for "unknown" is not a fallback: it is found only under that very key.
 */
export const OUTREACH_STATUS_LABELS: Readonly<Record<string, string>> = {
  queued: '待提交',
  pending: '待开始',
  active: '触达中',
  closed: '已关闭',
  running: '进行中',
  completed: '已完成',
  failed: '失败',
  cancelled: '已取消',
  unknown: '结果待确认',
}

export const REACH_PLAN_TYPES = { short_video: '短视频', live: '直播' } as const
/**
 * Derived from the table's keys, so a new plan type there stops `reaches` from compiling until it
 * has texts for both crowds.
 */
export type ReachPlanType = keyof typeof REACH_PLAN_TYPES
export type ReachCrowd = 'intent' | 'interaction'

export type AutoReachPlan = {
  channel_id: string
  plan_type: ReachPlanType
  crowd_type: ReachCrowd
  content: string
  card_id: string
}

const thanks = '感谢您对我们的青睐与支持。烦请您留下联系方式，以便我们的顾问为您进行详尽的介绍。'
/** The audience, the trigger and a recommended text for each kind of plan. */
const reaches: Record<ReachPlanType, Record<ReachCrowd, { audience: string; trigger: string; script: string }>> = {
  short_video: {
    intent: {
      audience: '高意向评论用户',
      trigger: '用户在短视频评论区留下高意向评论',
      script: '您好，看到您在评论区咨询，请问是否方便留下您的联系方式，我们安排专人给您做详细介绍',
    },
    interaction: { audience: '视频互动用户（仅在广告流量下生效）', trigger: '互动后', script: thanks },
  },
  live: {
    intent: {
      audience: '高意向直播间弹幕用户',
      trigger: '用户在直播间发布高意向弹幕',
      script: '您好，看到您在直播间发了弹幕，请问是否方便留下您的联系方式，我们的顾问可以给您做详细介绍',
    },
    interaction: { audience: '直播间互动用户（仅在广告流量下生效）', trigger: '互动后', script: thanks },
  },
}
type Reach = Pick<AutoReachPlan, 'plan_type' | 'crowd_type'>
/**
 * A plan type or crowd type outside the table gives undefined instead of an exception, and the
 * three functions below replace it with their own fallback.
 */
const reachOf = ({ plan_type, crowd_type }: Reach) => reaches[plan_type]?.[crowd_type]
export const reachAudienceLabel = (plan: Reach): string => reachOf(plan)?.audience ?? '—'
export const reachTriggerLabel = (plan: Reach): string => reachOf(plan)?.trigger ?? '—'
/**
 * Falls back to empty text, not to the dash of the two labels, so a placeholder can't slip into a
 * message.
 */
export const reachRecommendedScript = (plan: Reach): string => reachOf(plan)?.script ?? ''

export type MassCondition = { field: string; op: string; value: unknown }
/**
 * Nothing in the type ties `conditions` or `customer_ids` to `selection`: both lists can be filled
 * at once.
 */
export type MassAudience = {
  channel_ids: string[]
  selection: 'condition' | 'specific'
  condition_mode: 'all' | 'any'
  conditions: MassCondition[]
  customer_ids: string[]
}
export type MassSendTask = MassAudience & { text: string; media_ids: string[] }

/**
 * A function rather than a constant, because each call must return new arrays: with shared ones,
 * adding a channel to one audience would change the others.
 */
export const defaultMassAudience = (): MassAudience => ({
  channel_ids: [],
  selection: 'condition',
  condition_mode: 'all',
  conditions: [],
  customer_ids: [],
})

export const MASS_CONDITION_FIELDS: Readonly<Record<string, string>> = {
  customer_tag: '顾客标签',
  name: '顾客姓名',
  is_resource: '是否留资',
  created_at: '顾客创建时间',
  spoken_24h: '24小时开口状态',
  wecom_tag: '顾客企微标签',
}
export const MASS_CONDITION_OPERATORS: Readonly<Record<string, string>> = {
  eq: '等于',
  neq: '不等于',
  contain: '包含',
  not_contain: '不包含',
  range: '范围',
}
export const massLimits = { conditions: 20, media: 9, text: 4000 }

export type OutreachOperation = Partial<{
  send_time: string
  reached_count: number
  lead_count: number
  total_count: number
  sent_count: number
  failed_count: number
  executed_at: number
}>
type Named = { id: string; name: string }
/** A contact that a WeCom account can write to. */
export type OutreachContact = Named
export type OutreachRecord<Data = Partial<AutoReachPlan & MassSendTask>> = ConsoleRecord<
  Data & { operation?: OutreachOperation }
> & { status: string; created_at: number }
export type OutreachPageAnswer = RecordPage<OutreachRecord>
export type OutreachResources = {
  channel: (Named & { platform: string })[]
  tag: Named[]
  wecom_tag: Named[]
}
export type OutreachEstimate = { estimated_count: number; non_sendable_count: number; sendable_count: number }
export type OutreachDetail = {
  record: OutreachRecord
  channels: { name: string }[]
  customers: { name: string }[]
  tags: Named[]
  media: { id: string }[]
  card?: { name: string; description?: string; available: boolean }
}
export type OutreachFailurePage = {
  configured: boolean
  /** Null until the channel has reported failures. */
  total: number | null
  items: { customer_id: string; name: string; channel: string; reason: string }[]
}
