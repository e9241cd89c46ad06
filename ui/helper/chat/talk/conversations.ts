import { MENTOR_PRESET } from '#common/agent/names.ts'
import type { PresetInfo, RemoteMethods, SessionRow, SocketItem } from '#common/agent/wire.ts'
import { messageOf } from '#common/failure.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { createStore } from '#ui/kit/store.ts'
import type { PageServices, WorkspacesState } from '../contract.ts'
import type { Drafts } from '../services/drafts.ts'
import { type Remote, randomId } from '../wire/remote.ts'
import { createSocket } from '../wire/socket.ts'
import { createTalk, type Talk } from './talk.ts'
import type { Unsent } from './unsent.ts'

export type Conversations = ReturnType<typeof createConversations>
export type ConversationsState = {
  phase: 'loading' | 'ready' | 'failed'
  failure: string
  /** All conversations by id, including blank and archived ones. */
  rows: Readonly<Record<string, SessionRow>>
  /** The working folders, the default one first. */
  workspaces: WorkspacesState['items']
  presets: readonly PresetInfo[]
  activeId: string | null
  connected: boolean
}

/** Size of the LRU cache of loaded conversations, which open without delay. */
const keptTalks = 6

const ownPrefix = 'session-'
/**
 * Whether a conversation was created by this page. Those of the phone and of the program's services have other ids and
 * are found by their preset, which must not be changed.
 */
export const isOwnConversation = (sessionId: string) => sessionId.startsWith(ownPrefix)

/** Whether the list shows a conversation: one with messages or something typed, or that the user has named or pinned. */
export const isListed = ({ archived, blank, draft, pinned, projections }: SessionRow) =>
  !archived && (!blank || draft !== undefined || pinned || projections.values.title !== '')

/** Whether a loaded conversation shows no message, also none that is on its way. */
export const isEmptyTalk = ({ store }: Talk) => {
  const { phase, items } = store.read()
  return phase === 'ready' && items.length === 0
}

/** The account's conversations, and which one is open. */
export function createConversations(remote: Remote, unsent: Unsent, drafts: Drafts) {
  const store = createStore<ConversationsState>({
    phase: 'loading',
    failure: '',
    rows: {},
    workspaces: [],
    presets: [],
    activeId: null,
    connected: true,
  })
  const talks = new Map<string, Talk>()
  /** Cancel counter: a conversation that is still being created is only opened if the user has made no later choice. */
  let choices = 0

  /** A conversation whose first prompt hasn't arrived is blank only to the host. */
  const withUnsent = (row: SessionRow): SessionRow =>
    row.blank && unsent.of(row.sessionId).length > 0 ? { ...row, blank: false } : row

  function take(items: readonly SocketItem[]) {
    const rows: Record<string, SessionRow> = { ...store.read().rows }
    const perTalk = new Map<string, SocketItem[]>()
    let rowsChanged = false
    for (const item of items) {
      if (item.kind === 'row') rows[item.row.sessionId] = withUnsent(item.row)
      else if (item.kind === 'gone') delete rows[item.sessionId]
      else perTalk.set(item.sessionId, [...(perTalk.get(item.sessionId) ?? []), item])
      rowsChanged ||= item.kind === 'row' || item.kind === 'gone'
    }
    if (rowsChanged) store.set({ rows })
    for (const [id, news] of perTalk) talks.get(id)?.take(news)
  }

  async function readRows() {
    const [{ items }] = await Promise.all([remote.ask('session/list', {}), unsent.ready])
    store.set({ rows: Object.fromEntries(items.map(row => [row.sessionId, withUnsent(row)])) })
    // The host learns what an earlier page couldn't save: until then the list doesn't show it.
    for (const { sessionId, blank } of items) if (blank && unsent.typed(sessionId)) drafts.of(sessionId)
  }

  const watch = (talk: Talk | undefined) => {
    if (talk?.store.read().phase === 'ready') socket.watch(talk.sessionId, talk.lastSeq())
  }
  const activeTalk = () => talks.get(store.read().activeId ?? '')

  let lost = false
  const socket = createSocket({
    onOpen() {
      store.set({ connected: true })
      drafts.connected()
      watch(activeTalk())
      // Reloads the list, whose changes during the interruption were missed.
      if (lost) readRows().catch(() => {})
      lost = false
    },
    onLost() {
      lost = true
      store.set({ connected: false })
    },
    onItems: take,
  })

  const rereadDraft = () => void drafts.readAgain(store.read().activeId ?? '')
  addEventListener('focus', rereadDraft)
  // A window keeps the focus while its user types on the phone beside it, and a phone's page may be shown without it.
  addEventListener('pointerdown', ({ target }) => target instanceof HTMLTextAreaElement && rereadDraft())

  async function loadedTalk(sessionId: string, anew = false): Promise<Talk> {
    const known = talks.get(sessionId)
    const isBlank = () => store.read().rows[sessionId]?.blank === true
    const talk = known ?? createTalk(sessionId, { remote, unsent, drafts, isBlank })
    talks.delete(sessionId)
    talks.set(sessionId, talk)
    for (const [id, kept] of talks) {
      if (talks.size <= keptTalks) break
      // Only a loaded conversation notices that its draft was sent on another device.
      const isShown = id === sessionId || id === store.read().activeId
      if (!isShown && !kept.hasUnsent() && drafts.isEmpty(id)) talks.delete(id)
    }
    if (anew || talk.store.read().phase !== 'ready') await talk.load()
    return talk
  }

  /** Loads a conversation and subscribes to its events; also used to retry a failed load. */
  async function openTalk(sessionId: string) {
    const talk = await loadedTalk(sessionId)
    if (store.read().activeId === sessionId) watch(talk)
  }

  function open(sessionId: string) {
    choices++
    void drafts.readAgain(sessionId)
    const { activeId } = store.read()
    if (activeId === sessionId) return
    if (activeId) socket.unwatch(activeId)
    void openTalk(sessionId)
    store.set({ activeId: sessionId })
    void remote.call('page/state', { state: { sessionId } })
  }

  /** Creates a conversation, or changes the assistant and the folder of one without messages. */
  async function create({ sessionId, workspaceId, agentPreset }: RemoteMethods['session/create'][0]) {
    const created = await remote.ask('session/create', { sessionId, workspaceId, agentPreset })
    const { rows } = store.read()
    const row = rows[sessionId] ?? blankRow(sessionId)
    const values = { ...row.projections.values, agentPreset: created.agentPreset }
    store.set({ rows: { ...rows, [sessionId]: { ...row, workspaceId, projections: { values } } } })
  }

  /** Starts a conversation. An empty one of the same folder is used again, if it is for the mentor, too, or neither is. */
  async function start(workspaceId: string, { agentPreset }: { agentPreset?: string } = {}): Promise<string> {
    const choice = ++choices
    const blank = Object.values(store.read().rows).filter(
      row =>
        isOwnConversation(row.sessionId) &&
        !row.archived &&
        !isListed(row) &&
        row.workspaceId === workspaceId &&
        (row.projections.values.agentPreset === MENTOR_PRESET) === (agentPreset === MENTOR_PRESET),
    )
    const { activeId } = store.read()
    // Other logs are loaded anew: only the open conversation receives events, such as a permission set on the phone.
    const loaded = await Promise.all(blank.map(({ sessionId }) => loadedTalk(sessionId, sessionId !== activeId)))
    // The host learns a moment later what is sent and typed.
    const empty = loaded.find(talk => isEmptyTalk(talk) && !talk.hasOwnPermission() && drafts.isEmpty(talk.sessionId))
    const sessionId = empty?.sessionId ?? `${ownPrefix}${randomId()}`
    await create({ sessionId, workspaceId, agentPreset })
    if (choice === choices) open(sessionId)
    return sessionId
  }

  /** The shared service. Modules may replace its functions, so the page itself starts conversations through it, too. */
  const uiWorkspace: PageServices['uiWorkspace'] = {
    openSession: open,
    openWorkspace: workspaceId => void uiWorkspace.startSession(workspaceId).catch(toastFailure),
    startSession: start,
  }

  async function readPresets() {
    const { items } = await remote.ask('preset/list', {})
    store.set({ presets: items })
  }

  async function begin() {
    const [workspace] = store.read().workspaces
    if (workspace) await uiWorkspace.startSession(workspace.workspaceId)
  }

  return {
    store,
    uiWorkspace,
    open,
    openTalk,
    begin,
    readPresets,
    beginNavigation() {
      choices++
    },
    talkOf: (sessionId: string) => talks.get(sessionId),

    async load() {
      store.set({ phase: 'loading', failure: '' })
      try {
        const [{ workspace }, { state }] = await Promise.all([
          remote.ask('workspace/initializeDefault', {}),
          remote.ask('page/state', {}),
          readPresets(),
          readRows(),
        ])
        const { items } = await remote.ask('workspace/list', {})
        store.set({ phase: 'ready', workspaces: items })
        // Lets listeners of the store run first, as one may open another conversation.
        await Promise.resolve()
        if (choices) return
        const last = store.read().rows[String(state.sessionId)]
        if (last && !last.archived) open(last.sessionId)
        else await uiWorkspace.startSession(workspace.workspaceId)
      } catch (failure) {
        // Lets the next attempt restore the last conversation.
        if (!store.read().activeId) choices = 0
        store.set({ phase: 'failed', failure: messageOf(failure) })
      }
    },

    /** Changes the assistant or the folder of a conversation without messages. What is typed there stays. */
    async change(sessionId: string, part: { workspaceId: string } | { agentPreset: string }) {
      const row = store.read().rows[sessionId]
      const agentPreset = row?.projections.values.agentPreset
      if (row) await create({ sessionId, workspaceId: row.workspaceId, agentPreset, ...part })
    },
    async addFolder(path: string) {
      const { workspaceId } = await remote.ask('workspace/add', { path })
      const { items } = await remote.ask('workspace/list', {})
      store.set({ workspaces: items })
      return workspaceId
    },
    async rename(sessionId: string, title: string) {
      await remote.ask('session/rename', { sessionId, title })
    },
    pin: (sessionId: string, pinned: boolean) => remote.ask('session/pin', { sessionId, pinned }),
    /** The folder with a conversation's files; empty if its log can't be read. */
    folderOf: (sessionId: string) =>
      remote.ask('session/folder', { sessionId }).then(
        ({ path }) => path,
        () => '',
      ),
    /** Archives a conversation; its files stay on the disk. */
    async remove(sessionId: string) {
      await remote.ask('session/archive', { sessionId })
      const { [sessionId]: _, ...rows } = store.read().rows
      talks.delete(sessionId)
      for (const { requestId } of unsent.of(sessionId)) unsent.remove(sessionId, requestId)
      store.set({ rows })
      if (store.read().activeId === sessionId) await begin()
    },
  }
}

const blankRow = (sessionId: string): SessionRow => ({
  sessionId,
  updatedAt: Date.now(),
  running: false,
  waiting: false,
  blank: true,
  workspaceId: '',
  pinned: false,
  archived: false,
  projections: { values: { agentPreset: '', title: '', inbox: { 'next-turn': [], 'next-step': [] } } },
})
