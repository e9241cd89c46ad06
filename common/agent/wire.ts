import type { FileOrImage } from './draft.ts'
import type {
  ApprovalPolicy,
  ContentPart,
  InteractionAnswer,
  LogEvent,
  PermissionPreset,
  StreamFrame,
} from './events.ts'

/** The protocol between the agent runtime and its page or other callers in the program. */

/** POST api/<method> */
export type RemoteRequest = { type: 'client-request'; rpcId: string; method: string; payload: { args: unknown } }
export type RemoteFailure = { code: string; message: string; details?: unknown }
export type RemoteAnswer = { result: { ok: true; value: unknown } | { ok: false; error: RemoteFailure } }

type SessionValues = {
  agentPreset: string
  title: string
  /** Prompts that wait in the queue. Always empty in the list of sessions. */
  inbox: { 'next-turn': unknown[]; 'next-step': unknown[] }
}
export type SessionRow = {
  sessionId: string
  updatedAt: number
  running: boolean
  /** The helper waits for the user's approval or answer. */
  waiting: boolean
  /** There are no messages yet. */
  blank: boolean
  /** How the unsent message of a blank conversation begins: `''` for a skill alone, missing if nothing is typed. */
  draft?: string
  workspaceId: string
  /** The newest part of the conversation couldn't be written to disk yet. Writing is retried. */
  unsaved?: true
  pinned: boolean
  archived: boolean
  projections: { values: SessionValues }
}

export type SessionPage = { records: { event: LogEvent }[]; hasMore: boolean }

export type PresetInfo = { id: string; name: string; description: string; order: number }
type SkillInfo = { id: string; name: string; description: string }
export type ModelInfo = { provider: string; id: string; name: string }
export type SettingsRow = {
  ns: string
  id: string
  label: string
  value: Record<string, unknown>
  fields: Record<string, { type: string; label?: string; enum?: readonly unknown[]; hidden?: boolean }>
}

/**
 * The remote methods by name, with their arguments and answers. `args` is `{request}`, but `session/list` takes
 * `{_request: {}}` and `workspace/initializeDefault` takes `{}`.
 */
export type RemoteMethods = {
  'session/list': [object, { items: SessionRow[] }]
  'session/projections': [{ sessionId: string }, { values: SessionValues; asOfSeq: number } | null]
  'session/page': [
    {
      address: { kind: 'session'; sessionId: string }
      throughSeq: number
      beforeSeq?: number
      maxMessages: number
    },
    SessionPage,
  ]
  'session/create': [
    { sessionId: string; workspaceId: string; agentPreset?: string },
    { sessionId: string; agentPreset: string },
  ]
  'session/prompt': [
    { sessionId: string; requestId: string; mode: 'queue'; content: ContentPart[]; clientTimeZone: string },
    { accepted: true },
  ]
  'session/cancel': [{ sessionId: string }, object]
  'session/answer': [{ sessionId: string; id: string; answer: InteractionAnswer }, object]
  'session/draft': [{ sessionId: string; draft?: string }, { draft: string }]
  /** The same `requestId` again gets the file that is already stored. */
  'session/attach': [
    { sessionId: string; requestId?: string; name: string; mediaType: string; data: string },
    FileOrImage,
  ]
  'session/permission': [
    { sessionId: string; preset?: PermissionPreset },
    { preset: PermissionPreset; policy: ApprovalPolicy },
  ]
  'session/rename': [{ sessionId: string; title: string }, { title: string }]
  'session/pin': [{ sessionId: string; pinned: boolean }, object]
  'session/archive': [{ sessionId: string }, object]
  /** Where the conversation's files are. */
  'session/folder': [{ sessionId: string }, { path: string }]
  'workspace/initializeDefault': [object, { workspace: { workspaceId: string } }]
  'workspace/list': [object, { items: { workspaceId: string; name: string }[] }]
  'workspace/add': [{ path: string }, { workspaceId: string }]
  'preset/list': [object, { items: PresetInfo[] }]
  'skill/list': [{ sessionId: string }, { items: SkillInfo[] }]
  'settings/describe': [object, { namespaces: SettingsRow[] }]
  'settings/update': [{ ns: string; value: Record<string, unknown> }, object]
  'model/list': [object, { items: ModelInfo[] }]
  'credential/describe': [{ ref: string }, { configured: boolean }]
  'credential/set': [{ ref: string; key: string }, { configured: boolean }]
  'plugin/list': [
    object,
    {
      entries: { moduleName: string; enabled: boolean; meta: { title: string; description: string } }[]
      agentPresets: { id: string; rows: { id: string; name: string; disabled: boolean }[] }[]
    },
  ]
  'plugin/enable': [{ moduleName: string; enabled: boolean }, object]
  /** The page's state that survives a restart, such as the open session and the width of its panes. */
  'page/state': [{ state?: Record<string, unknown> }, { state: Record<string, unknown> }]
}

/**
 * GET modules.js: the page modules of all enabled plugins in one script. Their contract is ui/helper/chat/contract.ts.
 */
export const pageModulesFile = 'modules.js'

/**
 * GET files/<sessionId>/<path>: a file of the conversation; with this at the end only a text that changes with every write
 * of it. It replaces an ETag, as the relay to a phone passes on no headers.
 */
export const markOnly = '?mark'

/** Socket api/remote.mux. Flow control: the next list of items is sent only after the `ack` for the last one. */
export type SocketUp = { watch: string; afterSeq: number } | { unwatch: string } | { ack: number }
export type SocketItem =
  | { kind: 'row'; row: SessionRow }
  | { kind: 'gone'; sessionId: string }
  | { kind: 'event'; sessionId: string; event: LogEvent }
  | { kind: 'frame'; sessionId: string; frame: StreamFrame }
export type SocketDown = { id: number; items: SocketItem[] }
