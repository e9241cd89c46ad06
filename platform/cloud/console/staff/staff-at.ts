/*
 * Gathers what `respond` needs to speak as one staff member: the settings, the linked tasks, the
 * passages of the knowledge documents and the name of a card. `staffAt` is the way in and reads
 * all of it anew on each call, so an answer follows the last save. Whether it is given an account
 * or a preview decides where the card comes from and whether `channelId` is set.
 */
import { LEAD_CARD_TYPES } from '#common/staff/preview.ts'
import { staffDataOf, taskDataOf } from '#common/staff/stored.ts'
import type { Files } from '../store/files.ts'
import type { Desk, Records, Row } from '../store/records.ts'
import { tasksOf } from './links.ts'
import { type Passage, passagesOf, rowsOf } from './passages.ts'
import type { Staff } from './respond.ts'

/** Tables saved in China are often in the older encoding. */
function textOf(bytes: Buffer): string {
  try {
    // `fatal` makes invalid UTF-8 throw instead of becoming replacement characters, and that
    // exception is what selects the fallback.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}

type Place = Pick<Desk, 'records' | 'workspace'>

function documentsOf({ records, workspace }: Place, files: Files): Record<string, Passage[]> {
  const spaces: Record<string, Passage[]> = {}
  for (const { name, data } of records.list('knowledge_document')) {
    // The ending of the name picks the reader, in either case of letters. Documents with other
    // endings add no passages.
    const read = /\.csv$/i.test(name) ? rowsOf : /\.(?:md|txt)$/i.test(name) ? passagesOf : null
    if (!read) continue
    const space = String(data.space_id)
    spaces[space] = [...(spaces[space] ?? []), ...read(textOf(files.bytes(workspace, data.asset_id)))]
  }
  return spaces
}

function taskOf(records: Records, row: Row): Staff['tasks'][number] {
  const data = taskDataOf(row)
  const cards = (data.output_cards ?? []).flatMap(({ card_id }) => records.find('card', card_id)?.name ?? [])
  return { ...data, name: row.name, cards }
}

/** The card of the kind that the staff member sends on this account. */
function cardOn(records: Records, { skills }: Staff['data'], channel: Row): string {
  const chosen = skills?.lead?.guidance?.find(({ channel_ids }) => channel_ids.includes(channel.id))
  // If no guidance names this account, `chosen` is undefined, no card matches and the name stays
  // empty.
  const card = records
    .list('card')
    .find(({ data }) => chosen && data.channel_id === channel.id && String(data.type).endsWith(chosen.type))
  return card?.name ?? ''
}

/** A staff member as saved by now: on an account, or in a preview with the card that was chosen there. */
export function staffAt(place: Place, files: Files, row: Row, where: { channel: Row } | { preview: string }): Staff {
  const { records } = place
  const data = staffDataOf(row)
  const tasks = tasksOf(records, row.id).map(task => taskOf(records, task))
  const staff = { data, tasks, spaces: documentsOf(place, files) }
  if ('channel' in where) return { ...staff, card: cardOn(records, data, where.channel), channelId: where.channel.id }
  return { ...staff, card: LEAD_CARD_TYPES.find(([id]) => id === where.preview)?.[1] ?? '' }
}
