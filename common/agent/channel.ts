import { matches } from '../checks.ts'

/** The messages between the main process and the agent-host child process of the signed-in account. JSON only. */

export const startupPhases = [
  'profile',
  'model',
  'brand',
  'mentor',
  'video',
  'browser',
  'business',
  'productivity',
  'independent',
  'context',
  'media',
  'host',
] as const
export type StartupPhase = (typeof startupPhases)[number]

export type ToolErrorEnvelope = { error: { code: string; message: string } }

/** The answer to a pending call. */
type Outcome = { value?: unknown; error?: string }

export type ChildMessage =
  | { kind: 'progress'; phase: StartupPhase }
  | { kind: 'ready'; url: string }
  | { kind: 'fatal' }
  /** A stored file was damaged; `sentence` tells the user. */
  | { kind: 'damage'; sentence: string }
  | { kind: 'platform-session'; session: object | null }
  | { kind: 'credential-response'; requestId: number; configured?: boolean; error?: true }
  | ({ kind: 'mentor-response'; requestId: number } & Outcome)
  | ({ kind: 'article-response'; requestId: number } & Outcome)
  | {
      kind: 'mentor-resource'
      requestId: string
      operation: 'prepare' | 'search'
      text: string
      sessionId: string
    }
  | { kind: 'media'; requestId: string; sessionId: string; operation: string; args: object }
  | { kind: 'media-cancel'; requestId: string }
  | { kind: 'model'; requestId: string; body: string }
  | { kind: 'model-cancel'; requestId: string }
  | { kind: 'context'; requestId: number }

export type MainMessage =
  | { kind: 'credential'; requestId: number }
  | { kind: 'mentor'; requestId: number; input: unknown }
  | { kind: 'article'; requestId: number; input: unknown }
  | ({ kind: 'mentor-resource-response'; requestId: string } & Outcome)
  | { kind: 'media-response'; requestId: string; result: unknown }
  /** `chunk` is base64 of at most 64 KiB. */
  | { kind: 'model-response'; requestId: string; status?: number; chunk?: string; done?: true }
  | {
      kind: 'context-response'
      requestId: number
      context?: { categories: unknown; brandAssets: unknown }
      error?: true
    }
  | { kind: 'shutdown' }

export type HostMessage = ChildMessage | MainMessage

/** The ids of requests, as both processes check them. */
export const isRequestUuid = matches(/^[0-9a-f-]{36}$/)

export const mediaArgumentsLimit = 100_000
export const modelBodyLimit = 33_554_432
export const modelChunkBytes = 65_536
