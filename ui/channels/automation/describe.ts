/*
 * Sums up a flow in short Chinese texts: one sentence for its trigger and actions, and two
 * versions of its scope. The two functions for stored data accept partial records and fill the
 * gaps with defaults, while the one for the open flow needs complete data.
 */
import type { AutomationFlowData, AutomationResources } from '#common/channels/flows/records.ts'
import { AUTOMATION_NODE_LABELS, UNLIMITED } from '#common/channels/flows/vocabularies.ts'
import { withoutNulls } from '#common/cloud/answers/shapes.ts'

type Stored = Partial<AutomationFlowData>

const labels: Readonly<Record<string, string>> = AUTOMATION_NODE_LABELS

/** A flow's trigger and actions in one line. */
export function describeAutomationFlow(
  data: Stored,
  resources: Pick<AutomationResources, 'triggers'> | undefined,
): string {
  // Nulls have to go first, since a destructuring default replaces undefined but not null.
  const { trigger, nodes = [] } = withoutNulls(data)
  const [first] = nodes
  // If the flow opens with an if step, its yes branch alone is named and counted; steps after it
  // don't show.
  const actions = first?.type === 'if' ? first.yes : nodes
  const [action] = actions
  const when = `当${resources?.triggers[trigger?.event ?? ''] ?? '触发'}时`
  const condition = trigger?.mode === 'custom' || first?.type === 'if' ? '，如果满足指定条件' : ''
  if (!action) return `${when}${condition}，无动作`
  // The count includes the action already named, so three actions read as the first one plus 等 3
  // 个动作.
  const more = actions.length > 1 ? `等 ${actions.length} 个动作` : ''
  return `${when}${condition}，执行${labels[action.type] ?? '执行动作'}${more}`
}

/** A flow's channels, times and limits for the list. */
export function describeAutomationScope(data: Stored): string {
  const { channel_ids = [], schedule = [], execution_limit = UNLIMITED } = withoutNulls(data)
  const [byChannel, byTime] = [channel_ids.length > 0, schedule.length > 0]
  const everywhere = byTime ? '指定时间生效' : '所有渠道生效'
  const scope = byChannel ? (byTime ? '指定时间、渠道生效' : '指定渠道生效') : everywhere
  return execution_limit === UNLIMITED ? scope : `${scope} · 生效 ${execution_limit} 次`
}

/** The same for the open flow, including missing selections. */
export function scopeSummary({ execution_limit, channel_scope, channel_ids, schedule }: AutomationFlowData): string {
  // Without channels, a selected scope asks for a choice, and any other scope reads as unlimited.
  const missing = channel_scope === 'selected' ? '请选择渠道' : '不限制'
  return [
    '生效范围',
    `生效次数 ${execution_limit}次`,
    `按渠道限制 ${channel_ids.length > 0 ? `${channel_ids.length}个渠道` : missing}`,
    `按时间限制 ${schedule.length > 0 ? '指定时间' : '不限制'}`,
  ].join('\u3000')
}
