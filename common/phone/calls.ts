/** What the phone may call on this computer besides using the helper's page, and what it gets back. */

export const personas = ['helper', 'corvane'] as const
export type Persona = (typeof personas)[number]

/** The body of a call. After an unclear answer the phone asks by the same `key`, and nothing is done twice. */
export type RemoteCall = { operation: string; args: Record<string, unknown>; key: string }

/** Where the relay opens the helper's page for the phone. */
export const HELPER_PATH = '/v1/desktop-relay/helper/'

/** What became of a task that was given to the helper. "unknown": it may have arrived, and is never sent again. */
export type LaunchStatus = 'unknown' | 'ready' | 'accepted' | 'failed'
export type LaunchReceipt = {
  id: string
  status: LaunchStatus
  sessionId: string | null
  /** The helper's page with that conversation open, as the phone reaches it. */
  path: string | null
  message?: string
}

export type LaunchItem = {
  id: string
  status: LaunchStatus
  sessionId: string | null
  persona: Persona | null
  createdAt: number
  title: string | null
  sessionRunning: boolean | null
}
export type PhoneConversation = {
  sessionId: string
  persona: Persona
  title: string | null
  sessionRunning: boolean
  updatedAt: number
  pinned?: boolean
}
export type LaunchHistory = {
  items: LaunchItem[]
  conversations: PhoneConversation[]
  /** The conversation that a task without one goes to. */
  shared: Partial<Record<Persona, { sessionId: string }>>
}

/** A video that this computer beautifies and puts into the cloud. */
export type PortraitTask = {
  id: string
  status: 'running' | 'succeeded' | 'failed'
  assetId?: string
  error?: string
}

/** The agent preset behind each persona. Conversations of other presets stay hidden from the phone. */
export const presets: Readonly<Record<Persona, string>> = { helper: 'standard', corvane: 'morvia-corvane' }

export const personaOf = (preset: unknown): Persona | null => personas.find(one => presets[one] === preset) ?? null

/** Whether the user began this conversation; subagents have conversations of their own. */
export const isOrdinary = (row: { sessionId: string; parentSessionId?: string | null; origin?: string }) =>
  !row.parentSessionId && row.origin !== 'subagent'
