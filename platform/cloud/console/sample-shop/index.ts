import { DAY } from '../days.ts'
import type { Files } from '../files.ts'
import { isOpen, lastAt } from '../inbox/talks.ts'
import type { Records, Row, Workspace } from '../records.ts'
import { addAccounts, addComments, addOutreach } from './accounts.ts'
import { addFlows, addWebhooks } from './automation.ts'
import { addCurrentTalks } from './current-talks.ts'
import { addBasics, addFields, shopOf } from './materials.ts'
import { addPastTalks } from './past-talks.ts'
import { addMembers, addStaff, addStandardRole } from './staff.ts'

const DAYS = 60
const SILENT_DAYS = 14
/** How many conversations of earlier days are still open, by who answers in them: AI staff or people. */
const OPEN_TALKS = { ai: 94, manual: 23 }

type NewShop = { workspace: Workspace; records: Records; files: Files; me: string; clock: number }

/** Reopens up to `most` of the ended conversations (newest first), one per customer. */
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
    // A person's conversation is cut behind the last answer, so that no customer waits.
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

/** Fills the workspace of a shop that isn't set up yet. */
export function createEmptyShop(records: Records): void {
  addStandardRole(records)
  addFields(records)
}

/** Fills the workspace of a bakery with sixty days of history. */
export function createSampleShop({ workspace, records, files, me, clock }: NewShop) {
  const now = Math.floor(clock / 1000)
  const shop = addBasics(records, me, now - DAYS * DAY)
  addStaff(records, { files, workspace, owner: me, now })
  addAccounts(records, { files, workspace, owner: me, now })
  addFlows(records, { owner: me, now })
  addWebhooks(records, now)
  addMembers(records, me)
  const talks = addPastTalks(records, shop, { from: now - DAYS * DAY, now: now - 2 * 3600 }).reverse()
  const by = (mode: string) => talks.filter(({ data }) => data.mode === mode)
  const colleagues = records.list('member').map(({ data }) => String(data.user_id))
  const other = (index: number) => colleagues[1 + (index % 2)]
  reopen(records, by('manual'), OPEN_TALKS.manual, index => ({
    assigned_to: index < 9 ? me : other(index),
    ...(index === 0 && { mode: 'waiting', pause_reason: 'paused' }),
  }))
  reopen(records, by('ai'), OPEN_TALKS.ai, index => ({ assigned_to: index < 8 ? me : other(index) }))
  addCurrentTalks(records, shop, { files, workspace, me, now })
  addComments(records, now)
  addOutreach(records, now)
}

/** Adds the conversations since the workspace was last opened, and ends the silent ones; both times in Unix seconds. */
export function catchUp(records: Records, from: number, now: number) {
  const talks = addPastTalks(records, shopOf(records), { from, now })
  for (const talk of records.list('conversation')) {
    const isSilent = isOpen(talk) && talk.data.mode === 'ai' && lastAt(talk) < now - SILENT_DAYS * DAY
    if (isSilent) records.touch(talk, { status: 'closed' })
  }
  const byStaff = talks.filter(({ data }) => data.mode === 'ai').reverse()
  reopen(records, byStaff, OPEN_TALKS.ai, () => ({}))
}
