import type { ContentPart } from '#common/agent/events.ts'
import { createStore, type Store } from '#ui/kit/store.ts'
import type { PageServices } from '../contract.ts'
import type { Remote } from '../wire/remote.ts'

type FileOrImage = Extract<ContentPart, { path: string }>
/** A file on its way into the conversation's folder, there, or refused with a sentence. */
export type Attachment = { key: string; name: string; part?: FileOrImage; failure?: string }
export type Draft = {
  phase: 'loading' | 'ready'
  text: string
  /** Stands before the text as `/<name>`. */
  skill: string
  attachments: readonly Attachment[]
}
export type Drafts = ReturnType<typeof createDrafts>

const isEmpty = ({ text, skill, attachments }: Draft) => !text.trim() && !skill && attachments.length === 0

/** The host keeps one text a conversation; beside plain text it holds the skill and the files, too. */
function writeDraft({ text, skill, attachments }: Draft): string {
  const parts = attachments.flatMap(({ part }) => part ?? [])
  return skill || parts.length ? JSON.stringify({ text, skill, parts }) : text
}

const attached = (part: FileOrImage): Attachment => ({ key: part.path, name: part.name ?? part.path, part })

export function readDraft(stored: string): Pick<Draft, 'text' | 'skill' | 'attachments'> {
  if (stored.startsWith('{"text":')) {
    try {
      const { text, skill, parts } = JSON.parse(stored) as { text: string; skill: string; parts: FileOrImage[] }
      return { text, skill, attachments: parts.map(attached) }
    } catch {
      // Somebody wrote that text himself.
    }
  }
  return { text: stored, skill: '', attachments: [] }
}

const saveAfterMs = 400

/** What stands in the composers, kept by the host since the page's own storage ends with its address. */
export function createDrafts(remote: Remote) {
  const drafts = new Map<string, Store<Draft>>()
  const unsaved = new Map<string, ReturnType<typeof setTimeout>>()

  function save(sessionId: string, keepalive = false) {
    clearTimeout(unsaved.get(sessionId))
    unsaved.delete(sessionId)
    const draft = drafts.get(sessionId)?.read()
    if (draft) void remote.call('session/draft', { sessionId, draft: writeDraft(draft) }, { keepalive })
  }
  addEventListener('pagehide', () => {
    for (const sessionId of [...unsaved.keys()]) save(sessionId, true)
  })

  async function load(sessionId: string, store: Store<Draft>) {
    // Taken for empty, what the host keeps would be written over.
    const result = await remote.insist('session/draft', { sessionId })
    // What was typed meanwhile stays before what was there.
    const { text, skill, attachments } = store.read()
    const stored = readDraft(result.ok ? result.value.draft : '')
    store.set({
      phase: 'ready',
      text: text || stored.text,
      skill: skill || stored.skill,
      attachments: attachments.length ? attachments : stored.attachments,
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
    // Somebody who types without a pause is saved all the same.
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
    /** Has the host keep what was typed last, before the composer is emptied for a prompt on its way. */
    settle(sessionId: string) {
      if (unsaved.has(sessionId)) save(sessionId)
    },
    /** Puts a message that was refused back, before what has been typed since. */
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
