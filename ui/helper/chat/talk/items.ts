import type { Attempt } from './attempt.ts'
import type { Item, ItemOf, Sending } from './item.ts'
import { subjectOf, todoTool } from './item.ts'
import { type Logged, preparedStep } from './logged.ts'

/** Tools whose result appears as a card instead of a line. */
const cardTools = new Set(['ask_user', 'present'])

function streaming({ id, segments }: Attempt, labels: Logged['labels']): Item[] {
  return segments.flatMap((segment, at): Item[] => {
    if (segment.kind === 'text')
      return segment.text.trim() ? [{ kind: 'answer', key: `${id}/${at}`, text: segment.text, live: true }] : []
    if (segment.name === todoTool) return []
    const { name, argsRaw } = segment
    return [{ ...preparedStep(segment.id, name, argsRaw), label: labels.get(name) ?? '' }]
  })
}

/** Builds the conversation's items: the log, the streaming answer, then prompts that aren't in the log yet. */
export function itemsOf(logged: Logged, attempt: Attempt | null, sending: readonly Sending[]): Item[] {
  const { asked, waiting, known, lastTurn, turn } = logged
  const items = [...logged.items, ...(attempt ? streaming(attempt, logged.labels) : [])]
  // No progress line while the helper waits for the user's answer.
  if (turn && ![...asked.values()].some(({ answer }) => !answer)) {
    const doing = turn.todos?.todos.find(todo => todo.state === 'doing')?.text
    items.push({ kind: 'end', key: `turn-${turn.number}`, reason: null, text: '', doing })
  }
  // Without a running turn, a queued prompt is about to start and isn't shown as waiting.
  for (const [key, { content }] of waiting) items.push({ kind: 'user', key, content, state: turn ? 'waiting' : 'sent' })
  const unknown = sending.filter(({ requestId }) => !known.has(requestId))
  for (const { requestId: key, content, failure } of unknown)
    items.push({ kind: 'user', key, content, state: failure ? 'failed' : 'sending', failure })
  // Shows the progress line at once after sending, before the host has started the turn.
  if (!turn && (waiting.size > 0 || unknown.some(({ failure }) => !failure)))
    items.push({ kind: 'end', key: `turn-${lastTurn + 1}`, reason: null, text: '' })
  return joined(items.filter(item => isSeen(item, asked)))
}

/** Hides duplicates: a command and its approval are shown as one item. */
function isSeen(item: Item, asked: ReadonlyMap<string, ItemOf<'asked'>>): boolean {
  if (item.kind === 'asked')
    return !(item.asked.kind === 'approval' && item.answer?.kind === 'approval' && item.answer.allow)
  if (item.kind !== 'step') return true
  if (cardTools.has(item.name) && !item.isError) return false
  for (const { asked: question, answer } of asked.values()) {
    if (question.callId === item.key && !(answer?.kind === 'approval' && answer.allow)) return false
  }
  return true
}

const subjects = new WeakMap<object, string>()
/** Cached by step, as arguments can be long and this runs for each streamed frame. */
function hasSubject(step: ItemOf<'step'>): boolean {
  const subject = subjects.get(step) ?? subjectOf(step.argsRaw)
  subjects.set(step, subject)
  return subject !== ''
}

/** Merges consecutive equal calls without a subject, such as repeated status checks, into one line. */
function joined(items: readonly Item[]): Item[] {
  const lines: Item[] = []
  for (const item of items) {
    const last = lines.at(-1)
    const isSameLook =
      item.kind === 'step' &&
      last?.kind === 'step' &&
      last.name === item.name &&
      last.label === item.label &&
      !last.isError &&
      !hasSubject(last) &&
      !hasSubject(item)
    if (isSameLook) lines[lines.length - 1] = { ...item, key: last.key }
    else lines.push(item)
  }
  return lines
}

const isSame = (one: object, other: object) => {
  const names = Object.keys(one)
  const read = (from: object, name: string) => (from as Record<string, unknown>)[name]
  return names.length === Object.keys(other).length && names.every(name => read(one, name) === read(other, name))
}

/** Reuses the objects of unchanged items, so that their memoised components don't render. */
export function keepSame(before: readonly Item[], now: Item[]): readonly Item[] {
  const known = new Map(before.map(item => [item.key, item]))
  const kept = now.map(item => {
    const old = known.get(item.key)
    return old && (old === item || isSame(old, item)) ? old : item
  })
  return kept.length === before.length && kept.every((item, at) => item === before[at]) ? before : kept
}
