import type { ComponentType } from 'react'
import type { Context, Off } from '#common/agent/context.ts'
import type { ContentPart } from '#common/agent/events.ts'
import { builtIn } from '#common/agent/names.ts'
import type { RemoteFailure, RemoteMethods, SettingsRow } from '#common/agent/wire.ts'

/**
 * The plugin API of the helper's page: services by name, and slots for components.
 *
 * A module registers itself with `__ModuleLoader__.load({ id, factory(require) { … return exports } })`. `require`
 * returns the libraries below and other modules by id. The page calls `apply` of each module that no other has required;
 * a module that requires another installs it. The server's `modules.js` contains the modules of all enabled plugins.
 */

/** Libraries shared with the modules, so that none bundles React; `primitives` is ui/helper/chat/primitives.ts. */
export const libraryIds = {
  react: 'react',
  jsx: 'react/jsx-runtime',
  dom: 'react-dom',
  primitives: builtIn('vav-client-ui-primitives'),
} as const

/** The page's built-in modules, which another module may require and install itself. */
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
  /** Called by the module that has required this one. */
  install?(ctx: PageContext): unknown
}

/** An external store for React. `getSnapshot` returns the same object until something has changed. */
export type Snapshot<State> = { getSnapshot(): State; subscribe(listener: () => void): Off }

export type SessionEntry = {
  projectionValues: { agentPreset: string; title: string }
  /** `mainView` is above 0 for the open conversation. */
  retainedBy: { mainView: number }
  running: boolean
  blank: boolean
  /** Removed from the list by the user. */
  archived: boolean
  /** Whether the list shows it. */
  listed: boolean
  updatedAt: number
}
export type SessionsState = { phase: 'loading' | 'ready'; byId: Readonly<Record<string, SessionEntry>> }
export type WorkspacesState = { phase: 'loading' | 'ready'; items: readonly { workspaceId: string; name: string }[] }
export type UseSessions = <Value>(pick: (state: SessionsState) => Value) => Value

/** Identifies the conversation to which a composer belongs. */
export type SessionBinding = { readonly sessionId: string }

export type Result<Value> = { ok: true; value: Value } | { ok: false; error: RemoteFailure }

/** A suggestion of the composer after "/". */
export type Candidate = {
  /** Inserted into the message as `/<name>`. */
  name: string
  /** The displayed name; defaults to `name`. */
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
     * Shows a component in a slot until the returned function is called. A slot for a single component (and each key of
     * a keyed slot) shows the registration with the lowest `priority`, by default 0. Other slots show all, by `order`.
     */
    register<Name extends SlotName>(place: SlotPlace<Name>, component: ComponentType<SlotProps[Name]>): Off
    /** Calls back as soon as the slot exists. */
    inject(name: SlotName, callback: () => void): Off
  }
  sessions: { list: Snapshot<SessionsState>; binding(sessionId: string): SessionBinding | undefined }
  workspaces: { list: Snapshot<WorkspacesState> }
  /** A shared mutable object: a module may replace `startSession`, and the page's buttons then call the replacement. */
  uiWorkspace: {
    openSession(sessionId: string): void
    /** Starts a new conversation in the workspace. */
    openWorkspace(workspaceId: string): void
    startSession(workspaceId: string, options?: { agentPreset?: string }): Promise<string>
  }
  /** Cancels the restoring of the last conversation, as the caller is about to open one. */
  layout: { beginNavigation(): void }
  conversation: {
    input: {
      /**
       * Puts a text into a conversation's composer without sending it. `preserved`: an existing draft was kept;
       * `blocked`: not possible yet, retry later.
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
    /** The conversation of the composer that contains this element. */
    sessionOf(context: Element): SessionBinding | undefined
  }
  locale: Snapshot<{ language: 'zh' | 'en' }> & {
    register(ns: string, texts: { zh: Texts; en: Texts }): Off
    /** Translates a key to the current language; returns the key itself if there is no text. */
    bind(ns: string): (key: string) => string
  }
  theme: { overrideTokens(ns: string, tokens: Record<`--${string}`, { light: string; dark: string }>): Off }
}

/** No events so far: changes are announced by the stores. */
export type PageEvents = Record<never, never>
export type PageContext = Context<PageServices, PageEvents>

/** A tool call that is streaming in or running, and one with its result. */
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
  /** Opens the details of the call. */
  inspect?: () => void
}

export type PluginRow = {
  moduleName: string
  enabled?: boolean
  meta: { title?: PluginText; description?: PluginText }
}
/** A single text, or one for each language. */
export type PluginText = string | { zh?: string; en?: string }
export type PluginList = {
  entries: PluginRow[]
  agentPresets?: { id: string; rows: PluginRow[] }[]
}

type Brand = { size?: number }
type InConversation = { sessionId: string; useSessions: UseSessions }
/**
 * `contentId` is `vav-resource://file/session/<id>/<path>` with percent-encoded segments; parse it as a string, since
 * older web views can't parse this scheme. `close` closes the surrounding pane or menu.
 */
type FileTab = { tab: { contentId: string }; close(): void }
type FileDocument = { sessionId: string; absolutePath: string }

/** The slots with the props of their components. */
export type SlotProps = {
  'sidebar.brand.mark': Brand
  'sidebar.brand.name': Brand
  'conversation.hero.brand.mark': Brand
  'conversation.hero.options': InConversation
  'conversation.session.header.actions': InConversation
  /** Keyed by the tool's name. */
  'tool.call.toolview': ToolViewProps
  'settings.section': { close(): void }
  /** On a blank conversation: settings required before the first question. Renders nothing once they are made. */
  'settings.onboarding': { close(): void }
  'settings.plugins.tab': { close(): void; list?(): Promise<PluginList> }
  /** The body of the file pane, keyed by `documentPreviewKey`. */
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
  /** In a keyed slot: the tool or kind of tab. */
  key?: string
  order?: number
  priority?: number
  /** The label of the component's entry, for example in the settings' navigation. */
  label?: string
  /** Additional props for the component, evaluated at each render. */
  inject?: () => Partial<SlotProps[Name]>
}

/** The globals defined by the page's inline script (first.ts). */
export type PageGlobals = {
  __ModuleLoader__: {
    entries: Map<string, ModuleEntry>
    load(entry: ModuleEntry): void
    /** Loads one of the page's scripts; `hasRun` says whether it has been executed. */
    loadScript(name: string, hasRun: () => boolean): Promise<void>
    /** Returns the exports of a library or module; defined once the page's main script has run. */
    require?(id: string): unknown
  }
}

/** The globals defined by the desktop's bridge script; none of them exists on the phone. */
export type DesktopGlobals = {
  __VAV_DIRECTORY_PICKER__?: { pick(): Promise<string | null> }
  morviaContext?: { open(): Promise<unknown> }
  /** Requests from the program to open a conversation; a new listener immediately gets the last one. */
  morviaConversation?: { onOpen(listener: (request: OpenRequest) => void): Off }
  /** Opens the content calendar in the program's window. */
  morviaCompanion?: { open(input: { view: 'calendar'; topicId?: string; batchId?: string }): Promise<unknown> }
}

/** A request to open a conversation with the helper or the mentor, optionally with a question for its composer. */
export type OpenRequest = {
  mode: 'helper' | 'mentor'
  /** Deduplicates requests that are delivered twice. */
  deliveryId: string
  sessionId?: string
  prompt?: string
  /** Opens exactly this conversation, not the last one with the mentor. */
  forceSession?: boolean
}
