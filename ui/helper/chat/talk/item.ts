import type { ContentPart, Interaction, InteractionAnswer, TurnReason } from '#common/agent/events.ts'
import type { Todo } from './todos.ts'

/** A prompt on its way to the host. */
export type Sending = { requestId: string; content: readonly ContentPart[]; failure?: string }

/** What the talk shows, from top to bottom. A key stays the same from the first piece of an answer to its place in the log. */
export type Item = { key: string } & (
  | {
      kind: 'user'
      content: readonly ContentPart[]
      state: 'sent' | 'waiting' | 'sending' | 'failed'
      failure?: string
    }
  | { kind: 'answer'; text: string; live: boolean }
  | {
      kind: 'step'
      name: string
      label: string
      argsRaw: string
      phase: 'preparing' | 'running' | 'result'
      isError: boolean
      content: readonly ContentPart[]
    }
  | { kind: 'asked'; asked: Interaction; answer?: InteractionAnswer }
  | { kind: 'todos'; todos: readonly Todo[] }
  | { kind: 'file'; path: string; name: string }
  | { kind: 'compacted' }
  | { kind: 'end'; reason: TurnReason | null; text: string; doing?: string }
)
export type ItemOf<Kind extends Item['kind']> = Extract<Item, { kind: Kind }>
