import type { ContentPart, Interaction, InteractionAnswer, TurnReason } from '#common/agent/events.ts'
import { nameOf } from '../file-addresses.ts'

/** A prompt that is being sent or was refused. */
export type Sending = { requestId: string; content: readonly ContentPart[]; failure?: string }

/** An item of the conversation. Its key is stable from the first streamed segment to the logged message. */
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

/** The question or approval that waits for the user. */
export const pendingOf = (items: readonly Item[]) =>
  items.find((item): item is ItemOf<'asked'> => item.kind === 'asked' && !item.answer)

/** The tool that writes the helper's to-do list; each call contains the complete list. */
export const todoTool = 'todo'

type Todo = { text: string; state: 'open' | 'doing' | 'done' }

const states: Record<string, Todo['state']> = {
  pending: 'open',
  in_progress: 'doing',
  done: 'done',
}

/** Parses the arguments of a call; null while they are still streaming in. */
export function todosOf(argsRaw: string): readonly Todo[] | null {
  try {
    const { items } = JSON.parse(argsRaw) as { items?: { text?: unknown; status?: unknown }[] }
    if (!Array.isArray(items)) return null
    return items.map(({ text, status }) => ({ text: String(text ?? ''), state: states[String(status)] ?? 'open' }))
  } catch {
    return null
  }
}

/** A short description of a tool call, taken from its arguments. */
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
