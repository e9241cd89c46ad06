import { onFirstUse } from '#ui/kit/on-first-use.ts'

/** Formats the cloud's Unix seconds as "2025-01-07 09:30:05", which is what the Swedish locale writes. */

const local = onFirstUse(() => new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeStyle: 'medium' }))
const beijing = { timeZone: 'Asia/Shanghai', dateStyle: 'short' } as const
const beijingDay = onFirstUse(() => new Intl.DateTimeFormat('sv-SE', beijing))
const beijingTime = onFirstUse(() => new Intl.DateTimeFormat('sv-SE', { ...beijing, timeStyle: 'medium' }))

const written = (format: () => Intl.DateTimeFormat, seconds: number) =>
  Number.isFinite(seconds) ? format().format(seconds * 1000) : '-'

/** In this computer's time zone; a dash for an invalid time. */
export const formatLocalDateTime = (seconds: number): string => written(local, seconds)

/** In Beijing's time zone, whatever this computer's is. */
export const formatBeijingTime = (seconds: number, withTime = false): string =>
  written(withTime ? beijingTime : beijingDay, seconds)
