import { DAY } from '../days.ts'
import type { Files } from '../files.ts'
import type { Records, Row, Workspace } from '../records.ts'
import { isOpen } from '../talks.ts'
import { standAtCounter } from './counter.ts'
import { fillDays } from './days.ts'
import { furnish, shopOf } from './materials.ts'

const DAYS = 60
/** How many conversations of earlier days are still open: those of staff members, and those of people. */
const OPEN = { ai: 94, manual: 23 }

type Where = { workspace: Workspace; records: Records; files: Files; me: string; clock: number }

/** The newest conversations are still open, one a customer. */
function openLatest(records: Records, mode: keyof typeof OPEN, assign: (index: number) => Row<'conversation'>['data']) {
  const busy = new Set<string | undefined>()
  let count = 0
  for (const talk of records.list('conversation').reverse()) {
    if (talk.data.mode !== mode) continue
    const { customer_id } = talk.data
    if (count < OPEN[mode] && !busy.has(customer_id)) {
      busy.add(customer_id)
      const messages = talk.messages ?? []
      // People haven't left anybody without an answer.
      const end = mode === 'ai' ? messages.length : messages.findLastIndex(({ role }) => role !== 'user') + 1
      const last_message = messages[end - 1]?.content
      records.touch(talk, {
        ...{ status: 'open', messages: messages.slice(0, end) },
        data: { ...talk.data, ...assign(count), last_message },
      })
      count++
    } else if (isOpen(talk)) records.touch(talk, { status: 'closed' })
  }
}

/** Makes the bakery with sixty days behind it. */
export function openShop({ workspace, records, files, me, clock }: Where) {
  const now = Math.floor(clock / 1000)
  const shop = furnish(records, me, now - DAYS * DAY)
  fillDays(records, shop, { from: now - DAYS * DAY, now: now - 2 * 3600 })
  const colleagues = records.list('member').map(({ data }) => String(data.user_id))
  const other = (index: number) => colleagues[1 + (index % 2)]
  openLatest(records, 'ai', index => ({ assigned_to: index < 8 ? me : other(index) }))
  openLatest(records, 'manual', index => ({
    ...{ assigned_to: index < 9 ? me : other(index) },
    ...(index === 0 && { mode: 'waiting', pause_reason: 'paused' }),
  }))
  standAtCounter(records, shop, { files, workspace, me, now })
}

/** Business went on while nobody looked; both times in Unix seconds. */
export function catchUp(records: Records, from: number, now: number) {
  fillDays(records, shopOf(records), { from, now })
  openLatest(records, 'ai', () => ({}))
}
