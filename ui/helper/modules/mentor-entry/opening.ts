import { MENTOR_PRESET } from '#common/agent/names.ts'
import { isId } from '#common/checks.ts'
import { createStore } from '../../../kit/store.ts'
import type { OpenRequest, PageServices, SessionEntry } from '../../chat/contract.ts'

const RETRY_MS = 400

type Services = Pick<PageServices, 'sessions' | 'workspaces' | 'uiWorkspace' | 'layout' | 'conversation'>
/** A prepared question that wasn't inserted because of an existing draft; the user can let it replace the draft. */
type Offer = { sessionId: string; text: string }

export type Opening = ReturnType<typeof createOpening>

/**
 * Switches between helper and mentor, each time to the conversation last open there, and inserts prepared questions
 * into composers. It never sends anything.
 */
export function createOpening({ sessions, workspaces, uiWorkspace, layout, conversation }: Services) {
  const store = createStore<{ offer: Offer | null }>({ offer: null })
  const last = { helper: '', mentor: '' }
  const drafts = new Map<string, string>()
  const delivered = new Set<string>()
  /** Null until the page has restored its last conversation. */
  let presented: OpenRequest['mode'] | null = null
  /** Requests that have come before. */
  const early: OpenRequest[] = []
  let target: { sessionId: string } | 'new' | null = null
  let queued = false
  let ended = false
  let retry: ReturnType<typeof setTimeout> | undefined

  const kindOf = ({ projectionValues }: SessionEntry) =>
    projectionValues.agentPreset === MENTOR_PRESET ? 'mentor' : 'helper'
  /** The last conversation of this kind; '' if it has been archived, or has an assistant of the other kind now. */
  function lastWith(kind: OpenRequest['mode']): string {
    const row = sessions.list.getSnapshot().byId[last[kind]]
    return row && !row.archived && kindOf(row) === kind ? last[kind] : ''
  }

  /** The mentor's newest conversation in the list: after a start, none was open before. */
  const newestMentors = () =>
    Object.entries(sessions.list.getSnapshot().byId)
      .filter(([, row]) => row.listed && kindOf(row) === 'mentor')
      .sort(([, one], [, other]) => other.updatedAt - one.updatedAt)[0]?.[0]

  const inView = () => Object.entries(sessions.list.getSnapshot().byId).find(([, row]) => row.retainedBy.mainView > 0)

  function reconcile() {
    const { phase, byId } = sessions.list.getSnapshot()
    const isReady = phase === 'ready' && workspaces.list.getSnapshot().phase === 'ready'
    // A conversation just created isn't in the list yet; its arrival triggers another call.
    const isThere = target === 'new' || (target !== null && byId[target.sessionId] !== undefined)
    if (ended || queued || !isReady || !isThere) return
    queued = true
    queueMicrotask(() => {
      const opened = target
      queued = false
      target = null
      if (ended || !opened) return
      layout.beginNavigation()
      const [workspace] = workspaces.list.getSnapshot().items
      if (opened !== 'new') uiWorkspace.openSession(opened.sessionId)
      else if (workspace) uiWorkspace.openWorkspace(workspace.workspaceId)
    })
  }

  /** Inserts the prepared question into the open conversation's composer; retries until that is possible. */
  function deliver() {
    clearTimeout(retry)
    if (ended) return
    const [sessionId = ''] = inView() ?? []
    const { offer } = store.read()
    // The question isn't inserted automatically after the draft was sent: a double click on "send" would send it, too.
    if (offer && offer.sessionId !== sessionId) store.set({ offer: null })
    const text = drafts.get(sessionId)
    const binding = sessions.binding(sessionId)
    if (text !== undefined && binding) {
      const answer = conversation.input.requestDraftInitialization(binding, { prompt: text, clearPreviousDraft: false })
      if (answer !== 'blocked') drafts.delete(sessionId)
      if (answer === 'preserved') store.set({ offer: { sessionId, text } })
    }
    if (drafts.size) retry = setTimeout(deliver, RETRY_MS)
  }

  function changed() {
    if (inView()) for (const request of early.splice(0)) open(request)
    reconcile()
    deliver()
  }

  function open(request: OpenRequest) {
    const { mode, sessionId, prompt, deliveryId, forceSession } = request
    if (mode === 'mentor' && !isId(sessionId)) return
    const [current = '', row] = inView() ?? []
    if (!row && !presented) return void early.push(request)
    if (row) last[kindOf(row)] = current
    presented ??= row ? kindOf(row) : null
    if (mode === 'mentor' && isId(sessionId)) {
      if (prompt && !delivered.has(deliveryId)) drafts.set(sessionId, prompt)
      delivered.add(deliveryId)
      target = { sessionId: forceSession ? sessionId : lastWith('mentor') || newestMentors() || sessionId }
    } else {
      const wanted = presented === 'mentor' ? lastWith('helper') || 'new' : current
      target = wanted === 'new' ? 'new' : wanted ? { sessionId: wanted } : null
    }
    presented = mode
    changed()
  }

  return {
    store,
    open,
    changed,
    /** The preset for new conversations. */
    presetOfNew: () => (presented === 'mentor' ? MENTOR_PRESET : undefined),
    /** Inserts a question into a composer as soon as possible. */
    prepare(sessionId: string, text: string) {
      drafts.set(sessionId, text)
      deliver()
    },
    /** Replaces the user's draft by the offered question. */
    replaceDraft() {
      const { offer } = store.read()
      const binding = offer && sessions.binding(offer.sessionId)
      if (!binding) return
      const request = { prompt: offer.text, clearPreviousDraft: true }
      if (conversation.input.requestDraftInitialization(binding, request) === 'applied') store.set({ offer: null })
    },
    end() {
      ended = true
      clearTimeout(retry)
    },
  }
}
