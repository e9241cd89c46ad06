/*
 * Holds the labels and pure rules behind the reports: which metrics are shown in which order, how
 * values and changes are written, and how date ranges are built. The components call these
 * functions with plain values, and no state is kept here.
 */
import type { ReportMetric, ReportMode } from '#common/console/figures.ts'
import { changeOf } from '../shared/figures.tsx'

export const RECEPTION_MODES: readonly (readonly [ReportMode, string])[] = [
  ['manual', '人工接待'],
  ['smart_reply', '智能接待'],
  ['collaboration', '协作接待'],
  ['platform', '平台接待'],
]
export const CONVERSATION_METRICS: readonly (readonly [ReportMetric, string])[] = [
  ['total_count', '对话总数'],
  ['opened_count', '开口对话'],
  ['resource_count', '留资对话'],
  ['opened_rate', '开口率'],
  ['resource_rate', '留资率'],
]
export const CUSTOMER_METRICS = [
  ['new_customer_count', '新增顾客数'],
  ['chat_initiated_count', '开口人数'],
  ['new_lead_count', '新增客资数'],
  ['opened_rate', '开口率'],
  ['lead_rate', '留资率'],
] as const
export const EFFICIENCY_METRICS = [
  ['first_resp', '平均首次响应时长'],
  ['reply', '平均响应时长'],
  ['rate_15s', '15秒回复率'],
  ['rate_30s', '30秒回复率'],
  ['rate_60s', '1分钟回复率'],
  ['rate_3m', '3分钟回复率'],
] as const

export type DateRange = { from: Date; to: Date }

/** The last `days` days of the local calendar, ending `endOffset` days before today. */
export function lastDaysRange(days = 7, endOffset = 0, now = new Date()): DateRange {
  // Date carries days below 1 into the month before: on 1 March 2025, going back 6 gives day -5,
  // which is 23 February. The time of day is dropped.
  const day = (back: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() - back)
  // Both ends belong to the range, hence the minus 1: 7 days end today and start 6 days back.
  return { from: day(endOffset + days - 1), to: day(endOffset) }
}

export const isInSeconds = (key: string): boolean => key === 'first_resp' || key === 'reply'

export function formatReportValue(key: string, value: number | undefined): string {
  const number = value || 0
  // Goes by the key alone, so a new metric with "rate" in its key gets a percent sign.
  if (key.includes('rate')) return `${number}%`
  return isInSeconds(key) ? `${number} 秒` : `${number}`
}

export function periodChange(current: number | undefined, previous: number | undefined): string {
  const change = changeOf(current, previous, 2)
  if (change === null) return '—'
  // A fall carries its own minus sign, so only the plus is added; equal values give "+0%".
  return `${(current || 0) >= (previous || 0) ? '+' : ''}${change}%`
}

export const dateText = (day: Date): string =>
  `${day.getFullYear()}/${`${day.getMonth() + 1}`.padStart(2, '0')}/${`${day.getDate()}`.padStart(2, '0')}`

/** The first click starts a range, the second completes it, in either order. */
export function pickDay(begun: Date | null, day: Date): { begun: Date | null; range: DateRange | null } {
  if (!begun) return { begun: day, range: null }
  // Clicking the same day twice gives a range of that one day.
  const [from, to] = begun <= day ? [begun, day] : [day, begun]
  return { begun: null, range: { from, to } }
}
