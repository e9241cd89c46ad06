import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { onFirstUse } from '#ui/kit/on-first-use.ts'

/** Formats the cloud's Unix seconds for the console. */

const fields = {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hour12: false,
} as const
const full = onFirstUse(() => new Intl.DateTimeFormat('zh-CN', fields))

/** "2025/01/07 09:30" in this computer's time zone; a dash for a missing time. */
export function timeText(seconds: number | null | undefined): string {
  if (!seconds) return '—'
  const text = full().format(seconds * 1000)
  return text.replace(',', '')
}

/** "2025-01-07 09:30:05" in this computer's time zone; a dash for a missing or invalid time. */
export const secondText = (time: Date | null): string => (time ? formatLocalDateTime(Number(time) / 1000) : '-')
