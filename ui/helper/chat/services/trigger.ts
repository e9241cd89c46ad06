/*
 * Merges the suggestions of registered sources into one list and remembers the labels that pass
 * through, so that a name found once can be labelled later without a query. Modules add sources
 * through `service`, and the registration is tied to the caller's context.
 */
import type { Candidate, CandidateSource, PageContext, PageServices, SessionBinding } from '../contract.ts'

export type Trigger = ReturnType<typeof createTrigger>

/** Collects the composer's suggestions after "/" from all sources. */
export function createTrigger(binding: (sessionId: string) => SessionBinding | undefined) {
  const sources = new Set<CandidateSource>()
  const labels = new Map<string, string>()

  async function candidates(session: SessionBinding, query: string, signal: AbortSignal): Promise<Candidate[]> {
    const lists = await Promise.all(
      [...sources].map(async source => {
        try {
          return await source.candidates(session, { query, signal })
        } catch {
          // A failing source adds nothing; without the catch, `Promise.all` would reject and lose
          // the other sources' results.
          return []
        }
      }),
    )
    const found = lists.flat()
    for (const { name, label } of found) if (label) labels.set(name, label)
    return found
  }

  return {
    candidates,
    /** The label of a skill's name; queries the sources if it isn't cached. */
    async labelOf(session: SessionBinding, name: string): Promise<string> {
      if (!labels.has(name)) await candidates(session, '', new AbortController().signal)
      // Falls back to the name itself if the query above found no label for it.
      return labels.get(name) ?? name
    },
    knownLabel: (name: string) => labels.get(name),
    service: (caller: PageContext): PageServices['inputTrigger'] => ({
      registerSource: source =>
        caller.effect(() => {
          sources.add(source)
          return () => void sources.delete(source)
        }),
      sessionOf: element => binding(element.closest<HTMLElement>('[data-session]')?.dataset.session ?? ''),
    }),
  }
}
