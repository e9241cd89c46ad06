import { MENTOR_PRESET } from '#common/agent/names.ts'
import { isId } from '#common/checks.ts'
import { createStore } from '../../../kit/store.ts'
import type { OpenWish, PageServices } from '../../chat/contract.ts'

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
  let wasRunning = false
  let retry: ReturnType<typeof setTimeout> | undefined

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
    const [sessionId = '', row] = inView() ?? []
    const { offer } = store.read()
    const hasSent = row?.running === true && !wasRunning
    wasRunning = row?.running === true
    // The draft that stood in its way is gone.
    if (offer && offer.sessionId === sessionId && hasSent) drafts.set(sessionId, offer.text)
    if (offer && (offer.sessionId !== sessionId || hasSent)) store.set({ offer: null })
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
    if (row) last[row.projectionValues.agentPreset === MENTOR_PRESET ? 'mentor' : 'helper'] = current
    if (mode === 'mentor' && isId(sessionId)) {
      if (prompt && !delivered.has(deliveryId)) drafts.set(sessionId, prompt)
      delivered.add(deliveryId)
      target = { sessionId: forceSession ? sessionId : last.mentor || sessionId }
    } else {
      const wanted = presented === 'mentor' ? last.helper || 'new' : current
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
