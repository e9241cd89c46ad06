import { DAY, dayOf } from '../days.ts'
import type { Records } from '../records.ts'
import { fillDays } from './days.ts'
import { furnish } from './materials.ts'

const DAYS = 60

/** Makes the bakery with sixty days behind it. */
export function fillShop(records: Records, owner: string, clock: number) {
  const now = Math.floor(clock / 1000)
  const shop = furnish(records, owner, now - DAYS * DAY)
  fillDays(records, shop, { from: dayOf(now) - DAYS + 1, now })
  const talks = records.list('conversation').slice(-128)
  for (const talk of talks) records.touch(talk, { status: 'open' })
}
