/** What the enterprise uses up, day by day. */

export const usageSeries = [
  ['ai_reply', 'AI回复', '--accent'],
  ['ai_image', '图片理解', '--chart-gold'],
  ['ai_task', '智能任务', '--chart-gray'],
  ['automation', '自动化', '--chart-dark'],
] as const
export type UsageKey = (typeof usageSeries)[number][0]

export type UsageData = {
  features: { version: number; image_understanding: boolean; can_edit: boolean }
  trend: ({ date: string } & Partial<Record<UsageKey, number>>)[]
  details: { resource: string; name: string; quantity: number; date: string }[]
  totals: Partial<Record<UsageKey, number>>
}

const DAY = 86_400
const EAST = 8 * 3600

/** Whole days of UTC+8 that end with today: part of a query's key, so it mustn't move with every draw. */
export function usageRange(days: number, now = Date.now()): { start: number; end: number } {
  const today = Math.floor((now / 1000 + EAST) / DAY) * DAY - EAST
  return { start: today - (days - 1) * DAY, end: today + DAY - 1 }
}
