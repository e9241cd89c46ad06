import type { DashboardData, HomeMetric } from '#common/console/figures.ts'

export const HOME_METRICS: readonly (readonly [HomeMetric, string, string])[] = [
  ['ai_conv_cnt', '接待对话', '昨日AI和自动化接待的对话数'],
  ['ai_msg_cnt', '发送消息', '昨日AI和自动化发送的消息条数'],
  ['new_resource_client_cnt', '新增客资', '昨日AI和自动化接待对话中新增的客资数量'],
  ['has_resource_conv_cnt', '留资对话', '昨日AI和自动化接待中留下联系方式的对话数'],
]

export const HOME_PLATFORM_ORDER = [
  'douyin',
  'xiaohongshu',
  'wechat_public',
  'wechat_kf',
  'wechat_mini',
  'wechat_shop',
  'wecom',
  'kuaishou',
  'bilibili',
] as const

export type CountedMetric = 'resource_count' | 'opened_count'

/** How many came over each platform, in the order in which the platforms first appear. */
export function platformSums(
  rows: DashboardData['channels'],
  metric: CountedMetric,
): { platform: string; sum: number }[] {
  const sums = new Map<string, number>()
  for (const row of rows ?? []) sums.set(row.platform, (sums.get(row.platform) ?? 0) + (row[metric] || 0))
  return [...sums].map(([platform, sum]) => ({ platform, sum })).filter(({ sum }) => sum > 0)
}

/** In pixels: the first step is the measure of the others. */
export const funnelHeight = (count: number | undefined, total: number | undefined): number =>
  Math.max(0, Math.min(100, ((count || 0) / (total || 1)) * 100))
