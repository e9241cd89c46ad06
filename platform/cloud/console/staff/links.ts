import { refusal } from '../../core/route.ts'
import { sha256 } from '../../core/secrets.ts'
import type { Records, Row } from '../store/records.ts'

/**
 * Which staff have which tasks and spaces. A task names its staff, and a staff member names the spaces; the other side
 * is told from there, so the two can't disagree.
 */

export const idsIn = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : [])

export const staffOf = ({ data }: Row): string[] => idsIn(data.staff_ids)
const spacesOf = ({ data }: Row): string[] => idsIn(data.knowledge_ids)

export const tasksOf = (records: Records, staffId: string): Row[] =>
  records.list('smart_task').filter(task => staffOf(task).includes(staffId))

/** The staff at a space; `revision` changes with them. */
export function bindingOf(records: Records, spaceId: string) {
  const staff = records.list('staff')
  const staff_ids = staff.filter(member => spacesOf(member).includes(spaceId)).map(({ id }) => id)
  return {
    staff_ids,
    revision: sha256([spaceId, ...staff_ids].join()),
    items: staff.map(({ id, name }) => ({ id, name })).reverse(),
  }
}

const changed = (ids: string[], id: string, isIn: boolean) => [
  ...ids.filter(each => each !== id),
  ...(isIn ? [id] : []),
]

export function linkTask(records: Records, task: Row, staffId: string, isLinked: boolean): void {
  if (staffOf(task).includes(staffId) === isLinked) return
  records.save(task, task.version, { data: { ...task.data, staff_ids: changed(staffOf(task), staffId, isLinked) } })
}

export function bindStaff(records: Records, spaceId: string, staffIds: readonly string[]): void {
  const staff = records.list('staff')
  if (staffIds.some(id => !staff.some(member => member.id === id))) throw refusal(422, 'AI员工不存在，请重新选择')
  for (const member of staff) {
    const isBound = staffIds.includes(member.id)
    if (spacesOf(member).includes(spaceId) === isBound) continue
    const knowledge_ids = changed(spacesOf(member), spaceId, isBound)
    records.save(member, member.version, { data: { ...member.data, knowledge_ids } })
  }
}
