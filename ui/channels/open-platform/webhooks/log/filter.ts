import type { PushLogStatus } from '#common/channels/open-platform/vocabulary.ts'

/** Days as date fields write them, on this computer's calendar. */
export type LogFilter = { start: string; end: string; status: PushLogStatus | '' }

export const today = (): string => new Intl.DateTimeFormat('sv-SE').format(new Date())

export const wholeToday = (): LogFilter => ({ start: today(), end: today(), status: '' })

export const isSearchable = ({ start, end }: LogFilter): boolean => start !== '' && end !== '' && end >= start

/** From the first second of the first day to the last one of the last, on this computer's clock. */
export function secondsOf({ start, end }: LogFilter): { start: number; end: number } {
  const at = (day: string, time: string) => Math.floor(new Date(`${day}T${time}`).getTime() / 1000)
  return { start: at(start, '00:00:00'), end: at(end, '23:59:59') }
}
