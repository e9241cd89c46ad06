import type { ContentPart, Interaction, InteractionAnswer, TurnReason } from '#common/agent/events.ts'
import { nameOf } from '../file-addresses.ts'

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

/** The helper's to-do list: the last call holds the whole of it. */
export const todoTool = 'todo'

type Todo = { text: string; state: 'open' | 'doing' | 'done' }

const states: Record<string, Todo['state']> = {
  pending: 'open',
  in_progress: 'doing',
  done: 'done',
}

/** Nothing while the arguments aren't whole. */
export function todosOf(argsRaw: string): readonly Todo[] | null {
  try {
    const { items } = JSON.parse(argsRaw) as { items?: { text?: unknown; status?: unknown }[] }
    if (!Array.isArray(items)) return null
    return items.map(({ text, status }) => ({ text: String(text ?? ''), state: states[String(status)] ?? 'open' }))
  } catch {
    return null
  }
}

/** What a call is about, for its line: the first short text among its arguments. */
export function subjectOf(argsRaw: string): string {
  try {
    const { purpose, path, query, url, pattern, name, description } = JSON.parse(argsRaw) as Record<string, unknown>
    const file = typeof path === 'string' ? nameOf(path) : undefined
    const found = [purpose, description, query, file, url, pattern, name].find(value => typeof value === 'string')
    return typeof found === 'string' ? (found.split('\n')[0]?.slice(0, 80) ?? '') : ''
  } catch {
    return ''
  }
}
