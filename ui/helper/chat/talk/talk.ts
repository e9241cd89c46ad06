import { draftIdOf, draftRequestId, isOtherVersionKnown, mayBeDraft, otherVersionSent } from '#common/agent/draft.ts'
import type { ContentPart, InteractionAnswer, LogEvent, PermissionPreset } from '#common/agent/events.ts'
import type { SocketItem } from '#common/agent/wire.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { messageOf } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { createStore } from '#ui/kit/store.ts'
import { loadMarkdown } from '../markdown/library.ts'
import type { Drafts } from '../services/drafts.ts'
import { type Remote, randomId, unreachable } from '../wire/remote.ts'
import { type Attempt, withFrame } from './attempt.ts'
import type { Item, Sending } from './item.ts'
import { itemsOf, keepSame } from './items.ts'
import { foldLog, type Logged } from './logged.ts'
import type { Unsent, UnsentPrompt } from './unsent.ts'

export type Talk = ReturnType<typeof createTalk>
type TalkState = {
  phase: 'loading' | 'ready' | 'failed'
  failure: string
  items: readonly Item[]
  running: boolean
  hasOlder: boolean
  loadingOlder: boolean
  /** Null until the host has named it. */
  permission: PermissionPreset | null
}

type Parts = {
  remote: Remote
  unsent: Unsent
  drafts: Pick<Drafts, 'logLoaded' | 'sentElsewhere' | 'takeBack'>
  isBlank(): boolean
}

/** The page size for loading the log. */
const atOnce = 120
/** Higher than any sequence number: requests the newest entries. */
const newest = 1e12
/** How long a prompt is sent by itself. Later its user may have sent it on another device, or want something else. */
const sendingMs = 60_000
const undelivered = '还没有送到电脑'

/** A loaded conversation: the newest part of its log, the streaming answer, and unsent prompts. */
export function createTalk(sessionId: string, { remote, unsent, drafts, isBlank }: Parts) {
  const store = createStore<TalkState>({
    phase: 'loading',
    failure: '',
    items: [],
    running: false,
    hasOlder: false,
    loadingOlder: false,
    permission: null,
  })
  let events: readonly LogEvent[] = []
  let attempt: Attempt | null = null
  let sending: readonly Sending[] = []
  const shownAs = new Map<string, string>()
  /** The questions that this page has answered, or is answering: what is in the composer now was typed since. */
  const answeredHere = new Set<string>()
  /** The reduced log, cached because streamed frames arrive far more often than log entries. */
  let folded = { events, logged: foldLog(events, shownAs) }

  /** The answer of a prompt may get lost, but not its entry in the log. */
  function forgetArrived({ known }: Logged) {
    for (const { requestId } of unsent.of(sessionId)) if (known.has(requestId)) unsent.remove(sessionId, requestId)
  }

  const show = (more: Partial<TalkState> = {}) => {
    if (folded.events !== events) folded = { events, logged: foldLog(events, shownAs) }
    forgetArrived(folded.logged)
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
    if (event.type === 'permission/preset') store.set({ permission: event.data.preset })
    // A typed answer may have been given on another device, or have lost its confirmation.
    if (event.type === 'interaction/answered' && !answeredHere.has(event.data.id)) {
      const { answer } = event.data
      if (answer.kind === 'question' && answer.text)
        drafts.sentElsewhere(sessionId, [{ type: 'text', text: answer.text }])
    }
  }

  async function page(beforeSeq?: number) {
    const { records, hasMore } = await remote.ask('session/page', {
      address: { kind: 'session', sessionId },
      throughSeq: newest,
      beforeSeq,
      maxMessages: atOnce,
    })
    return { part: records.map(({ event }) => event), hasMore }
  }

  let loading: Promise<void> | null = null
  /** Concurrent calls share one request: a second, older answer could undo events received since. */
  const load = () => {
    loading ??= read().finally(() => {
      loading = null
    })
    return loading
  }

  /**
   * Finds out which of these prompts haven't arrived. The log is searched from its newest part back to where it ended
   * when they were sent.
   */
  async function findUnsent(newestPart: readonly LogEvent[], isMeant: (prompt: UnsentPrompt) => boolean) {
    const left = () => unsent.of(sessionId).filter(isMeant)
    const sentAfter = Math.min(...left().map(({ afterSeq }) => afterSeq))
    for (let part = newestPart; left().length > 0; ) {
      forgetArrived(foldLog(part, shownAs))
      const firstSeq = part[0]?.seq ?? 0
      if (firstSeq <= sentAfter + 1) break
      part = (await page(firstSeq)).part
    }
    return left()
  }

  const sendingOf = (requestId: string) => sending.find(each => each.requestId === requestId)

  async function read() {
    store.set({ phase: 'loading', failure: '' })
    try {
      // Loads the Markdown renderer along with the log: rendering answers later would shift the layout.
      const [{ part, hasMore }] = await Promise.all([page(), isBlank() || loadMarkdown(), unsent.ready])
      // Those that an earlier page has sent in vain.
      const left = await findUnsent(part, ({ requestId }) => !sendingOf(requestId))
      sending = [...left.map(prompt => ({ ...prompt, failure: undelivered })), ...sending]
      events = part
      show({ phase: 'ready', hasOlder: hasMore })
      void drafts.logLoaded(sessionId, () => store.read().items.filter(item => item.kind === 'user'))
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
      const { part, hasMore } = await page(first.seq)
      events = [...part.filter(({ seq }) => seq < first.seq), ...events]
      show({ loadingOlder: false, hasOlder: hasMore })
    } catch {
      // Delays the retry, which starts immediately as the end of the list is still in view.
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

  const drop = (requestId: string) => {
    unsent.remove(sessionId, requestId)
    setSending(requestId, null)
  }

  /** The host offers the text of an unsent prompt on other devices, too. What was sent there mustn't be sent again. */
  function sentElsewhere(requestId: string, content: readonly ContentPart[]) {
    drafts.sentElsewhere(sessionId, content, requestId)
    const { known } = folded.logged
    const copy = sending.find(each => !known.has(each.requestId) && deepEqual(each.content, content))
    if (!copy) return
    if (mayBeDraft(draftIdOf(copy.requestId), requestId)) drop(copy.requestId)
    // The same words were typed anew there: only the user knows whether both shall run.
    else setSending(copy.requestId, { ...copy, failure: copy.failure ?? undelivered })
  }

  /** Sends a prompt with retries. The host deduplicates by `requestId`. */
  async function deliver(entry: Sending): Promise<void> {
    const { requestId, content } = entry
    const clientTimeZone = Intl.DateTimeFormat().resolvedOptions().timeZone
    const request = { sessionId, requestId, mode: 'queue' as const, content: [...content], clientTimeZone }
    const late = new AbortController()
    const timer = setTimeout(() => late.abort(), sendingMs)
    const end = Date.now() + sendingMs
    // The timer stands still while a phone sleeps; the clock doesn't.
    const isWanted = () => Date.now() < end && sending.includes(entry)
    const result = await remote.callWithRetry('session/prompt', request, { signal: late.signal, isWanted })
    clearTimeout(timer)
    if (result.ok) return unsent.remove(sessionId, requestId)
    const { code, message } = result.error
    const failure = code === unreachable ? undelivered : message
    if (code !== otherVersionSent || !sending.includes(entry)) return setSending(requestId, { ...entry, failure })
    // If the user sends it nevertheless, it is a message of its own.
    const own = { requestId: randomId(), content }
    unsent.add(sessionId, { ...own, afterSeq: lastSeq() })
    setSending(requestId, { ...own, failure })
    unsent.remove(sessionId, requestId)
  }

  return {
    sessionId,
    store,
    lastSeq,
    load,
    loadOlder,

    /** Applies a batch of events from the socket with a single render. */
    take(items: readonly SocketItem[]) {
      if (store.read().phase !== 'ready') return
      const { known } = folded.logged
      for (const item of items) {
        if (item.kind === 'event') add(item.event)
        else if (item.kind === 'frame') attempt = withFrame(attempt, item.frame)
      }
      show()
      for (const item of store.read().items) {
        const isNew = item.kind === 'user' && !known.has(item.key)
        if (isNew && !sendingOf(item.key)) sentElsewhere(item.key, item.content)
      }
    },

    /** Sends a prompt and shows it immediately. The host accepts a draft once, also if other devices send it, too. */
    async send(content: readonly ContentPart[], draftId = randomId()) {
      void loadMarkdown()
      const requestId = draftRequestId(draftId, content)
      // The conversation shows that an earlier version was sent, and the user wants this one, too.
      const isWanted = isOtherVersionKnown(requestId, folded.logged.known)
      const entry = { requestId: isWanted ? randomId() : requestId, content }
      unsent.add(sessionId, { ...entry, afterSeq: lastSeq() })
      sending = [...sending, entry]
      show()
      await deliver(entry)
    },
    /** Sends a failed prompt again under the same id, in case the first attempt did arrive. */
    async retry(requestId: string) {
      const entry = sendingOf(requestId)
      if (!entry) return
      const again = { ...entry, failure: undefined }
      setSending(requestId, again)
      await deliver(again)
    },
    /** Whether there are prompts that the host hasn't received. */
    hasUnsent: () => sending.some(({ requestId }) => !folded.logged.known.has(requestId)),
    /** Whether a permission was chosen for this conversation, instead of that for new ones. */
    hasOwnPermission: () => events.some(({ type }) => type === 'permission/preset'),
    /** Puts a failed prompt back into the composer, unless it has arrived: only its answer was lost then. */
    async withdraw(requestId: string) {
      const entry = sendingOf(requestId)
      const { part } = await page()
      const [left] = await findUnsent(part, prompt => prompt.requestId === requestId)
      // Sent again meanwhile.
      if (!entry || sendingOf(requestId) !== entry) return
      if (!left) return setSending(requestId, { ...entry, failure: undefined })
      drafts.takeBack(sessionId, entry.content, draftIdOf(requestId))
      drop(requestId)
    },

    async answer(id: string, answer: InteractionAnswer) {
      answeredHere.add(id)
      try {
        await remote.ask('session/answer', { sessionId, id, answer })
      } catch (failure) {
        answeredHere.delete(id)
        // Only the confirmation may be missing.
        if (!deepEqual(folded.logged.asked.get(id)?.answer, answer)) throw failure
      }
    },
    cancel: () => remote.ask('session/cancel', { sessionId }),

    /** Reads what the helper may do without asking, or sets it. */
    async permit(preset?: PermissionPreset) {
      const before = store.read().permission
      const answer = await remote.ask('session/permission', { sessionId, preset })
      // A `permission/preset` event received during the request is newer than its answer.
      if (store.read().permission === before) store.set({ permission: answer.preset })
    },
  }
}
