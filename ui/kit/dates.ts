import { onFirstUse } from '#ui/kit/on-first-use.ts'

/** Times of the cloud, in Unix seconds, as records show them: "2025-01-07 09:30:05". Swedes write them that way. */

const local = onFirstUse(() => new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeStyle: 'medium' }))
const beijing = { timeZone: 'Asia/Shanghai', dateStyle: 'short' } as const
const beijingDay = onFirstUse(() => new Intl.DateTimeFormat('sv-SE', beijing))
const beijingTime = onFirstUse(() => new Intl.DateTimeFormat('sv-SE', { ...beijing, timeStyle: 'medium' }))

const written = (format: () => Intl.DateTimeFormat, seconds: number) =>
  Number.isFinite(seconds) ? format().format(seconds * 1000) : '-'

/** On this computer's clock; a dash for what is no time. */
export const formatLocalDateTime = (seconds: number): string => written(local, seconds)

/** On Beijing's clock, wherever this computer is. */
export const formatBeijingTime = (seconds: number, withTime = false): string =>
  written(withTime ? beijingTime : beijingDay, seconds)
