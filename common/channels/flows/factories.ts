/*
 * Builds flows, triggers, conditions and nodes with their starting values. `newAutomationNode`
 * picks a factory from `fresh` by type, and that table reuses the exported factories where they
 * exist. Empty texts and lists mark what hasn't been filled in yet.
 */
import type {
  AssignNode,
  AutomationCondition,
  AutomationConditionGroup,
  AutomationFlowData,
  AutomationNode,
  AutomationNodeType,
  AutomationTrigger,
  ConditionValue,
  IfNode,
  NodeOf,
  SendNode,
  WaitNode,
} from './records.ts'
import { MESSAGE_FIELD, UNLIMITED } from './vocabularies.ts'

/** Factories for the parts of a flow. Each call creates new objects, so flows never share state. */

export const newNodeId = () => crypto.randomUUID()

/**
 * Starts disabled and without an event; `newTrigger` supplies a trigger once an event is known.
 */
export const newAutomationFlow = (): AutomationFlowData => ({
  enabled: false,
  execution_limit: UNLIMITED,
  channel_ids: [],
  schedule: [],
  trigger: { event: '', first_only: null, mode: '' },
  nodes: [],
})

/**
 * Keeps `value` without copying it, so a list passed in stays shared with the caller.
 */
export const automationCondition = (field: string, op: string, value: ConditionValue): AutomationCondition => ({
  field,
  op,
  value,
})

/**
 * With `withItem`, the group starts with one condition that compares the message with an empty
 * text; otherwise it has none.
 */
export const newConditionGroup = (withItem = false): AutomationConditionGroup => ({
  mode: 'any',
  items: withItem ? [automationCondition(MESSAGE_FIELD, 'eq', '')] : [],
})

/** A trigger with the defaults of its event. Settings of another event are dropped. */
export const newTrigger = (event: string): AutomationTrigger => ({
  ...(event === 'customer_message'
    ? { event, first_only: null, mode: '' as const }
    : { event, first_only: false, mode: 'any' as const }),
  ...(event === 'agent_no_reply' && { timeout_seconds: 0, frequency: '' as const }),
  ...(event === 'customer_no_reply' && { timeout_seconds: 0, sender: 'agent' as const }),
})

/** Filters by the account that a conversation comes from. No account is selected yet. */
export const dialogSourceCondition = (op = 'contain') => automationCondition('dialog_source', op, [])

export const sendTextNode = (text = ''): SendNode => ({
  id: newNodeId(),
  type: 'send',
  message_type: 'text',
  text,
  skip_spoken: false,
  skip_closed: false,
})

export const waitNode = (seconds = 5): WaitNode => ({ id: newNodeId(), type: 'wait', mode: 'duration', seconds })

/**
 * `items` and `yes` are stored as passed, so give each node its own arrays. The `no` branch starts
 * empty.
 */
export const ifNode = (
  items: AutomationCondition[],
  yes: AutomationNode[],
  mode: AutomationConditionGroup['mode'] = 'any',
): IfNode => ({ id: newNodeId(), type: 'if', conditions: { mode, items }, yes, no: [] })

/** An empty policy has to be chosen by the user. */
export const assignNode = (
  scope: AssignNode['scope'] = 'unassigned',
  policy: AssignNode['policy'] = '',
): AssignNode => ({ id: newNodeId(), type: 'assign', scope, member_ids: [], policy, offline: 'skip' })

/**
 * The mapped type demands an entry for each node type, returning exactly that node. Entries are
 * functions because a stored object would repeat its id in every flow.
 */
const fresh: { [Type in AutomationNodeType]: () => NodeOf<Type> } = {
  if: () => ifNode([], []),
  wait: () => waitNode(),
  send: () => sendTextNode(),
  assign: () => assignNode('unassigned', 'round_robin'),
  end: () => ({ id: newNodeId(), type: 'end' }),
  tag: () => ({ id: newNodeId(), type: 'tag', tag_ids: [] }),
  ai: () => ({ id: newNodeId(), type: 'ai', staff_id: '' }),
  xhs_reply: () => ({
    id: newNodeId(),
    type: 'xhs_reply',
    message_type: 'text',
    reply_mode: 'specified',
    text: '',
    knowledge_ids: [],
  }),
  video_reply: () => ({ id: newNodeId(), type: 'video_reply', message_type: 'text', text: '' }),
  video_interact: () => ({ id: newNodeId(), type: 'video_interact', like: false, heart: false }),
}

/**
 * The result type follows the argument: `'wait'` gives a `WaitNode` of 5 seconds.
 */
export const newAutomationNode = <Type extends AutomationNodeType>(type: Type): NodeOf<Type> => fresh[type]()
