import type { ComponentType } from 'react'
import type { Context, Off } from '#common/agent/context.ts'
import type { ContentPart } from '#common/agent/events.ts'
import { builtIn } from '#common/agent/names.ts'
import type { RemoteFailure, RemoteMethods, SettingsRow } from '#common/agent/wire.ts'

/**
 * What a module of the helper's page finds: services by name, and slots for its components.
 *
 * A module registers itself with `__ModuleLoader__.load({ id, factory(require) { … return exports } })`. `require` gives
 * the libraries below and other modules by their id. The page calls `apply` of every module that no other has required;
 * who requires a module installs it. The server answers `modules.js` with the modules of all enabled plugins, one after
 * the other.
 */

/** Shared with the modules, so that no module brings a React of its own; `primitives` is ui/helper/chat/primitives.ts. */
export const libraryIds = {
  react: 'react',
  jsx: 'react/jsx-runtime',
  dom: 'react-dom',
  primitives: builtIn('vav-client-ui-primitives'),
} as const

/** The page's own three modules, which others may install in their own way. */
export const ownModuleIds = {
  skill: builtIn('vav-client-ui-skill'),
  models: builtIn('vav-client-ui-settings-models'),
  inventory: builtIn('vav-client-ui-settings-plugin-inventory'),
} as const

export type ModuleEntry = { id: string; factory(require: (id: string) => unknown): PageModule }
export type PageModule = {
  /** Services that must exist before `apply` runs. */
  inject?: readonly (keyof PageServices & string)[]
  apply?(ctx: PageContext): unknown
  /** For modules that are only installed by another. */
  install?(ctx: PageContext): unknown
}

/** A value outside the components that tells of its changes. The same object until something changed. */
export type Snapshot<State> = { getSnapshot(): State; subscribe(listener: () => void): Off }

export type SessionEntry = {
  projectionValues: { agentPreset: string; title: string }
  /** `mainView` is above 0 for the conversation that is shown. */
  retainedBy: { mainView: number }
  running: boolean
  blank: boolean
  /** The user has taken it off the list. */
  archived: boolean
}
export type SessionsState = { phase: 'loading' | 'ready'; byId: Readonly<Record<string, SessionEntry>> }
export type WorkspacesState = { phase: 'loading' | 'ready'; items: readonly { workspaceId: string; name: string }[] }
export type UseSessions = <Value>(pick: (state: SessionsState) => Value) => Value

/** A conversation as the composer knows it. */
export type SessionBinding = { readonly sessionId: string }

export type Result<Value> = { ok: true; value: Value } | { ok: false; error: RemoteFailure }

/** What the composer offers after "/". */
export type Candidate = {
  /** Stands in the message as `/<name>`. */
  name: string
  /** What the user reads, the name without one. */
  label?: string
  description?: string
}
export type CandidateSource = {
  candidates(
    session: SessionBinding,
    request: { query: string; signal: AbortSignal },
  ): Promise<Candidate[]> | Candidate[]
}

type Texts = Record<string, string>

export type PageServices = {
  slots: {
    /**
     * Shows a component in a slot until `off`. Slots for one thing (and each key of a keyed slot) show the registration
     * with the lowest `priority`, 0 without one; the others show all, by `order`.
     */
    register<Name extends SlotName>(place: SlotPlace<Name>, component: ComponentType<SlotProps[Name]>): Off
    /** Calls back once the slot exists. */
    inject(name: SlotName, callback: () => void): Off
  }
  sessions: { list: Snapshot<SessionsState>; binding(sessionId: string): SessionBinding | undefined }
  workspaces: { list: Snapshot<WorkspacesState> }
  /** One object for all: a module may put another `startSession` in place, and the page's buttons look it up each time. */
  uiWorkspace: {
    openSession(sessionId: string): void
    /** A new conversation there. */
    openWorkspace(workspaceId: string): void
    startSession(workspaceId: string, options?: { agentPreset?: string }): Promise<string>
  }
  /** Ends the restoring of the last conversation: the caller decides what is shown. */
  layout: { beginNavigation(): void }
  conversation: {
    input: {
      /**
       * Puts a text into a conversation's composer, not sent. `preserved`: a draft was there and stayed; `blocked`: not
       * possible yet, ask again.
       */
      requestDraftInitialization(
        binding: SessionBinding,
        request: { prompt: string; clearPreviousDraft: boolean },
      ): 'applied' | 'preserved' | 'blocked'
    }
  }
  remote: {
    settings: {
      describe(): Promise<Result<{ namespaces: SettingsRow[] }>>
      update(ns: string, value: Record<string, unknown>): Promise<Result<object>>
    }
    workspaceFiles: {
      readBytes(
        sessionId: string,
        path: string,
        options?: { signal?: AbortSignal },
      ): Promise<Result<{ data: Uint8Array }>>
    }
    call<Name extends keyof RemoteMethods>(
      method: Name,
      request: RemoteMethods[Name][0],
      signal?: AbortSignal,
    ): Promise<Result<RemoteMethods[Name][1]>>
  }
  inputTrigger: {
    registerSource(source: CandidateSource): Off
    /** The conversation that a composer's element belongs to. */
    sessionOf(context: Element): SessionBinding | undefined
  }
  locale: Snapshot<{ language: 'zh' | 'en' }> & {
    register(ns: string, texts: { zh: Texts; en: Texts }): Off
    /** The text of a key in the present language; the key itself where there is none. */
    bind(ns: string): (key: string) => string
  }
  theme: { overrideTokens(ns: string, tokens: Record<`--${string}`, { light: string; dark: string }>): Off }
}

/** Nothing is announced by event so far: stores tell of their changes. */
export type PageEvents = Record<never, never>
export type PageContext = Context<PageServices, PageEvents>

/** A call that is being written or runs, and one that has its result. */
type LiveToolBlock = { kind: 'live'; name: string; label: string; argsRaw: string }
type SettledToolBlock = {
  kind: 'settled'
  call: { name: string; label: string; argsRaw: string }
  isError: boolean
  content: readonly ContentPart[]
}
export type ToolViewProps = {
  phase: 'preparing' | 'running' | 'result'
  block: LiveToolBlock | SettledToolBlock
  /** Opens the call's details. */
  inspect?: () => void
}

export type PluginRow = {
  moduleName: string
  enabled?: boolean
  meta: { title?: PluginText; description?: PluginText }
}
/** Plain, or by language. */
export type PluginText = string | { zh?: string; en?: string }
export type PluginList = {
  entries: PluginRow[]
  agentPresets?: { id: string; rows: PluginRow[] }[]
}

type Brand = { size?: number }
type InConversation = { sessionId: string; useSessions: UseSessions }
/**
 * `contentId` is `vav-resource://file/session/<id>/<path>`, each piece percent-encoded: read it as text. `close` closes
 * what the component stands in: the pane, or its menu.
 */
type FileTab = { tab: { contentId: string }; close(): void }
type FileDocument = { sessionId: string; absolutePath: string }

/** The slots, and what their components get. */
export type SlotProps = {
  'sidebar.brand.mark': Brand
  'sidebar.brand.name': Brand
  'conversation.hero.brand.mark': Brand
  'conversation.hero.options': InConversation
  'conversation.session.header.actions': InConversation
  /** By the tool's name. */
  'tool.call.toolview': ToolViewProps
  'settings.section': { close(): void }
  /** On a blank conversation, for what must be set before the first question; draws nothing once it is. */
  'settings.onboarding': { close(): void }
  'settings.plugins.tab': { close(): void; list?(): Promise<PluginList> }
  /** The body of the file pane, by `documentPreviewKey`. */
  'sidebar.right.pane.tab': FileTab
  'sidebar.right.tab.menu.item': FileTab
  'sidebar.right.tab.document.actions': FileDocument
  'sidebar.right.tab.document.unpreviewable': FileDocument
}
export type SlotName = keyof SlotProps

export const documentPreviewKey = builtIn('vav-client-ui-sidebar-documentpreview')

export type SlotPlace<Name extends SlotName = SlotName> = {
  name: Name
  id?: string
  /** Which tool or kind of tab a keyed slot's component is for. */
  key?: string
  order?: number
  priority?: number
  /** What the user reads where the component has an entry of its own, as a section of the settings has. */
  label?: string
  /** More properties for the component; asked once at each showing. */
  inject?: () => Partial<SlotProps[Name]>
}

/** Globals of the page's first script. */
export type PageGlobals = {
  __ModuleLoader__: {
    entries: Map<string, ModuleEntry>
    load(entry: ModuleEntry): void
    /** Runs one of the page's own scripts; `hasRun` tells whether it is there by now. */
    loadScript(name: string, hasRun: () => boolean): Promise<void>
    /** The exports of a library or module; there once the page's script has run. */
    require?(id: string): unknown
  }
}

/** Globals of the desktop's bridge script; none of them exists on the phone. */
export type DesktopGlobals = {
  __VAV_DIRECTORY_PICKER__?: { pick(): Promise<string | null> }
  morviaContext?: { open(): Promise<unknown> }
  /** What the program wants to be opened; a new listener hears the last wish at once. */
  morviaConversation?: { onOpen(listener: (wish: OpenWish) => void): Off }
  /** Opens the content calendar in the program's window. */
  morviaCompanion?: { open(input: { view: 'calendar'; topicId?: string; batchId?: string }): Promise<unknown> }
}

/** A conversation with the helper, or one with the mentor, perhaps with a question for its composer. */
export type OpenWish = {
  mode: 'helper' | 'mentor'
  /** Each wish has its own: the same may come again. */
  deliveryId: string
  sessionId?: string
  prompt?: string
  /** This very conversation, not the last one with the mentor. */
  forceSession?: boolean
}
