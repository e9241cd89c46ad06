/** A session's log, one record per line, and the stream of a model's answer. */

export type TextPart = { type: 'text'; text: string }
/**
 * A picture in the workspace's attachments, which the runtime loads for the model. Paths are absolute or relative to
 * the conversation's workspace, and use `/`.
 */
export type ImagePart = { type: 'image'; path: string; mediaType: string; name?: string }
export type FilePart = { type: 'file'; path: string; name: string; mediaType?: string }
export type ContentPart = TextPart | ImagePart | FilePart

export type ToolCallBlock = { type: 'tool-call'; id: string; name: string; arguments: string }
export type AnswerBlock = TextPart | ToolCallBlock

/** `user`: a person or a service of the program, with its request id. `runtime`: added by the agent runtime itself. */
type MessageSource = { kind: 'user'; rpcId: string } | { kind: 'runtime'; reason: string }
export type UserMessage = { id: string; content: ContentPart[]; source: MessageSource }

export type ApprovalPolicy = 'ask' | 'never'
export const permissionPresets = ['read-only', 'workspace-write', 'auto', 'full-access'] as const
export type PermissionPreset = (typeof permissionPresets)[number]

export type TurnReason = {
  kind: 'completed' | 'interrupted' | 'max-tokens' | 'error'
  error?: { message: string; code?: string }
}

/** What the helper asks the user during a turn. */
export type Interaction =
  | { kind: 'approval'; id: string; callId: string; purpose: string; detail: string }
  | {
      kind: 'question'
      id: string
      callId: string
      question: string
      choices: { label: string; description?: string }[]
      multiple: boolean
    }
export type InteractionAnswer =
  | { kind: 'approval'; allow: boolean }
  | { kind: 'question'; choices: string[]; text?: string }
  /** The turn ended before an answer came. */
  | { kind: 'dropped' }

/** Some of a file's lines, the first being 1. */
export type Lines = { from: number; to: number; of: number }

export type LogData = {
  'agent-preset/selected': { agentPreset: string; workspaceId?: string }
  'permission/preset': { preset: PermissionPreset }
  'approval/policy': { policy: ApprovalPolicy }
  'agent/inbox/spliced': { inserted: UserMessage[] }
  'turn/start': { turn: number }
  'turn/end': { turn: number; reason: TurnReason }
  'user/message': UserMessage
  'assistant/message': { interrupted: boolean; message: { id: string; content: AnswerBlock[] } }
  'tool/call': { name: string; label: string; callId: string; arguments: string }
  'tool/result': { message: { toolCallId: string; isError: boolean; content: ContentPart[] } }
  'interaction/asked': Interaction
  'interaction/answered': { id: string; answer: InteractionAnswer }
  'file/granted': { path: string; name: string; callId?: string; presented?: boolean }
  /**
   * What the model knows of a file, as long as its bytes have this digest: `lines` after reading them, otherwise all
   * that it has written. After a change it knows as much as it did of the file with the digest `was`.
   */
  'file/known': { path: string; digest: string; callId: string; lines?: Lines; was?: string }
  'session/title': { title: string }
  'session/compacted': { throughSeq: number; summary: string }
}

export type LogType = keyof LogData
export type LogEntry = { [Type in LogType]: { type: Type; data: LogData[Type] } }[LogType]
export type LogEvent = { [Type in LogType]: { type: Type; seq: number; time: number; data: LogData[Type] } }[LogType]

export type StreamChunk =
  | { type: 'text-delta'; text: string }
  | { type: 'tool-call-delta'; index: number; id: string; name?: string; argumentsDelta: string }

/**
 * One attempt of the model at an answer. `revision` increases with every frame, and `index` counts its chunks from 0.
 */
export type StreamFrame = { attemptId: string; revision: number } & (
  | { type: 'start' }
  | { type: 'chunk'; index: number; chunk: StreamChunk }
  | { type: 'end'; outcome: { kind: 'completed' | 'abandoned' } }
)
