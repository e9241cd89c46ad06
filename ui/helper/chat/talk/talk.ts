import type { ContentPart, InteractionAnswer, LogEvent } from '#common/agent/events.ts'
import type { SocketItem } from '#common/agent/wire.ts'
import { messageOf } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { createStore } from '#ui/kit/store.ts'
import { loadMarkdown } from '../markdown/library.ts'
import { type Remote, randomId } from '../wire/remote.ts'
import { type Attempt, withFrame } from './attempt.ts'
import type { Item, Sending } from './item.ts'
import { itemsOf, keepSame } from './items.ts'
import { foldLog } from './logged.ts'

export type Talk = ReturnType<typeof createTalk>
type TalkState = {
  phase: 'loading' | 'ready' | 'failed'
  failure: string
  items: readonly Item[]
  running: boolean
  hasOlder: boolean
  loadingOlder: boolean
  /** Known while the beginning of the log is there. */
  workspaceId: string
}

/** Entries of the log that are fetched at once; a turn has a handful or many. */
const atOnce = 120
/** Beyond every number that a log can reach. */
const newest = 1e12

function workspaceOf(events: readonly LogEvent[]): string {
  const selected = events.find(({ type }) => type === 'agent-preset/selected')
  return (selected?.type === 'agent-preset/selected' && selected.data.workspaceId) || 'default'
}

/** One conversation as the page knows it: the newest part of its log, what streams in, and prompts on their way. */
export function createTalk(sessionId: string, remote: Remote, isBlank: () => boolean) {
  const store = createStore<TalkState>({
    phase: 'loading',
    failure: '',
    items: [],
    running: false,
    hasOlder: false,
    loadingOlder: false,
    workspaceId: 'default',
  })
  let events: readonly LogEvent[] = []
  let attempt: Attempt | null = null
  let sending: readonly Sending[] = []
  const shownAs = new Map<string, string>()
  /** Pieces of an answer come far more often than entries of the log. */
  let folded = { events, logged: foldLog(events, shownAs) }

  const show = (more: Partial<TalkState> = {}) => {
    if (folded.events !== events) folded = { events, logged: foldLog(events, shownAs) }
    const items = keepSame(store.read().items, itemsOf(folded.logged, attempt, sending))
    store.set({ ...more, items, running: folded.logged.turn !== null })
  }
  const lastSeq = () => events.at(-1)?.seq ?? 0

  function add(event: LogEvent) {
    if (event.seq <= lastSeq()) return
    events = [...events, event]
    if (event.type === 'assistant/message' && attempt) {
      shownAs.set(event.data.message.id, attempt.id)
      attempt = null
    }
    if (event.type === 'turn/end') attempt = null
  }

  async function page(beforeSeq?: number) {
    return await remote.ask('session/page', {
      address: { kind: 'session', sessionId },
      throughSeq: newest,
      beforeSeq,
      maxMessages: atOnce,
    })
  }

  let loading: Promise<void> | null = null
  /** Whoever asks meanwhile waits for the same: a second answer could take back what has been told since. */
  const load = () => {
    loading ??= read().finally(() => {
      loading = null
    })
    return loading
  }

  async function read() {
    store.set({ phase: 'loading', failure: '' })
    try {
      // An answer that is drawn later than the rest would push it away.
      const [{ records, hasMore }] = await Promise.all([page(), isBlank() || loadMarkdown()])
      events = records.map(({ event }) => event)
      show({ phase: 'ready', hasOlder: hasMore, workspaceId: workspaceOf(events) })
    } catch (failure) {
      store.set({ phase: 'failed', failure: messageOf(failure) })
    }
  }

  async function loadOlder() {
    const first = events[0]
    const { hasOlder, loadingOlder } = store.read()
    if (!first || !hasOlder || loadingOlder) return
    store.set({ loadingOlder: true })
    try {
      const { records, hasMore } = await page(first.seq)
      events = [...records.map(({ event }) => event).filter(({ seq }) => seq < first.seq), ...events]
      show({ loadingOlder: false, hasOlder: hasMore })
    } catch {
      // The place is in sight still; it is tried again a little later.
      await pause(2000)
      store.set({ loadingOlder: false })
    }
  }

  const setSending = (requestId: string, next: Sending | null) => {
    sending = next
      ? sending.map(each => (each.requestId === requestId ? next : each))
      : sending.filter(each => each.requestId !== requestId)
    show()
  }

  /** The host knows a request by its id and takes it once. */
  async function deliver(entry: Sending): Promise<boolean> {
    const { requestId, content } = entry
    const clientTimeZone = Intl.DateTimeFormat().resolvedOptions().timeZone
    const request = { sessionId, requestId, mode: 'queue' as const, content: [...content], clientTimeZone }
    const result = await remote.insist('session/prompt', request)
    if (!result.ok) setSending(requestId, { ...entry, failure: result.error.message })
    return result.ok
  }

  return {
    sessionId,
    store,
    lastSeq,
    load,
    loadOlder,

    /** What the socket brought for this conversation, drawn once. */
    take(items: readonly SocketItem[]) {
      if (store.read().phase !== 'ready') return
      for (const item of items) {
        if (item.kind === 'event') add(item.event)
        else if (item.kind === 'frame') attempt = withFrame(attempt, item.frame)
      }
      show()
    },

    /** Shows the prompt at once. True when the host has it on its disk. */
    async send(content: readonly ContentPart[], requestId = randomId()): Promise<boolean> {
      void loadMarkdown()
      const entry = { requestId, content }
      sending = [...sending, entry]
      show()
      return await deliver(entry)
    },
    /** Under the same id, so that the host takes it once even if the first try reached it. */
    async retry(requestId: string) {
      const entry = sending.find(each => each.requestId === requestId)
      if (!entry) return
      const again = { ...entry, failure: undefined }
      setSending(requestId, again)
      await deliver(again)
    },
    /** Whether it holds words that the host doesn't have. */
    hasUnsent: () => sending.some(({ requestId }) => !folded.logged.known.has(requestId)),
    /** Takes a prompt that was refused out of the talk again. */
    withdraw: (requestId: string) => setSending(requestId, null),

    answer: (id: string, answer: InteractionAnswer) => remote.ask('session/answer', { sessionId, id, answer }),
    cancel: () => remote.ask('session/cancel', { sessionId }),
  }
}
