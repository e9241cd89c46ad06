import type { ContentPart } from '#common/agent/events.ts'
import { within } from '#common/waiting.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'

/** A prompt that the host hasn't accepted, as far as the page knows. `afterSeq`: where the log ended when it was sent. */
export type UnsentPrompt = { requestId: string; content: readonly ContentPart[]; afterSeq: number }
export type Unsent = ReturnType<typeof createUnsent>
type Prompts = readonly UnsentPrompt[]

const prefix = 'morvia-helper-unsent:v1:'
const parse = (stored: string | null): Prompts => (stored ? JSON.parse(stored) : [])

/**
 * The unsent prompts by conversation. They are stored, as a phone may discard its page at any time, unless the page's
 * origin doesn't last either. Ids of conversations are random, so an account never finds the prompts of another.
 */
export function createUnsent({ stored }: { stored: boolean }) {
  const prompts = new Map<string, Prompts>()
  const of = (sessionId: string): Prompts => prompts.get(sessionId) ?? []

  async function read() {
    if (!stored) return
    const storage = pageStorage(prefix)
    await storage.ready
    for (const key of storage.keys()) {
      const sessionId = key.slice(prefix.length)
      prompts.set(sessionId, [...parse(storage.get(key)), ...of(sessionId)])
    }
  }

  async function write(sessionId: string, part: (known: Prompts) => Prompts) {
    if (!stored) return
    await pageStorage(prefix).update(prefix + sessionId, value => {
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
    /** Resolves once `of` knows the prompts of earlier pages. Some web views never open their database. */
    ready: within(2000, read(), () => new Error('The database does not open')).catch(() => {}),
    add: (sessionId: string, prompt: UnsentPrompt) => change(sessionId, known => [...known, prompt]),
    remove: (sessionId: string, requestId: string) =>
      change(sessionId, known => known.filter(each => each.requestId !== requestId)),
  }
}
