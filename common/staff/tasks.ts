import type { ConsoleRecord } from '../console/records.ts'
import type { AiStaff } from './records.ts'

/** A rule that staff apply while they answer: when a message fits, send something or pause. */

type TaskTrigger = 'keyword' | 'intent' | 'note_card' | 'image' | 'event'
type TaskMessageType = 'text' | 'image' | 'note_card' | 'contact_card'
/** A card of a channel account; both empty while nothing is chosen. */
export type TaskCardRef = { channel_id: string; card_id: string }

export type SmartTaskData = {
  trigger: TaskTrigger
  keywords: string[]
  intent_type?: string
  intent_description?: string
  image_scope?: 'all' | 'description'
  image_description?: string
  note_cards: TaskCardRef[]
  output_cards: TaskCardRef[]
  action: 'message' | 'pause'
  message_type: TaskMessageType
  text: string
  asset_id?: string
  /** Sent after the message. */
  advice_text: string
  scope: 'all' | 'partial'
  channel_ids: string[]
  /** Customers who have left a way to reach them, those who haven't, or both. */
  lead_scope: 'all' | 'known' | 'unknown'
  staff_ids: string[]
  /** A custom task belongs to one staff member; any number can take a public one from the library. */
  type: 'custom' | 'public'
  /** On when absent. */
  enabled?: boolean
}
/** As stored: any field may be missing. */
export type SmartTask = ConsoleRecord<Partial<SmartTaskData>>

const holds = (ids: unknown, id: string) => Array.isArray(ids) && ids.includes(id)

/** Either side may know of the link. */
export const isTaskLinkedToStaff = (task: Pick<SmartTask, 'id' | 'data'>, staff: Pick<AiStaff, 'id' | 'data'>) =>
  holds(task.data.staff_ids, staff.id) || holds(staff.data.task_ids, task.id)
