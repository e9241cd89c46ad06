/*
 * Converts between seconds after midnight and clock texts, and supplies the period a new entry
 * starts with.
 */
import type { AutomationPeriod } from '#common/channels/flows/records.ts'

const DAY_SECONDS = 86_400

/** Formats seconds after midnight as "HH:MM". The end of the day becomes 23:59. */
export function formatClockSeconds(seconds: number): string {
  // 86400 is capped to 86340, which gives 1439 minutes and so 23:59.
  const minutes = Math.floor(Math.min(seconds, DAY_SECONDS - 60) / 60)
  return [Math.floor(minutes / 60), minutes % 60].map(part => String(part).padStart(2, '0')).join(':')
}

export function parseClockSeconds(clock: string): number {
  // "09:30" becomes 9 * 3600 + 30 * 60 = 34200.
  const [hours = 0, minutes = 0] = clock.split(':').map(Number)
  return hours * 3600 + minutes * 60
}

export const newPeriod = (day: number): AutomationPeriod => ({ day, start: 9 * 3600, end: 18 * 3600 })
