import { MENTOR_PRESET } from '#common/agent/names.ts'
import { isId } from '#common/checks.ts'
import { createStore } from '../../../kit/store.ts'
import type { OpenWish, PageServices, SessionEntry } from '../../chat/contract.ts'

const RETRY_MS = 400

type Services = Pick<PageServices, 'sessions' | 'workspaces' | 'uiWorkspace' | 'layout' | 'conversation'>
/** A question that found a draft in its composer: the user decides which one stays. */
type Offer = { sessionId: string; text: string }

export type Opening = ReturnType<typeof createOpening>

/**
 * Brings the user to the helper or the mentor, each time to the conversation that was last open there, and puts
 * prepared questions into composers. Nothing is ever sent from here.
 */
export function createOpening({ sessions, workspaces, uiWorkspace, layout, conversation }: Services) {
  const store = createStore<{ offer: Offer | null }>({ offer: null })
  const last = { helper: '', mentor: '' }
  const drafts = new Map<string, string>()
  const delivered = new Set<string>()
  let presented: OpenWish['mode'] = 'helper'
  let target: { sessionId: string } | 'new' | null = null
  let queued = false
  let ended = false
  let retry: ReturnType<typeof setTimeout> | undefined

  const kindOf = ({ projectionValues }: SessionEntry) =>
    projectionValues.agentPreset === MENTOR_PRESET ? 'mentor' : 'helper'
  /** The conversation to come back to. It may be off the list since, or have been blank and taken for the other one. */
  function lastWith(kind: OpenWish['mode']): string {
    const row = sessions.list.getSnapshot().byId[last[kind]]
    return row && !row.archived && kindOf(row) === kind ? last[kind] : ''
  }

  const inView = () => Object.entries(sessions.list.getSnapshot().byId).find(([, row]) => row.retainedBy.mainView > 0)

  function reconcile() {
    const { phase, byId } = sessions.list.getSnapshot()
    const isReady = phase === 'ready' && workspaces.list.getSnapshot().phase === 'ready'
    // One that was just made comes into the list in a moment, which calls again.
    const isThere = target === 'new' || (target !== null && byId[target.sessionId] !== undefined)
    if (ended || queued || !isReady || !isThere) return
    queued = true
    queueMicrotask(() => {
      const aim = target
      queued = false
      target = null
      if (ended || !aim) return
      layout.beginNavigation()
      const [workspace] = workspaces.list.getSnapshot().items
      if (aim !== 'new') uiWorkspace.openSession(aim.sessionId)
      else if (workspace) uiWorkspace.openWorkspace(workspace.workspaceId)
    })
  }

  /** Hands the open conversation the question that waits for it. */
  function deliver() {
    clearTimeout(retry)
    if (ended) return
    const [sessionId = ''] = inView() ?? []
    const { offer } = store.read()
    // An offer waits for its button, also once the draft is sent: a second press would send what filled the composer anew.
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
    reconcile()
    deliver()
  }

  function open(wish: OpenWish) {
    const { mode, sessionId, prompt, deliveryId, forceSession } = wish
    if (mode === 'mentor' && !isId(sessionId)) return
    const [current = '', row] = inView() ?? []
    if (row) last[kindOf(row)] = current
    if (mode === 'mentor' && isId(sessionId)) {
      if (prompt && !delivered.has(deliveryId)) drafts.set(sessionId, prompt)
      delivered.add(deliveryId)
      target = { sessionId: forceSession ? sessionId : lastWith('mentor') || sessionId }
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
    /** Who answers in conversations that are begun now. */
    presetOfNew: () => (presented === 'mentor' ? MENTOR_PRESET : undefined),
    /** Puts a question into a composer as soon as that is possible. */
    prepare(sessionId: string, text: string) {
      drafts.set(sessionId, text)
      deliver()
    },
    /** Lets the offered question take the place of what was typed. */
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
