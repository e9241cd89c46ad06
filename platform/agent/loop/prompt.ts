/*
 * Builds the system prompt for one turn out of a shared set of registered contexts. Registration
 * goes through `caller.effect`, whose callback returns the removal. `assemble` picks the contexts
 * that fit the agent's preset, sorts them by `order`, passes them through the handler chain and
 * joins the non-blank texts with an empty line.
 */
import type { Assembly, AssemblyInput, HostContext, HostServices, PromptContext } from '../contract.ts'

/** Assembles the system prompt: the registered texts, then what `system-prompt/assemble` adds for the turn. */
export function createSystemPrompt(root: HostContext) {
  const registered = new Set<PromptContext & { order: number; preset: string | null }>()

  return {
    service: (caller: HostContext): HostServices['systemPrompt'] => ({
      context: context =>
        caller.effect(() => {
          const entry = { ...context, preset: caller.preset }
          registered.add(entry)
          return () => void registered.delete(entry)
        }, `prompt context ${context.name}`),
    }),

    async assemble(input: AssemblyInput): Promise<string> {
      const { preset } = input.agent.options
      const base: Assembly = {
        contexts: [...registered]
          .filter(entry => entry.preset === null || entry.preset === preset)
          .sort((a, b) => a.order - b.order)
          .map(({ name, text }) => ({ name, text })),
      }
      const handlers = root.handlers('system-prompt/assemble', preset)
      // Handlers nest: each gets the same `base`, and calling its third argument runs the next
      // one. A handler that doesn't call it skips those after it.
      const run = async (at: number): Promise<Assembly> => {
        const handler = handlers[at]
        return handler ? handler(base, input, () => run(at + 1)) : base
      }
      const { contexts } = await run(0)
      return contexts
        .map(({ text }) => text.trim())
        .filter(Boolean)
        .join('\n\n')
    },
  }
}

export type SystemPrompt = ReturnType<typeof createSystemPrompt>
