/** Local dates as "2026-01-31". Calculated at noon, which daylight saving time doesn't affect. */

export type Span = 'day' | 'week' | 'month'

const twoDigits = (value: number) => String(value).padStart(2, '0')

export const noonDate = (day: string): Date => new Date(`${day}T12:00:00`)

export const localDateKey = (time: Date): string =>
  [String(time.getFullYear()).padStart(4, '0'), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())].join('-')

export const today = (): string => localDateKey(new Date())

const LOOK_MS = 10_000

/**
 * Calls the listener when a new day has begun; returns the function that removes it. Polls the clock, as a timer set
 * for midnight would be late after the computer has slept.
 */
export function onNewDay(listener: (day: string, before: string) => void): () => void {
  let day = today()
  const timer = setInterval(() => {
    const before = day
    day = today()
    if (day !== before) listener(day, before)
  }, LOOK_MS)
  return () => clearInterval(timer)
}

export function addDays(day: string, count: number): string {
  const time = noonDate(day)
  time.setDate(time.getDate() + count)
  return localDateKey(time)
}

const daysFrom = (first: string, count: number) => Array.from({ length: count }, (_, index) => addDays(first, index))
/** The number of days since Monday. */
const sinceMonday = (day: string) => (noonDate(day).getDay() + 6) % 7

export const weekOf = (day: string): string[] => daysFrom(addDays(day, -sinceMonday(day)), 7)

const firstOfMonth = (day: string, monthsOn = 0): string => {
  const time = noonDate(day)
  time.setDate(1)
  time.setMonth(time.getMonth() + monthsOn)
  return localDateKey(time)
}

/** All days of the weeks that overlap this day's month: 28, 35 or 42. */
export function monthGrid(day: string): string[] {
  const first = firstOfMonth(day)
  const last = addDays(firstOfMonth(day, 1), -1)
  const lead = sinceMonday(first)
  const length = Number(last.slice(8))
  return daysFrom(addDays(first, -lead), Math.ceil((lead + length) / 7) * 7)
}

export function daysShown(anchor: string, span: Span): string[] {
  if (span === 'month') return monthGrid(anchor)
  return span === 'week' ? weekOf(anchor) : [anchor]
}

/** Moves the calendar's date by a number of days, weeks or months. */
export function shiftAnchor(day: string, span: Span, steps: number): string {
  if (span === 'month') return firstOfMonth(day, steps)
  return addDays(day, span === 'week' ? steps * 7 : steps)
}

/** "2026年1月", for a single day "2026年1月 31日". */
export function rangeTitle(day: string, span: Span): string {
  const [year, month, date] = day.split('-').map(Number)
  return span === 'day' ? `${year}年${month}月 ${date}日` : `${year}年${month}月`
}
