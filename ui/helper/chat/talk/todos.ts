/** The helper's to-do list: the last call holds the whole of it. */
export const todoTool = 'todo'

export type Todo = { text: string; state: 'open' | 'doing' | 'done' }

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
