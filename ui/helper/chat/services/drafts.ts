import { type DraftContent, type FileOrImage, readDraft, writeDraft } from '#common/agent/draft.ts'
import type { ContentPart } from '#common/agent/events.ts'
import { createStore, type Store } from '#ui/kit/store.ts'
import type { PageServices } from '../contract.ts'
import type { Remote } from '../wire/remote.ts'

/** A file of the next message: uploading, uploaded (`part`), or refused (`failure`). */
export type Attachment = { key: string; name: string; part?: FileOrImage; failure?: string }
export type Draft = {
  phase: 'loading' | 'ready'
  text: string
  /** The chosen skill, sent before the text as `/<name>`. */
  skill: string
  attachments: readonly Attachment[]
  /** What is ticked of a question with several choices. */
  ticked?: { question: string; labels: readonly string[] }
}
export type Drafts = ReturnType<typeof createDrafts>

const isEmpty = ({ text, skill, attachments }: Draft) => !text.trim() && !skill && attachments.length === 0

/** The draft without attachments that aren't uploaded. */
export const uploadedOf = ({ text, skill, attachments }: Draft): DraftContent => ({
  text,
  skill,
  parts: attachments.flatMap(({ part }) => part ?? []),
})

const attached = (part: FileOrImage): Attachment => ({ key: part.path, name: part.name ?? part.path, part })

const saveAfterMs = 400

/** The composers' drafts. The host stores them, as the page's origin, and so its own storage, changes at each start. */
export function createDrafts(remote: Remote) {
  const drafts = new Map<string, Store<Draft>>()
  const unsaved = new Map<string, ReturnType<typeof setTimeout>>()

  function save(sessionId: string, keepalive = false) {
    clearTimeout(unsaved.get(sessionId))
    unsaved.delete(sessionId)
    const draft = drafts.get(sessionId)?.read()
    if (draft) void remote.call('session/draft', { sessionId, draft: writeDraft(uploadedOf(draft)) }, { keepalive })
  }
  addEventListener('pagehide', () => {
    for (const sessionId of [...unsaved.keys()]) save(sessionId, true)
  })

  async function load(sessionId: string, store: Store<Draft>) {
    // Retries: treating a lost answer as an empty draft would overwrite the stored one.
    const result = await remote.callWithRetry('session/draft', { sessionId })
    // Text typed while loading wins over the stored draft.
    const { text, skill, attachments } = store.read()
    const stored = readDraft(result.ok ? result.value.draft : '')
    store.set({
      phase: 'ready',
      text: text || stored.text,
      skill: skill || stored.skill,
      attachments: attachments.length ? attachments : stored.parts.map(attached),
    })
  }

  function of(sessionId: string): Store<Draft> {
    const known = drafts.get(sessionId)
    if (known) return known
    const store = createStore<Draft>({ phase: 'loading', text: '', skill: '', attachments: [] })
    drafts.set(sessionId, store)
    void load(sessionId, store)
    return store
  }

  function change(sessionId: string, part: Partial<Draft>) {
    of(sessionId).set(part)
    // Throttled, not debounced, so that continuous typing is saved, too.
    if (unsaved.has(sessionId)) return
    unsaved.set(
      sessionId,
      setTimeout(() => save(sessionId), saveAfterMs),
    )
  }

  const input: PageServices['conversation']['input'] = {
    requestDraftInitialization({ sessionId }, { prompt, clearPreviousDraft }) {
      const draft = of(sessionId).read()
      if (draft.phase !== 'ready') return 'blocked'
      if (!clearPreviousDraft && !isEmpty(draft)) return 'preserved'
      change(sessionId, { text: prompt, skill: '', attachments: [] })
      return 'applied'
    },
  }

  return {
    of,
    change,
    save,
    /** Saves pending changes before the composer is cleared for sending. */
    settle(sessionId: string) {
      if (unsaved.has(sessionId)) save(sessionId)
    },
    /** Puts a refused message back into the composer, before the text typed since. */
    takeBack(sessionId: string, content: readonly ContentPart[]) {
      const { text, attachments } = of(sessionId).read()
      const words = content.flatMap(part => (part.type === 'text' ? part.text : []))
      const files = content.flatMap(part => (part.type === 'text' ? [] : attached(part)))
      change(sessionId, {
        text: [...words, text].filter(Boolean).join('\n'),
        attachments: [...files, ...attachments],
      })
    },
    input,
  }
}
