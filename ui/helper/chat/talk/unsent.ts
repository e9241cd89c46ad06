import type { ContentPart } from '#common/agent/events.ts'
import { within } from '#common/waiting.ts'
import type { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'

/** A prompt that the host hasn't accepted, as far as the page knows. `afterSeq`: where the log ended when it was sent. */
export type UnsentPrompt = { requestId: string; content: readonly ContentPart[]; afterSeq: number }
/** A draft that the host may lack. `before`: the draft that the host had then, as far as the page knew. */
export type TypedDraft = { draft: string; before?: string }
export type Unsent = ReturnType<typeof createUnsent>
type Prompts = readonly UnsentPrompt[]

const prefix = 'morvia-helper-unsent:v1:'
const typedPrefix = 'morvia-helper-typed:v1:'
const parse = (stored: string | null): Prompts => (stored ? JSON.parse(stored) : [])

/**
 * What the host hasn't got, by conversation: unsent prompts, and the composer's draft. `open` gives the storage for it,
 * as a phone may discard its page at any time; none if the page's origin doesn't last either. Ids of conversations are
 * random, so an account never finds what another has typed.
 */
export function createUnsent(open?: typeof pageStorage) {
  const prompts = new Map<string, Prompts>()
  const typed = new Map<string, TypedDraft>()
  /** Whether `typed` was read in time. If not, the page leaves the stored drafts to the next one. */
  let keepsTyped = false
  const of = (sessionId: string): Prompts => prompts.get(sessionId) ?? []

  async function read() {
    if (!open) return
    const [storage, typedStorage] = [open(prefix), open(typedPrefix)]
    await Promise.all([storage.ready, typedStorage.ready])
    for (const key of storage.keys()) {
      const sessionId = key.slice(prefix.length)
      prompts.set(sessionId, [...parse(storage.get(key)), ...of(sessionId)])
    }
    for (const key of typedStorage.keys())
      typed.set(key.slice(typedPrefix.length), JSON.parse(typedStorage.get(key) ?? 'null'))
  }

  async function write(sessionId: string, part: (known: Prompts) => Prompts) {
    await open?.(prefix).update(prefix + sessionId, value => {
      const left = part(parse(value))
      return left.length ? JSON.stringify(left) : null
    })
  }

  function change(sessionId: string, part: (known: Prompts) => Prompts) {
    prompts.set(sessionId, part(of(sessionId)))
    // Where the browser stores nothing, prompts last as long as the page.
    write(sessionId, part).catch(() => {})
  }

  return {
    of,
    /** The draft that an earlier page has left. */
    typed: (sessionId: string) => typed.get(sessionId),
    /**
     * Stores a draft for the next page; null once the host has it. `read` is called when the storage is free: calls at
     * every key are one write then.
     */
    async keepTyped(sessionId: string, read: () => TypedDraft | null) {
      if (!keepsTyped) return
      try {
        await open?.(typedPrefix).update(typedPrefix + sessionId, () => {
          const draft = read()
          return draft && JSON.stringify(draft)
        })
      } catch {
        // Where the browser stores nothing, drafts last as long as the page.
      }
    },
    /** Resolves once `of` and `typed` know what earlier pages have left. Some web views never open their database. */
    ready: within(2000, read(), () => new Error('The database does not open')).then(
      () => {
        keepsTyped = true
      },
      () => {},
    ),
    add: (sessionId: string, prompt: UnsentPrompt) => change(sessionId, known => [...known, prompt]),
    remove: (sessionId: string, requestId: string) =>
      change(sessionId, known => known.filter(each => each.requestId !== requestId)),
  }
}
