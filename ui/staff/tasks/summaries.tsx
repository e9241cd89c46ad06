/*
 * Turns a stored task into short texts and badges for table cells and the detail sheet. The
 * summary components read the data through `taskDataOf`; coded actions, scopes and message types
 * become labels through `labelIn`. `messageSummary` condenses the message for both the action cell
 * and the sheet. Missing optional values lead to a fallback, such as a count of 0 or the first
 * label, and not to an error.
 */
import { CirclePause, Send } from 'lucide-react'
import { taskDataOf } from '#common/staff/stored.ts'
import type { SmartTask, SmartTaskData } from '#common/staff/tasks.ts'
import { TASK_ACTIONS, TASK_LEAD_SCOPES, TASK_MESSAGE_TYPES, TASK_SCOPES } from '#ui/staff/shared/vocabularies.ts'
import './tasks.css'

/** Short descriptions of a task for tables. */

type TaskProps = { task: SmartTask }

/** With more keywords, the cell shows only two lines of them. */
const MAX_UNCUT = 6

export function SmartTaskTriggerSummary({ task }: TaskProps) {
  const data = taskDataOf(task)
  switch (data.trigger) {
    case 'note_card':
      return <Trigger badge="小红书笔记卡" text={`${data.note_cards?.length ?? 0}条笔记卡`} />
    case 'image':
      // The description counts only with the scope "description". With another scope, or if it is
      // empty, the text is "所有图片".
      return (
        <Trigger badge="图片" text={(data.image_scope === 'description' && data.image_description) || '所有图片'} />
      )
    case 'intent':
      return <Trigger badge="意图" text={data.intent_description} />
    case 'event':
      return <Trigger badge="事件" />
    // Also takes triggers that no case names, and shows them as keywords; a missing list counts as
    // empty.
    default: {
      const { keywords = [] } = data
      // With 6 keywords `undefined` leaves the attribute out; with 7 it is set and "共7个" follows.
      // The tooltip lists them all in both cases.
      const areMany = keywords.length > MAX_UNCUT
      return (
        <div className="task-summary">
          <span className="badge">关键字</span>
          <ul className="task-keywords" data-many={areMany || undefined} title={keywords.join('、')}>
            {keywords.map(keyword => (
              <li key={keyword} className="cut">
                {keyword}
              </li>
            ))}
          </ul>
          {areMany && <small className="quiet">共{keywords.length}个</small>}
        </div>
      )
    }
  }
}

/**
 * Without a text, as for events or an empty intent, only the badge remains.
 */
const Trigger = ({ badge, text }: { badge: string; text?: string }) => (
  <div className="task-summary">
    <span className="badge">{badge}</span>
    {text && (
      <p className="few-lines" title={text}>
        {text}
      </p>
    )}
  </div>
)

/** The label of a value. Unknown values get the first label. */
export const labelIn = (labels: readonly (readonly [value: string, label: string])[], value: string | undefined) =>
  (labels.find(([each]) => each === value) ?? labels[0])?.[1] ?? ''

/** The contents of a message in one line. */
export function messageSummary({ message_type, output_cards = [], text = '' }: Partial<SmartTaskData>): string {
  if (message_type === 'image') return '[图片]'
  // Three cards give the label of the type followed by " · 3条"; without `output_cards` the count
  // is 0.
  if (message_type === 'note_card' || message_type === 'contact_card')
    return `${labelIn(TASK_MESSAGE_TYPES, message_type)} · ${output_cards.length}条`
  return text
}

export function SmartTaskActionSummary({ task }: TaskProps) {
  const data = taskDataOf(task)
  // A pausing task sends no message, so the cell ends after its label.
  const pauses = data.action === 'pause'
  return (
    <div className="task-summary">
      <span className="beside">
        {pauses ? <CirclePause className="icon" /> : <Send className="icon" />}
        {labelIn(TASK_ACTIONS, data.action)}
      </span>
      {!pauses && (
        <p className="few-lines quiet" title={data.text}>
          {messageSummary(data)}
        </p>
      )}
    </div>
  )
}

export function SmartTaskLimitSummary({ task }: TaskProps) {
  const data = taskDataOf(task)
  return (
    <div className="task-limits">
      <span className="badge">{labelIn(TASK_SCOPES, data.scope)}</span>
      <span className="badge">{labelIn(TASK_LEAD_SCOPES, data.lead_scope)}</span>
    </div>
  )
}
