import { formatLocalDateTime } from '#ui/kit/dates.ts'

/** A dash for what isn't known. */
export const formatCount = (value: number | null): string => (value === null ? '—' : value.toLocaleString('zh-CN'))

/** The day of a time in seconds, on this computer's clock. */
export const formatDay = (seconds: number): string => formatLocalDateTime(seconds).slice(0, 10)
