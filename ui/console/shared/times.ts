/** Times of the console, from the cloud's Unix seconds. */

const full = new Intl.DateTimeFormat('zh-CN', {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hour12: false,
})

/** "2025/01/07 09:30" on this computer's clock; a dash for what hasn't happened yet. */
export const timeText = (seconds: number | null | undefined): string =>
  seconds ? full.format(seconds * 1000).replace(',', '') : '—'

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** "2025-01-07 09:30:05" on this computer's clock; a dash for what is unknown or no time. */
export function secondText(time: Date | null): string {
  if (!time || Number.isNaN(Number(time))) return '-'
  const day = [time.getMonth() + 1, time.getDate()].map(twoDigits)
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits)
  return `${[time.getFullYear(), ...day].join('-')} ${clock.join(':')}`
}
