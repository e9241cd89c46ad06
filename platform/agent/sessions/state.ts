import type {
  ApprovalPolicy,
  Interaction,
  LogEntry,
  LogEvent,
  PermissionPreset,
  TurnReason,
  UserMessage,
} from '#common/agent/events.ts'

/** A session's state, reduced from its log event by event: when it is loaded and with every append. */
export type SessionState = {
  preset: string
  workspaceId: string
  title: string
  /** Null until one is chosen or the first message comes: the permission that is set for new ones holds till then. */
  permission: PermissionPreset | null
  policy: ApprovalPolicy
  /** The number of the latest turn. */
  turn: number
  open: boolean
  /** Prompts that wait for their turn. */
  inbox: UserMessage[]
  requestIds: Set<string>
  /** Tool calls without a result. */
  calls: Map<string, { begun: boolean }>
  interactions: Map<string, Interaction>
  updatedAt: number
}

export const emptyState = (): SessionState => ({
  preset: 'standard',
  workspaceId: 'default',
  title: '',
  permission: null,
  policy: 'ask',
  turn: 0,
  open: false,
  inbox: [],
  requestIds: new Set(),
  calls: new Map(),
  interactions: new Map(),
  updatedAt: 0,
})

const requestIdOf = ({ source }: UserMessage) => (source.kind === 'user' ? [source.rpcId] : [])

export function fold(state: SessionState, event: LogEvent): void {
  switch (event.type) {
    case 'agent-preset/selected':
      state.preset = event.data.agentPreset
      state.workspaceId = event.data.workspaceId ?? state.workspaceId
      state.updatedAt ||= event.time
      break
    case 'permission/preset':
      state.permission = event.data.preset
      break
    case 'approval/policy':
      state.policy = event.data.policy
      break
    case 'session/title':
      state.title = event.data.title
      break
    case 'agent/inbox/spliced':
      state.inbox.push(...event.data.inserted)
      for (const id of event.data.inserted.flatMap(requestIdOf)) state.requestIds.add(id)
      state.updatedAt = event.time
      break
    case 'turn/start':
      state.turn = event.data.turn
      state.open = true
      break
    case 'user/message':
      state.inbox = state.inbox.filter(({ id }) => id !== event.data.id)
      for (const id of requestIdOf(event.data)) state.requestIds.add(id)
      break
    case 'assistant/message':
      for (const block of event.data.message.content)
        if (block.type === 'tool-call') state.calls.set(block.id, { begun: false })
      break
    case 'tool/call':
      state.calls.set(event.data.callId, { begun: true })
      break
    case 'tool/result':
      state.calls.delete(event.data.message.toolCallId)
      break
    case 'interaction/asked':
      state.interactions.set(event.data.id, event.data)
      break
    case 'interaction/answered':
      state.interactions.delete(event.data.id)
      break
    case 'turn/end':
      state.open = false
      state.updatedAt = event.time
      break
  }
}

/** The reason of a turn that was running when the host stopped: it has failed, and isn't retried. */
export const HOST_STOPPED: TurnReason = {
  kind: 'error',
  error: {
    message: '程序关闭或退出登录时中断了，这次没有完成，也不会自动重新生成。',
    code: 'HOST_STOPPED',
  },
}

const UNKNOWN_OUTCOME = '结果未知：这一步执行到一半时对话中断了，它可能已经生效。请先查询结果，不要重复下单或重新提交。'
const NEVER_BEGUN = '没有执行：对话在这一步之前中断了。'

/** The log entries that start a turn for these prompts. */
export const opening = (state: SessionState, messages: readonly UserMessage[], turn = state.turn + 1): LogEntry[] => [
  { type: 'turn/start', data: { turn } },
  ...messages.map((data): LogEntry => ({ type: 'user/message', data })),
]

/**
 * The log entries that end the running turn. Every open tool call gets a result, since models refuse a history without
 * one. The prompts in `abandoned` get a turn that ends for the same reason; a new turn is started for those in `next`.
 *
 * They are appended together: a prompt that was still queued behind another turn's failure would take it for its own.
 */
export function closing(
  state: SessionState,
  reason: TurnReason,
  { abandoned = [], next = [] }: { abandoned?: readonly UserMessage[]; next?: readonly UserMessage[] } = {},
): LogEntry[] {
  const entries: LogEntry[] = []
  let { turn } = state
  if (state.open) {
    for (const id of state.interactions.keys())
      entries.push({ type: 'interaction/answered', data: { id, answer: { kind: 'dropped' } } })
    for (const [toolCallId, { begun }] of state.calls) {
      const text = begun ? UNKNOWN_OUTCOME : NEVER_BEGUN
      entries.push({
        type: 'tool/result',
        data: { message: { toolCallId, isError: true, content: [{ type: 'text', text }] } },
      })
    }
    entries.push({ type: 'turn/end', data: { turn, reason } })
  }
  if (abandoned.length) entries.push(...opening(state, abandoned, ++turn), { type: 'turn/end', data: { turn, reason } })
  if (next.length) entries.push(...opening(state, next, ++turn))
  return entries
}
