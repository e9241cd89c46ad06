import type { Assembly } from '#platform/agent/contract.ts'

/** Appends a named text to the assembly, in place of an earlier one of that name. */
export const withContext = (assembly: Assembly, name: string, text: string): Assembly => ({
  ...assembly,
  contexts: [...assembly.contexts.filter(context => context.name !== name), { name, text }],
})
