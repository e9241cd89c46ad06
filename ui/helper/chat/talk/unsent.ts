import type { Sending } from './item.ts'

export type Unsent = ReturnType<typeof createUnsent>

/** The prompts that the host hasn't accepted, as far as the page knows, by conversation. */
export function createUnsent() {
  const prompts = new Map<string, readonly Sending[]>()
  const of = (sessionId: string): readonly Sending[] => prompts.get(sessionId) ?? []

  return {
    of,
    add: (sessionId: string, prompt: Sending) => void prompts.set(sessionId, [...of(sessionId), prompt]),
    remove: (sessionId: string, requestId: string) =>
      void prompts.set(
        sessionId,
        of(sessionId).filter(each => each.requestId !== requestId),
      ),
  }
}
