import type { Context, Mounted, Off, Plugin } from '#common/agent/context.ts'
import type {
  ApprovalPolicy,
  ContentPart,
  LogEvent,
  PermissionPreset,
  StreamFrame,
  TextPart,
} from '#common/agent/events.ts'
import type { RemoteMethods, SettingsRow } from '#common/agent/wire.ts'

/** What a plugin of the host finds: services by name, and events. */

/** A field of a tool's arguments. `required` stands on the field itself; the layer makes JSON Schema of it. */
export type Parameter = {
  type: 'string' | 'number' | 'integer' | 'boolean' | 'array' | 'object'
  description?: string
  required?: boolean
  enum?: readonly (string | number)[]
  items?: Parameter
  properties?: Record<string, Parameter>
  additionalProperties?: boolean
  minLength?: number
  maxLength?: number
  minItems?: number
  maxItems?: number
  minimum?: number
  maximum?: number
  pattern?: string
}

export type Session = {
  readonly id: string
  snapshotEvents(): readonly LogEvent[]
  /** What this session's calls carry to the cloud besides the model request. */
  requestHeader(): Record<string, string>
}

export type Agent = {
  readonly id: string
  readonly session: Session
  readonly running: boolean
  readonly options: { preset: string }
}

export type Execution = {
  signal: AbortSignal
  turn: number
  /** The prompts that this turn answers. */
  requestIds: readonly string[]
  /** Lets the page show that file. */
  grant(path: string): void
  agent: Agent
}

export type Tool<Arguments = Record<string, unknown>, Value = unknown> = {
  name: string
  /** What the user reads; the name without one. */
  label?: string
  description: string
  parameters: Record<string, Parameter>
  output?: { schema?: Parameter; render(args: Arguments, value: Value): ContentPart[] | string }
  /** A throw is an error result. */
  execute(args: Arguments, exec: Execution): Promise<Value> | Value
}

export type SkillCandidate = { id: string; name: string; description: string; folder?: string }
export type SkillProvider = {
  list(): Promise<SkillCandidate[]>
  get(candidate: SkillCandidate): Promise<{ content: string } | undefined>
  dispose?(): void
}
/** A provider tells it when its list changed. */
export type SkillControl = { changed(): void }

export type PresetRow =
  | { id: string; name: string; config?: unknown; disabled?: boolean }
  | { id: string; plugins: PresetRow[]; disabled?: boolean }
export type AgentPreset = {
  id: string
  name: string
  order: number
  description: string
  plugins: PresetRow[]
}

export type ModelDescription = {
  id: string
  name: string
  contextWindow: number
  maxTokens: number
  input: readonly ('text' | 'image')[]
  /** Usable by its id, but not offered. */
  hidden?: boolean
}
export type ModelProvider = {
  id: string
  name: string
  /** Asked at every call. */
  connection(): Promise<ModelConnection> | ModelConnection
  models(): readonly ModelDescription[]
}
export type ModelConnection = { baseURL: string; apiKey: string; maxTokens: number; platform: boolean }

export type PromptContext = { name: string; text: string }
export type Assembly = { contexts: PromptContext[] }
export type AssemblyInput = { signal: AbortSignal; agent: Agent; turn: number; requestIds: readonly string[] }

type Method<Name extends keyof RemoteMethods> = (
  request: RemoteMethods[Name][0],
  signal?: AbortSignal,
) => Promise<RemoteMethods[Name][1]>

export type HostServices = {
  tools: {
    // biome-ignore lint/suspicious/noExplicitAny: each tool knows its own arguments, checked by its parameters
    register(tool: Tool<any, any>): Off
    guard(agent: Agent, rule: (name: string, args: unknown) => string | undefined): Off
    /** In a preset's scope: no other tools, no skills, and the page neither offers the preset nor lists its sessions. */
    only(names: readonly string[]): Off
  }
  systemPrompt: { context(context: PromptContext & { order: number }): Off }
  skills: { registerProvider(make: (control: SkillControl) => SkillProvider): Off }
  agentPresets: { register(preset: AgentPreset): Off }
  permissionPresets: {
    readonly names: readonly PermissionPreset[]
    current(session: Session): PermissionPreset
    set(session: Session, preset: PermissionPreset): void
  }
  sessions: { list(): readonly Session[] }
  agents: { list(): readonly Agent[]; get(id: string): Agent | undefined }
  sessionQuery: {
    readSession(id: string): Promise<{ session: { agentPreset: string }; events: readonly LogEvent[] }>
  }
  sessionController: {
    create: Method<'session/create'>
    prompt: Method<'session/prompt'>
    cancel: Method<'session/cancel'>
    rename: Method<'session/rename'>
    list: Method<'session/list'>
    projections: Method<'session/projections'>
    page: Method<'session/page'>
  }
  workspaceController: {
    initializeDefault(signal?: AbortSignal): Promise<{ workspace: { workspaceId: string } }>
    add(path: string): Promise<{ workspaceId: string }>
    setPinned(sessionId: string, pinned: boolean): Promise<void>
    /** Refused while the conversation runs. */
    archive(sessionId: string): Promise<void>
  }
  workspaceRegistry: { readonly pinnedSessionIds: readonly string[]; readonly archivedSessionIds: readonly string[] }
  llm: {
    registerProvider(provider: ModelProvider): Off
    resolveModelInfo(
      provider: string,
      model: string,
      signal?: AbortSignal,
    ): Promise<{ inputModalities: readonly ('text' | 'image')[] }>
  }
  attachments: {
    saveImages(
      images: readonly { data: string; mediaType: string; name: string }[],
    ): Promise<{ path: string; mediaType: string; name: string }[]>
  }
  settings: {
    describe(): readonly SettingsRow[]
    update(ns: string, patch: Record<string, unknown>): Promise<void>
    /** Keeps the caller's own entry off the page's plugins tab. */
    configure(options: { auto: boolean }): void
  }
  credentials: {
    describe(ref: string): Promise<{ configured: boolean }>
    resolve(ref: string): Promise<string | undefined>
    set(ref: string, key: string): Promise<void>
  }
  loader: {
    readonly entries: readonly { options: { id: string; name: string; config?: unknown }; disabled: boolean }[]
  }
  webServer: {
    readonly port: number
    register(route: { kind: 'exact'; path: string; handler(request: Request): Response | Promise<Response> }): Off
  }
  connection: { authenticatedUrl(base: string): string }
  /** Remote methods of the program's own: see `TypertRemoteService`. */
  typert: {
    expose(namespace: string, methods: Record<string, (request: unknown) => unknown>): Off
  }
}

export type HostEvents = {
  /** Once a turn; what it gives is never logged. */
  'system-prompt/assemble': (
    assembly: Assembly,
    input: AssemblyInput,
    next: () => Promise<Assembly>,
  ) => Assembly | Promise<Assembly>
  /** Also when a session is loaded from the disk. */
  'session/created': (session: Session) => void
  /** Awaited before the agent's first turn. */
  'agent/created': (event: { agent: Agent }) => unknown
  'agent/disposed': (event: { agent: Agent }) => unknown
  'agent/assistant-stream': (event: { agent: Agent; frame: StreamFrame }) => void
}

export type HostContext = Context<HostServices, HostEvents>
export type HostPlugin<Config = unknown> = Plugin<HostServices, HostEvents, Config>

/** What `runProfile` leaves running. */
export type RunningProfile = { ctx: HostContext; shutdown(code: number): Promise<void> }

export type ProfileOptions = {
  environment: Record<string, string | undefined>
  profile: string
  patchFiles: readonly string[]
  args: readonly string[]
  /** Accepted for the form's sake: packages are never installed. */
  packageManager?: { command: string; args: readonly string[]; environment: Record<string, string> }
}

/** `vav/runtime.mjs` of the runtime folder. */
export type AgentRuntime = {
  prepareProfile(name: string, create: true, client: 'web'): Promise<{ dir: string }>
  runProfile(options: ProfileOptions): Promise<RunningProfile>
  loadLayeredEnv(name: string): Record<string, string | undefined>
  setApprovalPolicy(session: Session, policy: ApprovalPolicy): void
}

export type { ApprovalPolicy, ContentPart, LogEvent, Mounted, Off, PermissionPreset, StreamFrame, TextPart }
