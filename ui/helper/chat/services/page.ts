import { Context } from '#common/agent/context.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createStore } from '#ui/kit/store.ts'
import type {
  PageContext,
  PageEvents,
  PageServices,
  Result,
  SessionsState,
  Snapshot,
  WorkspacesState,
} from '../contract.ts'
import { fileAddress } from '../file-addresses.ts'
import { type ConversationsState, createConversations, isListed } from '../talk/conversations.ts'
import { createUnsent } from '../talk/unsent.ts'
import { createRemote, unreachable } from '../wire/remote.ts'
import { createDrafts } from './drafts.ts'
import { createSlotRegistry } from './slots.tsx'
import { createTrigger } from './trigger.ts'

type Texts = Parameters<PageServices['locale']['register']>[1]

/** The locale service. The page is always Chinese, though modules register both languages. */
function createLocale() {
  const texts = new Map<string, Texts>()
  const listeners = new Set<() => void>()
  const state = { language: 'zh' } as const
  const tell = () => {
    for (const listener of listeners) listener()
  }
  return (caller: PageContext): PageServices['locale'] => ({
    getSnapshot: () => state,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    register: (ns, both) =>
      caller.effect(() => {
        texts.set(ns, both)
        tell()
        return () => {
          if (texts.get(ns) === both) texts.delete(ns)
        }
      }),
    bind: ns => key => texts.get(ns)?.[state.language][key] ?? key,
  })
}

/** The theme service: sets modules' colour tokens as CSS variables, of which the page's styles use some. */
const createTheme =
  (root: HTMLElement) =>
  (caller: PageContext): PageServices['theme'] => ({
    overrideTokens: (_ns, tokens) =>
      caller.effect(() => {
        for (const [name, { light }] of Object.entries(tokens)) root.style.setProperty(name, light)
        return () => {
          for (const name of Object.keys(tokens)) root.style.removeProperty(name)
        }
      }),
  })

export type Page = ReturnType<typeof createPage>
export type OpenFile = { sessionId: string; path: string; name: string }
export type PanesState = {
  file: OpenFile | null
  /** On a narrow page: the list of conversations is open as a drawer. */
  list: boolean
  /** The open section of the settings, `''` for the first one; null while they are closed. */
  settings: string | null
}

/** A memoised selector: returns the same object until one of the selected parts has changed. */
function derived<Source, State>(
  store: { read(): Source; subscribe(listener: () => void): () => void },
  make: (source: Source) => State,
  parts: (source: Source) => readonly unknown[],
): Snapshot<State> {
  let known: { parts: readonly unknown[]; state: State } | null = null
  return {
    subscribe: store.subscribe,
    getSnapshot() {
      const now = parts(store.read())
      if (!known || now.some((part, at) => part !== known?.parts[at])) known = { parts: now, state: make(store.read()) }
      return known.state
    },
  }
}

const sessionsOf = ({ phase, rows, activeId }: ConversationsState): SessionsState => ({
  phase: phase === 'ready' ? 'ready' : 'loading',
  byId: Object.fromEntries(
    Object.values(rows).map(row => {
      const { sessionId, projections, running, blank, archived, updatedAt } = row
      const { agentPreset, title } = projections.values
      const shown = { retainedBy: { mainView: sessionId === activeId ? 1 : 0 }, listed: isListed(row) }
      return [sessionId, { projectionValues: { agentPreset, title }, running, blank, archived, updatedAt, ...shown }]
    }),
  ),
})

const workspacesOf = ({ phase, workspaces }: ConversationsState): WorkspacesState => ({
  phase: phase === 'ready' ? 'ready' : 'loading',
  items: workspaces,
})

declare global {
  /** Called by the main process before it ends the host: what is typed is saved with a short delay. */
  var morviaSaveDrafts: (() => Promise<void>) | undefined
}

/** Creates the page's state, and the services for its components and modules. */
export function createPage() {
  const remote = createRemote()
  // The origin of the program's window changes at each start.
  const unsent = createUnsent('morviaContext' in globalThis ? undefined : pageStorage)
  const drafts = createDrafts(remote, unsent)
  globalThis.morviaSaveDrafts = drafts.saveNow
  const conversations = createConversations(remote, unsent, drafts)
  const { store } = conversations
  const sessions = derived(store, sessionsOf, state => [state.phase, state.rows, state.activeId])
  const workspaces = derived(store, workspacesOf, state => [state.phase, state.workspaces])
  const binding = (sessionId: string) => (store.read().rows[sessionId] ? { sessionId } : undefined)
  const trigger = createTrigger(binding)
  const slots = createSlotRegistry()
  const panes = createStore<PanesState>({ file: null, list: false, settings: null })

  /** Loads what is at the address of a conversation's file. */
  async function readFile(address: string, options?: RequestInit): Promise<Result<{ data: Uint8Array<ArrayBuffer> }>> {
    try {
      const response = await fetch(address, options)
      if (response.ok) return { ok: true, value: { data: new Uint8Array(await response.arrayBuffer()) } }
      const isGone = response.status === 404
      const message = isGone ? '文件已不在原处，可能改了名或被删除' : '文件暂时读不到，请稍后重试'
      return { ok: false, error: { code: `http/${response.status}`, message } }
    } catch {
      return { ok: false, error: { code: unreachable, message: '连不上生意帮手，请稍后重试' } }
    }
  }

  const ctx = Context.root<PageServices, PageEvents>()
  const services: { [Name in keyof PageServices]: Parameters<typeof ctx.provide<Name>>[1] } = {
    slots: slots.service,
    locale: createLocale(),
    theme: createTheme(document.documentElement),
    sessions: () => ({ list: sessions, binding }),
    workspaces: () => ({ list: workspaces }),
    uiWorkspace: () => conversations.uiWorkspace,
    layout: () => ({ beginNavigation: conversations.beginNavigation }),
    conversation: () => ({ input: drafts.input }),
    inputTrigger: trigger.service,
    remote: () => ({
      async call(method, request, signal) {
        const result = await remote.call(method, request, { signal })
        // The plugin may be the one that offers an assistant.
        if (method === 'plugin/enable') conversations.readPresets().catch(() => {})
        return result
      },
      settings: {
        describe: () => remote.call('settings/describe', {}),
        update: (ns, value) => remote.call('settings/update', { ns, value }),
      },
      workspaceFiles: {
        readBytes: (sessionId, path, options) => readFile(fileAddress(sessionId, path), options),
      },
    }),
  }
  for (const name of Object.keys(services) as (keyof PageServices)[]) ctx.provide(name, services[name] as never)

  return {
    ctx,
    remote,
    conversations,
    sessions,
    drafts,
    trigger,
    slots,
    panes,
    readFile,
    openFile(sessionId: string, path: string, name: string) {
      panes.set({ file: { sessionId, path, name } })
    },
  }
}
