/** The console's statistics: the data report with its workbook sheets, the dashboard, and the enterprise's usage. */

export type ReportRange = {
  /**
   * Unix seconds, with both ends included: a single day runs from its midnight to 86,399 seconds
   * later, and the earlier period ends one second before this one starts.
   */
  current_start_time: number
  current_end_time: number
  previous_start_time: number
  previous_end_time: number
  /** Channel accounts. Empty: all of them. */
  sub_sources: string[]
}

/**
 * The order counts. It gives the rows of the detailed sheets and the columns of the daily rates,
 * and `total` has to stay first because the overview keeps just the first entry.
 */
const reportModes = [
  ['total', '总计'],
  ['manual', '人工接待'],
  ['smart_reply', '智能接待'],
  ['collaboration', '协作接待'],
  ['platform', '平台接待'],
] as const
export type ReportMode = (typeof reportModes)[number][0]

export type ReportMetric =
  'total_count' | 'opened_count' | 'active_count' | 'resource_count' | 'opened_rate' | 'resource_rate'
/**
 * Partial on both levels: a metric can be missing, or one mode within it. `count` turns either gap
 * into 0.
 */
export type ConversationFigures = Partial<Record<ReportMetric, Partial<Record<ReportMode, number>>>>
type CustomerFigures = Partial<
  Record<'new_customer_count' | 'chat_initiated_count' | 'new_lead_count' | 'opened_rate' | 'lead_rate', number>
>
/**
 * The times are seconds. The rates are percentages already, so 80 means 80%, not a fraction.
 */
export type EfficiencyFigures = Partial<
  Record<ReportMode, Partial<Record<'first_resp' | 'reply' | 'rate_15s' | 'rate_30s' | 'rate_60s' | 'rate_3m', number>>>
>
export type ReportPeriod = {
  conv_data: ConversationFigures
  customer_data: CustomerFigures
  efficiency: EfficiencyFigures
}
export type ReportData = {
  current: ReportPeriod
  previous?: Partial<ReportPeriod>
  trend: { date: string; conv_data: ConversationFigures }[]
  channels?: { platform: string; new_lead_count: number; opened_count: number }[]
  online_count?: number
}

/**
 * Headers and cells match by position alone, so a column has to be added or moved in both.
 */
type SheetSpecification = { name: string; headers: string[]; rows: (string | number)[][] }

const DAY = 86_400
/**
 * UTC+8 is treated as a fixed offset, so a day is exactly DAY seconds long and plain addition
 * moves between days.
 */
const CHINA_OFFSET = 8 * 3600

/**
 * Just the three getters that are needed, which a Date has. Months count from 0, as Date.UTC
 * expects.
 */
type Day = { getFullYear(): number; getMonth(): number; getDate(): number }
/** The start of a day in UTC+8, by the date that the local calendar shows. */
const startOf = (day: Day) => Date.UTC(day.getFullYear(), day.getMonth(), day.getDate()) / 1000 - CHINA_OFFSET

/** The selected days and the same number of days before them, independent of the computer's time zone. */
export function buildReportRange(from: Day, to: Day, subSources: readonly string[]): ReportRange {
  // 10 January 2025 is 1,736,467,200 at midnight UTC. Less 28,800 it gives 1,736,438,400, the
  // midnight in UTC+8.
  const start = startOf(from)
  // The last second of the final day. `from` must not be later than `to`, since nothing here swaps
  // them.
  const end = startOf(to) + DAY - 1
  // The length is end - start + 1 because both ends count: seven days give 604,800 seconds, so the
  // earlier period starts that much before `start`.
  return {
    current_start_time: start,
    current_end_time: end,
    previous_start_time: start - (end - start + 1),
    previous_end_time: start - 1,
    sub_sources: [...subSources],
  }
}

/** The date in UTC+8, such as "20250107". */
export const compactDate = (seconds: number): string =>
  new Date((seconds + CHINA_OFFSET) * 1000).toISOString().slice(0, 10).replaceAll('-', '')

/**
 * Doesn't round: 12.5 becomes "12.5%". A missing value or NaN becomes "0%".
 */
export const percentage = (value: number | undefined): string => `${value || 0}%`

export function duration(value: number | undefined): string {
  // Rounds before splitting, so the seconds part can't reach 60. Negative and missing values
  // become 0.
  const seconds = Math.max(0, Math.round(value || 0))
  const hours = Math.floor(seconds / 3600)
  const minutes = Math.floor((seconds % 3600) / 60)
  // Once there are hours, the minutes are written even when they are 0: 3600 gives 1时0分0秒. Below a
  // minute only the seconds remain.
  return `${hours ? `${hours}时` : ''}${hours || minutes ? `${minutes}分` : ''}${seconds % 60}秒`
}

const count = (figures: ConversationFigures, metric: ReportMetric, mode: ReportMode) => figures[metric]?.[mode] || 0

/**
 * Builds the sheets in one of two layouts. The overview has a row per day with totals only, plus
 * single-row sheets for the whole period; the detailed report has a row per mode, taken from
 * `current`. The rates by day occur in both.
 */
export function reportSheets({ current, trend }: ReportData, detail: boolean): SheetSpecification[] {
  const { conv_data, customer_data, efficiency } = current
  const rates = ([name, metric]: readonly [string, ReportMetric]): SheetSpecification => {
    // Must select as many modes as the headers have labels: all five in detail, otherwise `total`
    // alone under the sheet's own name.
    const modes = detail ? reportModes : reportModes.slice(0, 1)
    return {
      name,
      headers: ['日期', ...(detail ? reportModes.map(([, label]) => label) : [name])],
      rows: trend.map(row => [row.date, ...modes.map(([mode]) => percentage(count(row.conv_data, metric, mode)))]),
    }
  }
  const bothRates = (
    [
      ['开口率', 'opened_rate'],
      ['留资率', 'resource_rate'],
    ] as const
  ).map(rates)

  // Here the active conversations come before those in `resource_count`, while the overview has
  // them the other way round. Each list of metrics follows its own headers.
  if (detail) {
    return [
      {
        name: '对话数据',
        headers: ['类型', '对话总数', '开口对话', '活跃对话', '留资对话', '开口率', '留资率'],
        rows: reportModes.map(([mode, label]) => [
          label,
          ...(['total_count', 'opened_count', 'active_count', 'resource_count'] as const).map(metric =>
            count(conv_data, metric, mode),
          ),
          percentage(count(conv_data, 'opened_rate', mode)),
          percentage(count(conv_data, 'resource_rate', mode)),
        ]),
      },
      ...bothRates,
      {
        name: '对话效率',
        headers: ['类型', '平均首次响应时长', '平均响应时长', '15秒回复率'],
        rows: reportModes.map(([mode, label]) => {
          // A mode without figures still gets its row: the empty object leaves each value
          // undefined, which is formatted as 0秒 or 0%.
          const { first_resp, reply, rate_15s } = efficiency[mode] ?? {}
          return [label, duration(first_resp), duration(reply), percentage(rate_15s)]
        }),
      },
    ]
  }
  const { first_resp, reply, rate_15s, rate_30s, rate_60s, rate_3m } = efficiency.total ?? {}
  const { new_customer_count, chat_initiated_count, new_lead_count, opened_rate, lead_rate } = customer_data
  return [
    {
      name: '对话数据',
      headers: ['日期', '对话总数', '开口对话', '留资对话', '活跃对话'],
      rows: trend.map(row => [
        row.date,
        ...(['total_count', 'opened_count', 'resource_count', 'active_count'] as const).map(metric =>
          count(row.conv_data, metric, 'total'),
        ),
      ]),
    },
    ...bothRates,
    {
      name: '顾客数据',
      headers: ['新增顾客数', '开口人数', '新增客资数', '开口率', '留资率'],
      rows: [
        [
          new_customer_count || 0,
          chat_initiated_count || 0,
          new_lead_count || 0,
          percentage(opened_rate),
          percentage(lead_rate),
        ],
      ],
    },
    {
      name: '对话效率',
      headers: ['平均首次响应时长', '平均响应时长', '15秒回复率', '30秒回复率', '1分钟回复率', '3分钟回复率'],
      rows: [[duration(first_resp), duration(reply), ...[rate_15s, rate_30s, rate_60s, rate_3m].map(percentage)]],
    },
  ]
}

export type HomeMetric = 'ai_conv_cnt' | 'ai_msg_cnt' | 'new_resource_client_cnt' | 'has_resource_conv_cnt'

/** The data of the dashboard. */
export type DashboardData = Partial<{
  display_name: string
  /** The date of the figures. */
  date: string
  can_report: boolean
  metrics: Partial<Record<HomeMetric, number>>
  previous_metrics: Partial<Record<HomeMetric, number>>
  daily: { conv_data?: ConversationFigures }
  trend: { date: string; conv_data: ConversationFigures }[]
  channels: { platform: string; resource_count: number; opened_count: number }[]
  channel_count: number
  cumulative: Partial<
    Record<
      'conversation_count' | 'resource_client_cnt' | 'pure_ai_conv_cnt' | 'ai_task_cnt' | 'automation_run_cnt',
      number
    >
  >
}>

/** What the enterprise consumes: key, label and chart colour. */
export const usageSeries = [
  ['ai_reply', 'AI回复', '--accent'],
  ['ai_image', '图片理解', '--chart-gold'],
  ['ai_task', '智能任务', '--chart-gray'],
  ['automation', '自动化', '--chart-dark'],
] as const
/**
 * Taken from the table above, so a new row there extends the keys that the trend and the totals
 * accept.
 */
export type UsageKey = (typeof usageSeries)[number][0]

export type UsageData = {
  features: { version: number; image_understanding: boolean; can_edit: boolean }
  trend: ({ date: string } & Partial<Record<UsageKey, number>>)[]
  details: { resource: string; name: string; quantity: number; date: string }[]
  totals: Partial<Record<UsageKey, number>>
}

/**
 * The last `days` days in UTC+8, including today. The range is part of a query's cache key, so it must not change with
 * every render.
 */
export function usageRange(days: number, now = Date.now()): { start: number; end: number } {
  // The shift makes the day change at midnight in UTC+8 instead of UTC. At 17:00 UTC on 9 January
  // 2025 (1,736,442,000) it is already the 10th there, and the result is 1,736,438,400.
  const today = Math.floor((now / 1000 + CHINA_OFFSET) / DAY) * DAY - CHINA_OFFSET
  // Ends with today's last second rather than with `now`, so the result stays the same until the
  // next midnight. With 7 days the start is six days before today.
  return { start: today - (days - 1) * DAY, end: today + DAY - 1 }
}
