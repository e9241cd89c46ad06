/*
 * Keeps the links between staff, tasks, knowledge spaces and references consistent, and loads a
 * staff member for answering. `staffKinds` holds the rules by kind of record: what is stored, what
 * is derived from other records, and what else changes when a record is created or deleted.
 * Learning from notes takes two steps that share one record: `setLearning` saves the switches with
 * a due time, and `learnNotes` has to be called after that time to add the references. `staffAt`
 * collects settings, tasks, passages and card in the shape that `respond` takes.
 */
import type { PlainRecord } from '#common/checks.ts'
import { LEAD_CARD_TYPES } from '#common/staff/preview.ts'
import { staffDataOf, taskDataOf } from '#common/staff/stored.ts'
import { decodeText } from '#common/text-encoding.ts'
import { refusal } from '../../core/route.ts'
import { sha256 } from '../../core/secrets.ts'
import type { Files } from '../files.ts'
import type { KindRules, Records, Row, Session } from '../records.ts'
import { type Passage, passagesOf, rowsOf } from './passages.ts'
import type { Staff } from './respond.ts'

/**
 * Links between AI staff, tasks and knowledge spaces. A task stores its staff, and a staff member its spaces; the other
 * side is derived, so the two can't disagree.
 */

const idsIn = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : [])

/**
 * A missing value, or one that isn't an array, counts as no links.
 */
export const staffOf = ({ data }: Row): string[] => idsIn(data.staff_ids)
const spacesOf = ({ data }: Row): string[] => idsIn(data.knowledge_ids)

const tasksOf = (records: Records, staffId: string): Row[] =>
  records.list('smart_task').filter(task => staffOf(task).includes(staffId))

/** The staff members that use a knowledge space; `revision` changes with them. */
export function bindingOf(records: Records, spaceId: string) {
  const staff = records.list('staff')
  const staff_ids = staff.filter(member => spacesOf(member).includes(spaceId)).map(({ id }) => id)
  // The hash covers the space and the bound ids in listing order, so renaming somebody doesn't
  // change it. `items` lists all staff, not just those bound.
  return {
    staff_ids,
    revision: sha256([spaceId, ...staff_ids].join()),
    items: staff.map(({ id, name }) => ({ id, name })).reverse(),
  }
}

/**
 * The id is taken out before it may be added, so it occurs at most once. An added id goes last:
 * `a` put into `[a, b]` gives `[b, a]`.
 */
const changed = (ids: string[], id: string, isIn: boolean) => [
  ...ids.filter(each => each !== id),
  ...(isIn ? [id] : []),
]

/**
 * A task that is already as wanted isn't saved, so its version stays. The row should be freshly
 * read, because its whole data is written back.
 */
export function linkTask(records: Records, task: Row, staffId: string, isLinked: boolean): void {
  if (staffOf(task).includes(staffId) === isLinked) return
  records.save(task, task.version, { data: { ...task.data, staff_ids: changed(staffOf(task), staffId, isLinked) } })
}

/**
 * `staffIds` is the complete new list: staff who aren't in it lose the space, and an empty list
 * unbinds everybody.
 */
export function bindStaff(records: Records, spaceId: string, staffIds: readonly string[]): void {
  const staff = records.list('staff')
  // Checked before the loop, so that an unknown id is refused before anybody has been changed.
  if (staffIds.some(id => !staff.some(member => member.id === id))) throw refusal(422, 'AI员工不存在，请重新选择')
  for (const member of staff) {
    const isBound = staffIds.includes(member.id)
    if (spacesOf(member).includes(spaceId) === isBound) continue
    const knowledge_ids = changed(spacesOf(member), spaceId, isBound)
    records.save(member, member.version, { data: { ...member.data, knowledge_ids } })
  }
}

const without = (data: PlainRecord, name: string) =>
  Object.fromEntries(Object.entries(data).filter(([member]) => member !== name))

/**
 * A card that is gone keeps its entry under a fixed name, so the list stays as long as `card_ids`.
 * Gone and ended cards are both inactive.
 */
function cardsOf(records: Records, { data }: Row) {
  return idsIn(data.card_ids).map(id => {
    const card = records.find('card', id)
    return { id, name: card?.name ?? '已删除的笔记', active: card !== undefined && !card.data.ended }
  })
}

/** The rules for the records of AI staff. */
export const staffKinds: Readonly<Record<string, KindRules>> = {
  staff: {
    // The link is stored in the tasks.
    stored: data => without(data, 'task_ids'),
    // The ids come from the third argument, as `stored` takes them out of the record's data. Tasks
    // that aren't public are skipped: `beforeDelete` removes those with their staff member, so if
    // a copy shared one, deleting either would take it from both.
    afterCreate(records, { id }, { task_ids }) {
      for (const taskId of idsIn(task_ids)) {
        const task = records.find('smart_task', taskId)
        if (task?.data.type === 'public') linkTask(records, task, id, true)
      }
    },
    derived: (records, { id }) => ({ task_ids: tasksOf(records, id).map(task => task.id) }),
    // Public tasks outlive the staff member and only lose the link; the others are removed.
    beforeDelete(records, { id }) {
      for (const task of tasksOf(records, id)) {
        if (task.data.type === 'public') linkTask(records, task, id, false)
        else records.remove(task)
      }
    },
  },
  knowledge_space: {
    beforeDelete(records, { id }, dropFile) {
      // Unbinding comes with the deletion because the staff store the id of the space and would
      // otherwise go on naming it.
      bindStaff(records, id, [])
      for (const document of records.list('knowledge_document')) {
        if (document.data.space_id !== id) continue
        records.remove(document)
        dropFile(document.data.asset_id)
      }
    },
  },
  knowledge_document: { beforeDelete: (_, { data }, dropFile) => dropFile(data.asset_id) },
  reference: {
    // The mark is carried over from the earlier row while the description is the same, so an
    // editor needn't send it. With a new description, or without an earlier row, the data is
    // stored as sent.
    stored: (data, before) =>
      before?.data.is_summarized && before.data.description === data.description
        ? { ...data, is_summarized: true }
        : data,
    derived: (records, row) => ({ cards: cardsOf(records, row) }),
  },
}

/**
 * The wait in milliseconds between saving the switches and reading the notes.
 */
const LEARNING_MS = 4000

const notesOf = (records: Records, channelId: string) =>
  records.list('card').filter(({ data }) => data.type === 'note_card' && !data.ended && data.channel_id === channelId)

/** The accounts whose notes can be learnt from; one record holds all their switches. */
export function learningOf(records: Records) {
  // There is no record until the switches are first saved. Until then all accounts show as off and
  // the version is 0.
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

/** Saves the switches. The notes of a newly enabled account are read some seconds later. */
export function setLearning(
  { records, now }: Session,
  items: readonly { channel_id: string; enabled: boolean }[],
): void {
  const { row, view } = learningOf(records)
  // `next` counts only while `due` is set. `learnNotes` clears the time but leaves the list, which
  // is then out of date.
  const waiting = row?.due === undefined ? [] : idsIn(row.data.next)
  // An account that is enabled but still waiting hasn't been read. If A was read and B is newly
  // on, `next` is `[B]`; a second save before the time is up finds B waiting and keeps it.
  const wasRead = (id: string) => view.items.some(item => item.id === id && item.enabled) && !waiting.includes(id)
  const next = items.flatMap(({ channel_id, enabled }) => (enabled && !wasRead(channel_id) ? channel_id : []))
  // The switches are replaced as a whole, so an account missing from `items` is off afterwards.
  const enabled = Object.fromEntries(items.map(({ channel_id, enabled }) => [channel_id, enabled]))
  // Each save with something to read starts the wait anew. With nothing left to read, a pending
  // time is cleared.
  const due = next.length ? now + LEARNING_MS : undefined
  if (row) records.save(row, row.version, { data: { enabled, next }, due })
  else records.add('reference_learning', '', { enabled, next }, { due })
}

/** Adds a reference for each enabled account's newest note that has none yet, once it is due. */
export function learnNotes({ records, now, userId }: Session): void {
  const [row] = records.list('reference_learning')
  if (row?.due === undefined || row.due > now) return
  // The time is cleared before anything is added, so the next call stops above, even if an account
  // had no new note.
  records.touch(row, { due: undefined })
  const known = new Set(records.list('reference').flatMap(({ data }) => idsIn(data.card_ids)))
  for (const channel_id of idsIn(row.data.next)) {
    // Takes the last in listing order. A note that any reference already names is passed over for
    // the one before it.
    const note = notesOf(records, channel_id).findLast(({ id }) => !known.has(id))
    if (!note) continue
    const data = { content_type: 'note_card', channel_id, card_ids: [note.id], description: summaryOf(note) }
    records.add('reference', note.name, { ...data, is_summarized: true }, { owner: userId })
  }
}

const summaryOf = ({ name, data }: Row) => `这条笔记讲的是“${name}”。${data.description ?? ''}`

type Place = Pick<Session, 'records' | 'workspace'>

/**
 * Reads the documents of all spaces, not only those of one staff member; `respond` picks the
 * spaces by id. A space without a readable document gets no entry, which `respond` takes as no
 * passages.
 */
function documentsOf({ records, workspace }: Place, files: Files): Record<string, Passage[]> {
  const spaces: Record<string, Passage[]> = {}
  for (const { name, data } of records.list('knowledge_document')) {
    const read = /\.csv$/i.test(name) ? rowsOf : /\.(?:md|txt)$/i.test(name) ? passagesOf : null
    if (!read) continue
    const space = String(data.space_id)
    spaces[space] = [...(spaces[space] ?? []), ...read(decodeText(files.bytes(workspace, data.asset_id)))]
  }
  return spaces
}

function taskOf(records: Records, row: Row): Staff['tasks'][number] {
  const data = taskDataOf(row)
  // A card that can't be found is left out, so the task still sends the rest.
  const cards = (data.output_cards ?? []).flatMap(({ card_id }) => records.find('card', card_id)?.name ?? [])
  return { ...data, name: row.name, cards }
}

/** The lead card that the staff member sends on this account. */
function cardOn(records: Records, { skills }: Staff['data'], channel: Row): string {
  // The first guidance that names the account decides, then the first card of the account whose
  // type ends with the chosen one.
  const chosen = skills?.lead?.guidance?.find(({ channel_ids }) => channel_ids.includes(channel.id))
  const card = records
    .list('card')
    .find(({ data }) => chosen && data.channel_id === channel.id && String(data.type).endsWith(chosen.type))
  return card?.name ?? ''
}

/** Loads a staff member as last saved: for an account, or for a preview with the card type chosen there. */
export function staffAt(place: Place, files: Files, row: Row, where: { channel: Row } | { preview: string }): Staff {
  const { records } = place
  const data = staffDataOf(row)
  const tasks = tasksOf(records, row.id).map(task => taskOf(records, task))
  const staff = { data, tasks, spaces: documentsOf(place, files) }
  if ('channel' in where) return { ...staff, card: cardOn(records, data, where.channel), channelId: where.channel.id }
  // A card type that isn't in the list gives an empty name, which means that no card is sent.
  return { ...staff, card: LEAD_CARD_TYPES.find(([id]) => id === where.preview)?.[1] ?? '' }
}
