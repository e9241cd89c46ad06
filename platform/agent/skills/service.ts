/*
 * Answers, for each preset, which skills there are and what one of them contains. Plugins add
 * entries to one shared set, and `offers` walks that set on every lookup, so a provider added or
 * removed counts from the next lookup on. Listings are cached in the entries until a provider
 * reports a change or its listing fails. The remote method finds the preset through the session
 * and then uses the same service.
 */
import type { HostContext, HostPlugin, SkillCandidate, SkillProvider } from '../contract.ts'

type Registered = { provider: SkillProvider; preset: string | null; list: Promise<SkillCandidate[]> | null }

/** Keeps what the providers offer. The first that has an id gives it. */
export const skillService: HostPlugin = {
  name: 'skills',
  apply(ctx: HostContext) {
    const providers = new Set<Registered>()
    const reaching = (preset: string) =>
      [...providers].filter(entry => entry.preset === null || entry.preset === preset)

    // Keeps the entry beside each candidate, because `load` must go back to the very provider that
    // offered it.
    async function offers(preset: string) {
      const offered = new Map<string, { entry: Registered; candidate: SkillCandidate }>()
      for (const entry of reaching(preset)) {
        entry.list ??= entry.provider.list()
        const list = await entry.list.catch(error => {
          entry.list = null
          console.error('A skill provider failed:', error)
          return []
        })
        for (const candidate of list) if (!offered.has(candidate.id)) offered.set(candidate.id, { entry, candidate })
      }
      return offered
    }

    ctx.provide('skills', caller => ({
      registerProvider: make =>
        caller.effect(() => {
          const entry: Registered = {
            provider: make({
              // Only this provider's cache is dropped; the others keep their listings.
              changed() {
                entry.list = null
              },
            }),
            preset: caller.preset,
            list: null,
          }
          providers.add(entry)
          return () => {
            providers.delete(entry)
            entry.provider.dispose?.()
          }
        }, 'skill provider'),
      list: async preset => [...(await offers(preset)).values()].map(({ candidate }) => candidate),
      async load(preset, id) {
        const found = (await offers(preset)).get(id)
        const skill = await found?.entry.provider.get(found.candidate)
        return found && skill && { content: skill.content, folder: found.candidate.folder }
      },
    }))

    ctx.inject(['typert', 'sessionQuery', 'tools'], scope => {
      scope.use('typert').expose('skill', {
        async list(request) {
          const { sessionId } = request as { sessionId: string }
          const { agentPreset: preset } = (await scope.use('sessionQuery').readSession(sessionId)).session
          // A limited preset gets an empty answer instead of an error, before any provider is
          // asked.
          if (scope.use('tools').limited(preset)) return { items: [] }
          const skills = await scope.use('skills').list(preset)
          // Copies three fields, so a candidate's folder isn't sent to the client.
          return { items: skills.map(({ id, name, description }) => ({ id, name, description })) }
        },
      })
    })
  },
}
