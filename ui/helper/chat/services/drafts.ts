import {
  contentOf,
  type DraftContent,
  draftIdOf,
  type FileOrImage,
  isDraftOf,
  mayBeDraft,
  readDraft,
  writeDraft,
} from '#common/agent/draft.ts'
import type { ContentPart } from '#common/agent/events.ts'
import { createStore, type Store, whenState } from '#ui/kit/store.ts'
import type { PageServices } from '../contract.ts'
import type { Unsent } from '../talk/unsent.ts'
import { type Remote, randomId, unreachable } from '../wire/remote.ts'

/** A file of the next message: uploading, uploaded (`part`), or refused (`failure`). */
export type Attachment = { key: string; name: string; part?: FileOrImage; failure?: string }
export type Draft = {
  /** Each draft has its own, until it is sent or emptied. The same text typed anew is another draft. */
  id: string
  phase: 'loading' | 'ready'
  text: string
  /** The chosen skill, sent before the text as `/<name>`. */
  skill: string
  attachments: readonly Attachment[]
  /** What is ticked of a question with several choices. */
  ticked?: { question: string; labels: readonly string[] }
  /** Fingerprint of a message submitted during an upload: it is sent when the upload has finished. */
  due?: string
}
export type Drafts = ReturnType<typeof createDrafts>

const isFailed = ({ failure }: Attachment) => failure !== undefined
const isEmpty = ({ text, skill, attachments }: Draft) => !text.trim() && !skill && attachments.every(isFailed)
/** What a message leaves in the composer: files that aren't uploaded, such as refused ones with their reason. */
const leftOf = ({ attachments }: Draft) => ({
  id: randomId(),
  text: '',
  skill: '',
  attachments: attachments.filter(({ part }) => !part),
})

/** The draft without attachments that aren't uploaded. */
export const uploadedOf = ({ id, text, skill, attachments }: Draft): DraftContent => ({
  id,
  text,
  skill,
  parts: attachments.flatMap(({ part }) => part ?? []),
})

const attached = (part: FileOrImage): Attachment => ({ key: part.path, name: part.name ?? part.path, part })

/** Puts an earlier draft before what has been typed since. */
const joined = ({ text, skill, parts, id = '' }: DraftContent, typed: Draft) => ({
  id: id || typed.id,
  text: [text, typed.text].filter(Boolean).join('\n'),
  skill: typed.skill || skill,
  attachments: [
    ...parts.filter(({ path }) => !typed.attachments.some(({ part }) => part?.path === path)).map(attached),
    ...typed.attachments,
  ],
})

/** Whether a draft is this message, or as much of it as could be saved before the connection was lost. */
function isBeginningOf(draft: DraftContent, message: readonly ContentPart[]): boolean {
  const parts = contentOf(draft)
  const isIn = (part: ContentPart) =>
    message.some(each =>
      part.type === 'text'
        ? each.type === 'text' && each.text.startsWith(part.text)
        : 'path' in each && each.path === part.path,
    )
  return parts.length > 0 && parts.every(isIn)
}

/** Whether another device has sent this very draft, as it stands here or typed further. */
const isSentAs = (draft: DraftContent, requestId: string, content: readonly ContentPart[]): boolean =>
  draft.id !== undefined && draftIdOf(requestId) === draft.id && isBeginningOf(draft, content)

/** Takes the later of two joined drafts out again, unless it was typed further. */
function withoutLater(draft: Draft, { text, parts }: DraftContent): Partial<Draft> {
  const end = `\n${text}`
  if (!draft.text.endsWith(end)) return {}
  const attachments = draft.attachments.filter(({ part }) => !parts.some(({ path }) => path === part?.path))
  return { text: draft.text.slice(0, -end.length), attachments }
}

const saveAfterMs = 400
const retryAfterMs = 2000
/** Each attempt sends the whole text, maybe over a phone's data. */
const longestPauseMs = 30_000

/**
 * The composers' drafts. The host stores them, as the page's origin, and so its own storage, changes at each start. A
 * phone's page also keeps what the host hasn't got yet.
 */
export function createDrafts(remote: Remote, unsent: Unsent) {
  const drafts = new Map<string, Store<Draft>>()
  const unsaved = new Map<string, ReturnType<typeof setTimeout>>()
  /** The requests that are on their way to the host with a draft, and its conversation. */
  const saving = new Map<Promise<unknown>, string>()
  /** The latest `readAgain` of each conversation. Once something changes here, its answer is outdated. */
  const rereading = new Map<string, symbol>()
  /** Recognises the draft that another device has sent last: the host may still hold it for some seconds. */
  const sentThere = new Map<string, (draft: DraftContent) => boolean>()
  /** The answers to questions that are on their way, by conversation. */
  const answering = new Map<string, Draft>()
  /** The draft that the host has of each conversation, as far as the page knows. */
  const held = new Map<string, string | undefined>()
  /** The drafts that an earlier page has left. */
  const restored = new Map<string, DraftContent>()
  /** How many saves in a row haven't reached the host. */
  let lost = 0

  /** Saves what stands in the composer then. */
  function saveLater(sessionId: string, afterMs: number) {
    // Throttled, not debounced, so that continuous typing is saved, too.
    if (unsaved.has(sessionId)) return
    unsaved.set(
      sessionId,
      setTimeout(() => void save(sessionId), afterMs),
    )
  }

  /** Keeps for the next page what the host lacks: without a connection, saves are far between. */
  function keep(sessionId: string) {
    // Before `load` has restored what an earlier page kept, this would replace it.
    if (!held.has(sessionId)) return
    void unsent.keepTyped(sessionId, () => {
      const before = held.get(sessionId)
      const typed = of(sessionId).read()
      const answer = answering.get(sessionId)
      const draft = writeDraft(uploadedOf(answer ? { ...typed, ...joined(uploadedOf(answer), typed) } : typed))
      return draft === (before ?? '') ? null : { draft, before }
    })
  }

  async function save(sessionId: string, keepalive = false) {
    clearTimeout(unsaved.get(sessionId))
    unsaved.delete(sessionId)
    const store = of(sessionId)
    // `load` saves it together with the stored draft, which it would replace now.
    if (store.read().phase === 'loading') return
    // The host keeps the text of a prompt or an answer until it has accepted it.
    const isUnderWay = unsent.of(sessionId).length > 0 || answering.has(sessionId)
    if (contentOf(uploadedOf(store.read())).length === 0 && isUnderWay) return saveLater(sessionId, retryAfterMs)
    const draft = writeDraft(uploadedOf(store.read()))
    const request = remote.call('session/draft', { sessionId, draft }, { keepalive })
    saving.set(request, sessionId)
    const result = await request
    saving.delete(request)
    const isLost = !result.ok && result.error.code === unreachable
    lost = isLost ? lost + 1 : 0
    if (isLost) return saveLater(sessionId, Math.min(longestPauseMs, retryAfterMs * 2 ** (lost - 1)))
    if (!result.ok) return
    held.set(sessionId, draft)
    const isRefused = restored.has(sessionId) && draft !== '' && result.value.draft === ''
    // Another device has sent it since, maybe too far back in the log for the page to see.
    if (isRefused && draft === writeDraft(uploadedOf(store.read()))) return change(sessionId, leftOf(store.read()))
    keep(sessionId)
    // Another device has sent this draft meanwhile, and the host may have its next one.
    if (sentThere.get(sessionId)?.(readDraft(draft))) return void readAgain(sessionId)
    // On a slow connection this draft may have arrived after a later one.
    if (draft !== writeDraft(uploadedOf(store.read()))) saveLater(sessionId, retryAfterMs)
  }
  /** Also waits for the saves that were on their way: they would be lost with the page. */
  async function saveNow(keepalive = false): Promise<void> {
    for (const sessionId of [...unsaved.keys()]) void save(sessionId, keepalive)
    await Promise.all(saving.keys())
  }
  // A phone that is put away may stop the page at once, and fires no `pagehide`.
  for (const event of ['pagehide', 'visibilitychange']) addEventListener(event, () => void saveNow(true))

  /** Resolves when the input method has finished: its letters would stay in a text that is changed meanwhile. */
  let composed = Promise.resolve()
  let endComposition = () => {}
  addEventListener('compositionstart', () => {
    composed = new Promise(resolve => {
      endComposition = resolve
    })
  })
  addEventListener('compositionend', () => endComposition())

  async function load(sessionId: string, store: Store<Draft>) {
    await unsent.ready
    const sent = unsent.of(sessionId)
    const kept = unsent.typed(sessionId)
    const later = readDraft(kept?.draft ?? '')
    if (kept) {
      restored.set(sessionId, later)
      await composed
      store.set(joined(later, store.read()))
    }
    held.set(sessionId, kept?.before)
    keep(sessionId)
    // Retries until there is an answer: treating a lost one as an empty draft would overwrite the stored one.
    let result = await remote.callWithRetry('session/draft', { sessionId })
    while (!result.ok && result.error.code === unreachable)
      result = await remote.callWithRetry('session/draft', { sessionId })
    const answer = result.ok ? result.value.draft : ''
    if (result.ok) held.set(sessionId, answer)
    const stored = readDraft(answer)
    // The conversation shows that message already, or the composer what an earlier page has made of this draft.
    const isShown =
      sent.some(({ requestId, content }) => mayBeDraft(stored.id, requestId) && isBeginningOf(stored, content)) ||
      (kept && (kept.before === answer || isBeginningOf(stored, contentOf(later))))
    if (isShown) return change(sessionId, { phase: 'ready' })
    await composed
    const typed = store.read()
    store.set({ phase: 'ready', ...joined(stored, typed) })
    keep(sessionId)
    if (!isEmpty(typed)) saveLater(sessionId, saveAfterMs)
  }

  /**
   * Reads the draft again, as another device may have changed it. Its version replaces only text that it goes on from:
   * two people may write in the same conversation.
   */
  async function readAgain(sessionId: string) {
    const store = drafts.get(sessionId)
    if (store?.read().phase !== 'ready' || unsaved.has(sessionId) || [...saving.values()].includes(sessionId)) return
    const request = Symbol()
    rereading.set(sessionId, request)
    const isWanted = () => rereading.get(sessionId) === request
    const result = await remote.callWithRetry('session/draft', { sessionId }, { isWanted })
    await composed
    if (!result.ok || !isWanted() || result.value.draft === held.get(sessionId)) return
    const other = readDraft(result.value.draft)
    if (sentThere.get(sessionId)?.(other)) return
    const here = uploadedOf(store.read())
    if (contentOf(here).length > 0 && !isBeginningOf(here, contentOf(other))) return
    held.set(sessionId, result.value.draft)
    store.set(joined(other, { ...store.read(), ...leftOf(store.read()) }))
    keep(sessionId)
  }

  function of(sessionId: string): Store<Draft> {
    const known = drafts.get(sessionId)
    if (known) return known
    const store = createStore<Draft>({ id: randomId(), phase: 'loading', text: '', skill: '', attachments: [] })
    drafts.set(sessionId, store)
    void load(sessionId, store)
    return store
  }

  function change(sessionId: string, part: Partial<Draft>) {
    rereading.delete(sessionId)
    const store = of(sessionId)
    store.set(part)
    if (isEmpty(store.read())) store.set({ id: randomId() })
    keep(sessionId)
    saveLater(sessionId, saveAfterMs)
  }

  /** Clears the composer for sending. Pending changes are saved before, as the message may not arrive. */
  function clear(sessionId: string) {
    if (unsaved.has(sessionId)) void save(sessionId)
    change(sessionId, leftOf(of(sessionId).read()))
  }

  const input: PageServices['conversation']['input'] = {
    requestDraftInitialization({ sessionId }, { prompt, clearPreviousDraft }) {
      const draft = of(sessionId).read()
      if (draft.phase !== 'ready') return 'blocked'
      if (!clearPreviousDraft && !isEmpty(draft)) return 'preserved'
      const attachments = clearPreviousDraft ? [] : draft.attachments
      const next = { id: randomId(), text: prompt, skill: '', attachments }
      // The program's question is saved, and so listed, once the user edits it.
      if (isEmpty(draft)) of(sessionId).set(next)
      else change(sessionId, next)
      return 'applied'
    },
  }

  return {
    of,
    change,
    readAgain,
    clear,
    /** Removing the composer's field during a composition fires no compositionend event. */
    fieldRemoved: () => endComposition(),
    /** Clears the composer and sends what it held. If that fails, it is put back before the text typed since. */
    async handOver(sessionId: string, send: (draft: Draft) => Promise<unknown>) {
      const draft = of(sessionId).read()
      answering.set(sessionId, draft)
      clear(sessionId)
      try {
        await send(draft)
      } catch (failure) {
        await composed
        change(sessionId, joined(uploadedOf(draft), of(sessionId).read()))
        throw failure
      } finally {
        answering.delete(sessionId)
        keep(sessionId)
      }
    },
    /**
     * Clears the composer if it holds this message, or its beginning: another device has offered the same draft, and has
     * sent it. That isn't saved, as the host may have the next draft from there by now, which is read instead. Answers to
     * questions have no request id, and are known by their text alone.
     */
    sentElsewhere(sessionId: string, content: readonly ContentPart[], requestId = '') {
      const isSent = (each: DraftContent) =>
        isDraftOf(writeDraft(each), content, requestId) || isSentAs(each, requestId, content)
      sentThere.set(sessionId, isSent)
      const store = drafts.get(sessionId)
      if (!store || !isSent(uploadedOf(store.read()))) return
      clearTimeout(unsaved.get(sessionId))
      unsaved.delete(sessionId)
      store.set(leftOf(store.read()))
      keep(sessionId)
      void readAgain(sessionId)
    },
    /**
     * Clears the composer if the log that the page has just loaded shows its draft, or a version typed further, as sent:
     * another device may have sent what an earlier page has left, or what this one has loaded before the log. If a new
     * draft was begun there since, that stays.
     */
    async logLoaded(sessionId: string, messages: () => readonly { key: string; content: readonly ContentPart[] }[]) {
      const store = of(sessionId)
      await whenState(store, ({ phase }) => phase === 'ready')
      const draft = store.read()
      const isSent = (each: DraftContent) => messages().some(({ key, content }) => isSentAs(each, key, content))
      const left = restored.get(sessionId)
      if (isSent(uploadedOf(draft))) change(sessionId, leftOf(draft))
      else if (left && isSent(left)) change(sessionId, withoutLater(draft, left))
    },
    /** Saves at once what waits to be saved. */
    saveNow: () => saveNow(),
    /** Saves at once what has waited for the connection. */
    connected() {
      lost = 0
      void saveNow()
    },
    /** Whether the composer shows nothing, not even a refused file. */
    isEmpty(sessionId: string) {
      const draft = drafts.get(sessionId)?.read()
      return !draft || (isEmpty(draft) && draft.attachments.length === 0)
    },
    /** Puts a refused message back into the composer, before the text typed since. It is the same draft again. */
    takeBack(sessionId: string, content: readonly ContentPart[], id?: string) {
      const text = content.flatMap(part => (part.type === 'text' ? part.text : [])).join('\n')
      const parts = content.flatMap(part => (part.type === 'text' ? [] : part))
      change(sessionId, joined({ id, text, skill: '', parts }, of(sessionId).read()))
    },
    input,
  }
}
