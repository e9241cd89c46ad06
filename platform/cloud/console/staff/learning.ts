/*
 * Learns references from the notes of accounts whose switch is on. One `reference_learning` record
 * holds the switches, the accounts waiting to be read in `next`, and the time they are due.
 * `setLearning` schedules the reading, and a later call of `learnNotes` carries it out.
 */
import type { Desk, Records, Row } from '../store/records.ts'
import { idsIn } from './links.ts'

const LEARNING_MS = 4000

const notesOf = (records: Records, channelId: string) =>
  records.list('card').filter(({ data }) => data.type === 'note_card' && !data.ended && data.channel_id === channelId)

/** The accounts whose notes can be learnt; their switches stand in one record. */
export function learningOf(records: Records) {
  // Before the first save there is no record: all switches read as off and the version is 0.
  const [row] = records.list('reference_learning')
  const enabled = (row?.data.enabled ?? {}) as Record<string, boolean>
  const items = records
    .list('channel')
    .filter(({ data }) => data.platform === 'xiaohongshu')
    .map(({ id, name, status }) => ({
      id,
      name,
      enabled: enabled[id] === true,
      authorized: status === 'authorized',
      configured: notesOf(records, id).length > 0,
    }))
  return { row, view: { version: row?.version ?? 0, items } }
}

/** Keeps the switches. An account that was just switched on is read after a while. */
export function setLearning({ records, now }: Desk, items: readonly { channel_id: string; enabled: boolean }[]): void {
  const { row, view } = learningOf(records)
  // `next` stays in the record after a reading, so it counts as waiting only while `due` is set.
  const waiting = row?.due === undefined ? [] : idsIn(row.data.next)
  const wasRead = (id: string) => view.items.some(item => item.id === id && item.enabled) && !waiting.includes(id)
  // Accounts just switched on, and those still waiting, are queued. Saving again within the four
  // seconds therefore restarts the wait but loses nobody; an account already read isn't queued
  // again.
  const next = items.flatMap(({ channel_id, enabled }) => (enabled && !wasRead(channel_id) ? channel_id : []))
  const enabled = Object.fromEntries(items.map(({ channel_id, enabled }) => [channel_id, enabled]))
  const due = next.length ? now + LEARNING_MS : undefined
  if (row) records.save(row, row.version, { data: { enabled, next }, due })
  else records.add('reference_learning', '', { enabled, next }, { due })
}

/** Writes down what an account's newest note says that no reference tells of yet. */
export function learnNotes({ records, now, userId }: Desk): void {
  const [row] = records.list('reference_learning')
  if (row?.due === undefined || row.due > now) return
  // Cleared before the reading, so that the next call returns early and doesn't add a second
  // reference for the account.
  records.touch(row, { due: undefined })
  const known = new Set(records.list('reference').flatMap(({ data }) => idsIn(data.card_ids)))
  for (const channel_id of idsIn(row.data.next)) {
    // At most one note for each account: the last in the list that no reference holds. If all are
    // known, the account is passed over.
    const note = notesOf(records, channel_id).findLast(({ id }) => !known.has(id))
    if (!note) continue
    const data = { content_type: 'note_card', channel_id, card_ids: [note.id], description: summaryOf(note) }
    records.add('reference', note.name, { ...data, is_summarized: true }, { owner: userId })
  }
}

const summaryOf = ({ name, data }: Row) => `这条笔记讲的是“${name}”。${data.description ?? ''}`
