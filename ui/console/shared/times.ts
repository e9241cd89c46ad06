import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { onFirstUse } from '#ui/kit/on-first-use.ts'

/** Times of the console, from the cloud's Unix seconds. */

const fields = {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hour12: false,
} as const
const full = onFirstUse(() => new Intl.DateTimeFormat('zh-CN', fields))

/** "2025/01/07 09:30" on this computer's clock; a dash for what hasn't happened yet. */
export function timeText(seconds: number | null | undefined): string {
  if (!seconds) return '—'
  const text = full().format(seconds * 1000)
  return text.replace(',', '')
}

/** "2025-01-07 09:30:05" on this computer's clock; a dash for what is unknown or no time. */
export const secondText = (time: Date | null): string => (time ? formatLocalDateTime(Number(time) / 1000) : '-')
