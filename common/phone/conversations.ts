import { type Persona, personas } from './calls.ts'

/** Who answers in a conversation, as the agent host knows them. Any other one is none of the phone's. */
export const presets: Readonly<Record<Persona, string>> = { helper: 'standard', corvane: 'morvia-corvane' }

export const personaOf = (preset: unknown): Persona | null => personas.find(one => presets[one] === preset) ?? null

/** Whether a person began this conversation, and not an agent on its way through another one. */
export const isOrdinary = (row: { sessionId: string; parentSessionId?: string | null; origin?: string }) =>
  !row.parentSessionId && row.origin !== 'subagent'
