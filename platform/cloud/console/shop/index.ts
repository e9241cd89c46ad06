import { connectAccounts } from '../channels/sample.ts'
import { commentToday } from '../comments/sample.ts'
import { DAY } from '../days.ts'
import { setUpFlows } from '../flows/sample.ts'
import { isOpen, lastAt } from '../inbox/talks.ts'
import { connectSystems } from '../open-platform/sample.ts'
import { reachOut } from '../outreach/sample.ts'
import type { Files } from '../store/files.ts'
import type { Records, Row, Workspace } from '../store/records.ts'
import { addStandardRole, formTeam } from '../team/sample.ts'
import { standAtCounter } from './counter.ts'
import { fillDays } from './days.ts'
import { addFields, furnish, shopOf } from './materials.ts'
import { hireTeam } from './team.ts'

const DAYS = 60
const SILENT_DAYS = 14
/** How many conversations of earlier days are still open: those of staff members, and those of people. */
const OPEN = { ai: 94, manual: 23 }

type Where = { workspace: Workspace; records: Records; files: Files; me: string; clock: number }

/** Of conversations that have ended, newest first: lets the first of each customer go on, so many of them. */
function reopen(
  records: Records,
  ended: readonly Row<'conversation'>[],
  most: number,
  assign: (index: number) => Row<'conversation'>['data'],
) {
  const busy = new Set(records.list('conversation').flatMap(talk => (isOpen(talk) ? talk.data.customer_id : [])))
  let count = 0
  for (const talk of ended) {
    const { mode, customer_id } = talk.data
    if (count === most) return
    if (busy.has(customer_id)) continue
    busy.add(customer_id)
    const messages = talk.messages ?? []
    // People haven't left anybody without an answer.
    const end = mode === 'ai' ? messages.length : messages.findLastIndex(({ role }) => role !== 'user') + 1
    const last_message = messages[end - 1]?.content
    records.touch(talk, {
      status: 'open',
      messages: messages.slice(0, end),
      data: { ...talk.data, ...assign(count), last_message },
    })
    count++
  }
}

/** Makes a shop that nobody has set up yet. */
export function openEmptyShop(records: Records): void {
  addStandardRole(records)
  addFields(records)
}

/** Makes the bakery with sixty days behind it. */
export function openShop({ workspace, records, files, me, clock }: Where) {
  const now = Math.floor(clock / 1000)
  const shop = furnish(records, me, now - DAYS * DAY)
  hireTeam(records, { files, workspace, owner: me, now })
  connectAccounts(records, { files, workspace, owner: me, now })
  setUpFlows(records, { owner: me, now })
  connectSystems(records, now)
  formTeam(records, me)
  const talks = fillDays(records, shop, { from: now - DAYS * DAY, now: now - 2 * 3600 }).reverse()
  const by = (mode: string) => talks.filter(({ data }) => data.mode === mode)
  const colleagues = records.list('member').map(({ data }) => String(data.user_id))
  const other = (index: number) => colleagues[1 + (index % 2)]
  reopen(records, by('manual'), OPEN.manual, index => ({
    assigned_to: index < 9 ? me : other(index),
    ...(index === 0 && { mode: 'waiting', pause_reason: 'paused' }),
  }))
  reopen(records, by('ai'), OPEN.ai, index => ({ assigned_to: index < 8 ? me : other(index) }))
  standAtCounter(records, shop, { files, workspace, me, now })
  commentToday(records, now)
  reachOut(records, now)
}

/** Business went on while nobody looked; both times in Unix seconds. The staff ends what has long been silent. */
export function catchUp(records: Records, from: number, now: number) {
  const talks = fillDays(records, shopOf(records), { from, now })
  for (const talk of records.list('conversation')) {
    const isSilent = isOpen(talk) && talk.data.mode === 'ai' && lastAt(talk) < now - SILENT_DAYS * DAY
    if (isSilent) records.touch(talk, { status: 'closed' })
  }
  const byStaff = talks.filter(({ data }) => data.mode === 'ai').reverse()
  reopen(records, byStaff, OPEN.ai, () => ({}))
}
