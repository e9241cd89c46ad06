/*
 * Declares types only, with no code that runs. Each field of the data may be absent, so a page has
 * to cope with every gap, while `daily` and `trend` take their conversation figures in the shape
 * that the report uses.
 */
import type { ConversationFigures } from './report.ts'

/** What the console's first page shows. */

export type HomeMetric = 'ai_conv_cnt' | 'ai_msg_cnt' | 'new_resource_client_cnt' | 'has_resource_conv_cnt'

export type DashboardData = Partial<{
  display_name: string
  /** The day of the figures. */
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
