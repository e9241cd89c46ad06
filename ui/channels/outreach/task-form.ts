import {
  defaultMassAudience,
  type MassAudience,
  type MassSendTask,
  type OutreachRecord,
} from '#common/channels/outreach.ts'
import { searchedText, withoutControls } from '#common/checks.ts'

/** The form of a task. Text and media are optional blocks; null if they aren't added. */
export type TaskForm = {
  name: string
  audience: MassAudience
  text: string | null
  media: string[] | null
}

export const newTask = (): TaskForm => ({ name: '', audience: defaultMassAudience(), text: null, media: null })

export function taskCopyOf({ name, data }: OutreachRecord): TaskForm {
  const blank = defaultMassAudience()
  const { text, media_ids = [] } = data
  const audience = {
    channel_ids: data.channel_ids ?? blank.channel_ids,
    selection: data.selection ?? blank.selection,
    condition_mode: data.condition_mode ?? blank.condition_mode,
    conditions: data.conditions ?? blank.conditions,
    customer_ids: data.customer_ids ?? blank.customer_ids,
  }
  return {
    name: `${name} 副本`,
    audience: structuredClone(audience),
    text: text || null,
    media: media_ids.length > 0 ? [...media_ids] : null,
  }
}

/** The words of a condition. "等于" and "不等于" compare whole names, to which invisible characters may belong. */
const wordsOf = (op: string, value: string) => (op.endsWith('contain') ? searchedText(value) : withoutControls(value))

/** The audience as it is sent, with the conditions' words cleaned: "不包含" "张伟 " would exclude no customer. */
export const sentAudience = (audience: MassAudience): MassAudience => ({
  ...audience,
  conditions: audience.conditions.map(condition =>
    typeof condition.value === 'string' ? { ...condition, value: wordsOf(condition.op, condition.value) } : condition,
  ),
})

export const taskDataOf = ({ audience, text, media }: TaskForm): MassSendTask => ({
  ...sentAudience(audience),
  text: text ?? '',
  media_ids: media ?? [],
})
