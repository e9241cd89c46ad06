/** Days in China's time zone, whatever this machine's; all times in Unix seconds. */

export const DAY = 86_400
const EAST = 8 * 3600

export const dayOf = (seconds: number) => Math.floor((seconds + EAST) / DAY)
export const startOf = (day: number) => day * DAY - EAST

const written = (seconds: number) => new Date((seconds + EAST) * 1000).toISOString()
/** 2025-01-07 */
export const dateOf = (seconds: number) => written(seconds).slice(0, 10)
/** 2025-01-07 14:02 */
export const dateTime = (seconds: number) => written(seconds).slice(0, 16).replace('T', ' ')
