/*
 * Gives the record kinds around AI staff their special handling: what is stored, what is added on
 * reading, and what follows when a record is made or goes. Links between staff and tasks are held
 * by the tasks, so a staff record's `task_ids` is stripped from storage and worked out afresh.
 */
import type { PlainRecord } from '#common/checks.ts'
import type { Kind } from '../store/kinds.ts'
import type { Records, Row } from '../store/records.ts'
import { bindStaff, idsIn, linkTask, tasksOf } from './links.ts'

const without = (data: PlainRecord, name: string) =>
  Object.fromEntries(Object.entries(data).filter(([member]) => member !== name))

function cardsOf(records: Records, { data }: Row) {
  return idsIn(data.card_ids).map(id => {
    const card = records.find('card', id)
    return { id, name: card?.name ?? '已删除的笔记', active: card !== undefined && !card.data.ended }
  })
}

/** What sets the records of AI staff apart. */
export const staffKinds: Readonly<Record<string, Kind>> = {
  staff: {
    // The tasks tell whose they are.
    keeps: data => without(data, 'task_ids'),
    made(records, { id }, { task_ids }) {
      for (const taskId of idsIn(task_ids)) {
        const task = records.find('smart_task', taskId)
        if (task?.data.type === 'public') linkTask(records, task, id, true)
      }
    },
    adds: (records, { id }) => ({ task_ids: tasksOf(records, id).map(task => task.id) }),
    goes(records, { id }) {
      // A public task may serve others, so it is just unlinked; any other kind goes with its staff
      // member.
      for (const task of tasksOf(records, id)) {
        if (task.data.type === 'public') linkTask(records, task, id, false)
        else records.remove(task)
      }
    },
  },
  knowledge_space: {
    goes(records, { id }, dropFile) {
      bindStaff(records, id, [])
      for (const document of records.list('knowledge_document')) {
        if (document.data.space_id !== id) continue
        records.remove(document)
        dropFile(document.data.asset_id)
      }
    },
  },
  knowledge_document: { goes: (_, { data }, dropFile) => dropFile(data.asset_id) },
  reference: {
    // The mark of a summary is carried over only while the description stays word for word the
    // same.
    keeps: (data, before) =>
      before?.data.is_summarized && before.data.description === data.description
        ? { ...data, is_summarized: true }
        : data,
    adds: (records, row) => ({ cards: cardsOf(records, row) }),
  },
}
