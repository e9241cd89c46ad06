/** What the phone can request from this computer apart from the helper's page. */

export const personas = ['helper', 'corvane'] as const
export type Persona = (typeof personas)[number]

/** The body of a request. `key` is an idempotency key: the phone repeats it after an unclear answer. */
export type RemoteCall = { operation: string; args: Record<string, unknown>; key: string }

/** The path under which the relay serves the helper's page to the phone. */
export const HELPER_PATH = '/v1/desktop-relay/helper/'

/** The state of a task for the helper. "unknown": it may have arrived, so it is never sent again. */
export type LaunchStatus = 'unknown' | 'ready' | 'accepted' | 'failed'
export type LaunchReceipt = {
  id: string
  status: LaunchStatus
  sessionId: string | null
  /** The path of the helper's page with this conversation, for the phone. */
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
  /** The default conversation for tasks that don't name one. */
  shared: Partial<Record<Persona, { sessionId: string }>>
}

/** A video that this computer beautifies and uploads. */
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
