import type { ConsoleRecord } from '../console/records.ts'
import type { AiStaff } from './records.ts'

/** A rule for AI staff: if a message matches, send something or pause. */

type TaskTrigger = 'keyword' | 'intent' | 'note_card' | 'image' | 'event'
type TaskMessageType = 'text' | 'image' | 'note_card' | 'contact_card'
/** A card of a channel account. Empty ids: nothing is selected yet. */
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
  /** By whether the customer has left contact details. */
  lead_scope: 'all' | 'known' | 'unknown'
  staff_ids: string[]
  /** A custom task belongs to one staff member. A public one can be used by several. */
  type: 'custom' | 'public'
  /** Default: true. */
  enabled?: boolean
}
/** As stored: any field may be missing. */
export type SmartTask = ConsoleRecord<Partial<SmartTaskData>>

const holds = (ids: unknown, id: string) => Array.isArray(ids) && ids.includes(id)

/** The link may be stored on either side. */
export const isTaskLinkedToStaff = (task: Pick<SmartTask, 'id' | 'data'>, staff: Pick<AiStaff, 'id' | 'data'>) =>
  holds(task.data.staff_ids, staff.id) || holds(staff.data.task_ids, task.id)
