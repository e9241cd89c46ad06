import type { Context, Mounted, Off, Plugin } from '#common/agent/context.ts'
import type {
  ApprovalPolicy,
  ContentPart,
  Interaction,
  InteractionAnswer,
  LogData,
  LogEvent,
  PermissionPreset,
  StreamFrame,
  TextPart,
} from '#common/agent/events.ts'
import type { Parameter } from '#common/agent/parameter.ts'
import type { RemoteMethods, SettingsRow } from '#common/agent/wire.ts'
import type { PublicNetwork } from '#platform/node/index.ts'

/** The services and events that the host offers its plugins. */

export type { Parameter }

export type Session = {
  readonly id: string
  /** The folder that this conversation works in: an absolute path. */
  readonly workspace: string
  snapshotEvents(): readonly LogEvent[]
  /** Which model answers at the moment. */
  requestHeader(): { config: ModelChoice }
}
export type ModelChoice = { provider: string; model: string }

export type Agent = {
  readonly id: string
  readonly session: Session
  readonly running: boolean
  readonly options: ModelChoice & { preset: string }
}

export type Execution = {
  signal: AbortSignal
  turn: number
  /** The prompts that this turn answers. */
  requestIds: readonly string[]
  /** Lets the page show this file. `presented` makes a card of it in the conversation. */
  grant(path: string, options?: { name?: string; presented?: boolean }): void
  /** Logs what the model knows of a file from now on. */
  know(file: Omit<LogData['file/known'], 'callId'>): void
  /** The calls after this one in the same answer aren't run; the model gets the reason as their result. */
  dropRest(reason: string): void
  agent: Agent
  callId: string
}

export type Tool<Arguments = Record<string, unknown>, Value = unknown> = {
  name: string
  /** What the user reads while the tool runs; it may depend on the arguments. `name` when absent. */
  label?: string | ((args: Record<string, unknown>) => string)
  description: string
  parameters: Record<string, Parameter>
  output?: { schema?: Parameter; render(args: Arguments, value: Value): ContentPart[] | string }
  /** The model gets an exception as an error result. */
  execute(args: Arguments, exec: Execution): Promise<Value> | Value
}
/** Keeps the types of a tool's arguments and answer together. */
export const defineTool = <Arguments, Value>(tool: Tool<Arguments, Value>): Tool<Arguments, Value> => tool

export type SkillCandidate = { id: string; name: string; description: string; folder?: string }
export type SkillProvider = {
  list(): Promise<SkillCandidate[]>
  get(candidate: SkillCandidate): Promise<{ content: string } | undefined>
  dispose?(): void
}
/** With this a provider reports that its list has changed. */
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
  /** Asked for before every turn, so that changed settings count at once. */
  connection(): Promise<ModelConnection> | ModelConnection
  models(): readonly ModelDescription[]
}
export type ModelConnection = { baseURL: string; apiKey: string; maxTokens: number; platform: boolean }

export type WebSource = { title: string; url: string; age?: string }
export type WebAnswer = { text: string; sources: WebSource[] }

/** An interaction without the ids that the runtime gives it. */
export type Question = Interaction extends infer One
  ? One extends Interaction
    ? Omit<One, 'id' | 'callId'>
    : never
  : never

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
    /**
     * Restricts a preset to these tools, without skills. The page neither offers it nor lists its sessions. Which web
     * pages its agents may open is left to the preset's own `guard`.
     */
    only(names: readonly string[]): Off
    /** What the agents of a preset are offered. */
    list(preset: string): readonly Tool[]
    /** Whether a preset has been restricted by `only`. */
    limited(preset: string): boolean
  }
  systemPrompt: { context(context: PromptContext & { order: number }): Off }
  skills: {
    registerProvider(make: (control: SkillControl) => SkillProvider): Off
    /** What the agents of a preset may load. */
    list(preset: string): Promise<SkillCandidate[]>
    load(preset: string, id: string): Promise<{ content: string; folder?: string } | undefined>
  }
  /** The search behind `web_search`; its provider asks for its settings at every call. */
  webSearch: { search(query: string, signal: AbortSignal): Promise<WebAnswer> }
  /** The network of `web_fetch`, which tests replace; absent, it is the system's. */
  publicNetwork: PublicNetwork
  agentPresets: { register(preset: AgentPreset): Off }
  permissionPresets: {
    readonly names: readonly PermissionPreset[]
    current(session: Session): PermissionPreset
    set(session: Session, preset: PermissionPreset): void
    /**
     * Whether the user finds the conversation in his list. One that he doesn't may only read and answer: its question
     * may hold strangers' texts, and what they have it do would go unseen.
     */
    isListed(session: Session): boolean
    /** Whether the user may be asked: `never` in every conversation that isn't listed. */
    policy(session: Session): ApprovalPolicy
  }
  /** Asks the user in the middle of a turn. Resolves to `dropped` when the turn ends first. */
  interactions: { ask(exec: Execution, question: Question): Promise<InteractionAnswer> }
  environment: {
    /** The folder of the account's data. */
    readonly home: string
    /** The folder of the runtime's own modules. */
    readonly runtime: string
    readonly variables: Readonly<Record<string, string | undefined>>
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
    /** Refused while the conversation is being answered. */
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
    /** Limits the model calls of this process, searches included, to 4 at a time; further ones are queued. */
    inTurn<T>(signal: AbortSignal | undefined, call: () => Promise<T>): Promise<T>
  }
  attachments: {
    saveImages(
      images: readonly { data: Uint8Array; mediaType: string; name: string }[],
    ): Promise<{ path: string; mediaType: string; name: string }[]>
  }
  settings: {
    describe(): readonly SettingsRow[]
    update(ns: string, patch: Record<string, unknown>): Promise<void>
    /** `auto: false` hides the caller's own entry on the page's plugins tab. */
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
  /**
   * Adds remote methods `<namespace>/<method>`, called with the request's arguments. The program's plugins use
   * `TypertRemoteService` for it; built-ins expose their part of `RemoteMethods` here (`session/attach`, `skill/list`).
   */
  typert: {
    expose(namespace: string, methods: Record<string, (request: unknown) => unknown>): Off
  }
}

export type HostEvents = {
  /** Adds texts to the system prompt, once a turn. They are never written into the log. */
  'system-prompt/assemble': (
    assembly: Assembly,
    input: AssemblyInput,
    next: () => Promise<Assembly>,
  ) => Assembly | Promise<Assembly>
  /** Emitted for new sessions and for those loaded from the disk. */
  'session/created': (session: Session) => void
  /** Awaited before the agent's first turn. */
  'agent/created': (event: { agent: Agent }) => unknown
  'agent/disposed': (event: { agent: Agent }) => unknown
  'agent/assistant-stream': (event: { agent: Agent; frame: StreamFrame }) => void
}

export type HostContext = Context<HostServices, HostEvents>
export type HostPlugin<Config = unknown> = Plugin<HostServices, HostEvents, Config>

export type RunningProfile = { ctx: HostContext; shutdown(code: number): Promise<void> }

export type ProfileOptions = {
  environment: Record<string, string | undefined>
  profile: string
  patchFiles: readonly string[]
  args: readonly string[]
  /** Accepted for compatibility and ignored: packages are never installed. */
  packageManager?: { command: string; args: readonly string[]; environment: Record<string, string> }
}

/**
 * `plugin.json` of a package folder, `profiles/<profile>/packages/<name>`. Paths are relative to that folder. Beside it
 * lie `locale/zh.json` and `locale/en.json` with `{meta: {title, description}}`.
 */
export type PackageManifest = {
  name: string
  version: string
  description?: string
  /** `.` is the host's module, `./client` the text that registers the page's modules; both are self-contained. */
  exports: Record<string, string>
  vav: {
    /** The file with the entries that the package adds to a profile that names it among its bundles. */
    bundle?: { patch: string }
    client?: { platform: 'web'; inject: readonly string[]; external: readonly string[] }
  }
}

/** `profiles/<profile>/profile.json`. Writers keep fields that they don't know. */
export type ProfileManifest = {
  dependencies?: Record<string, string>
  vav?: { profile?: { bundles?: string[] } }
}

/**
 * `vav/runtime.mjs` of the runtime folder. Beside it lie `vav/page/index.html` with its one script and one sheet, and
 * `vav/modules/<short name>.js`, the page modules of the built-in packages.
 */
export type AgentRuntime = {
  /** The runtime's own copy of a built-in plugin, whatever the profile has put in its place. */
  builtInPlugin(name: string): HostPlugin
  prepareProfile(name: string, create: true, client: 'web'): Promise<{ dir: string }>
  runProfile(options: ProfileOptions): Promise<RunningProfile>
  loadLayeredEnv(name: string): Record<string, string | undefined>
  setApprovalPolicy(session: Session, policy: ApprovalPolicy): void
}

export type { ApprovalPolicy, ContentPart, LogEvent, Mounted, Off, PermissionPreset, StreamFrame, TextPart }
