import type {
  ContentPart,
  Interaction,
  InteractionAnswer,
  LogEvent,
  TurnReason,
  UserMessage,
} from '#common/agent/events.ts'
import { type Attempt, type Segment, segmentsOf } from './attempt.ts'
import { type Todo, todosOf, todoTool } from './todos.ts'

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

export type TalkRecord = {
  events: readonly LogEvent[]
  attempt: Attempt | null
  sending: readonly Sending[]
  /** The key under which a logged message was already shown while it streamed in. */
  shownAs: ReadonlyMap<string, string>
}

/** Tools whose outcome is a card of its own. */
const cardTools = new Set(['ask_user', 'present'])

const requestOf = ({ id, source }: UserMessage) => (source.kind === 'user' ? source.rpcId : id)

export function itemsOf({ events, attempt, sending, shownAs }: TalkRecord): Item[] {
  const items: Item[] = []
  const steps = new Map<string, ItemOf<'step'>>()
  const asked = new Map<string, ItemOf<'asked'>>()
  const waiting = new Map<string, UserMessage>()
  const labels = new Map<string, string>()
  const known = new Set<string>()
  let lastTurn = 0
  let turn: { number: number; text: string; todos?: ItemOf<'todos'> } | null = null

  function stepOf(key: string, name: string, argsRaw: string): ItemOf<'step'> {
    const known = steps.get(key)
    if (known) return known
    const step = { kind: 'step', key, name, label: '', argsRaw, phase: 'preparing' } as const
    const item: ItemOf<'step'> = { ...step, isError: false, content: [] }
    steps.set(key, item)
    items.push(item)
    return item
  }

  /** A call of an answer that broke off never ran, unless the log says so. */
  function addSegments(key: string, segments: readonly Segment[], live: boolean, brokeOff = false) {
    segments.forEach((segment, at) => {
      if (segment.kind === 'text') {
        if (!segment.text.trim()) return
        items.push({ kind: 'answer', key: `${key}/${at}`, text: segment.text, live })
        if (turn) turn.text += `${turn.text && '\n\n'}${segment.text}`
      } else if (!brokeOff && segment.name !== todoTool) stepOf(segment.id, segment.name, segment.argsRaw)
    })
  }

  function addTodos(argsRaw: string) {
    const todos = todosOf(argsRaw)
    if (!todos || !turn) return
    if (turn.todos) turn.todos.todos = todos
    else {
      turn.todos = { kind: 'todos', key: `todos-${turn.number}`, todos }
      items.push(turn.todos)
    }
  }

  for (const event of events) {
    switch (event.type) {
      case 'agent/inbox/spliced':
        for (const message of event.data.inserted) waiting.set(requestOf(message), message)
        break
      case 'turn/start':
        lastTurn = event.data.turn
        turn = { number: lastTurn, text: '' }
        break
      case 'user/message': {
        const key = requestOf(event.data)
        waiting.delete(key)
        known.add(key)
        if (event.data.source.kind === 'user')
          items.push({ kind: 'user', key, content: event.data.content, state: 'sent' })
        break
      }
      case 'assistant/message': {
        const { interrupted, message } = event.data
        addSegments(shownAs.get(message.id) ?? message.id, segmentsOf(message.content), false, interrupted)
        break
      }
      case 'tool/call': {
        const { callId, name, label, arguments: argsRaw } = event.data
        labels.set(name, label)
        if (name === todoTool) addTodos(argsRaw)
        else Object.assign(stepOf(callId, name, argsRaw), { label, argsRaw, phase: 'running' })
        break
      }
      case 'tool/result': {
        const { toolCallId, isError, content } = event.data.message
        const step = steps.get(toolCallId)
        if (step) Object.assign(step, { phase: 'result', isError, content })
        break
      }
      case 'interaction/asked': {
        const item: ItemOf<'asked'> = { kind: 'asked', key: event.data.id, asked: event.data }
        asked.set(item.key, item)
        items.push(item)
        break
      }
      case 'interaction/answered': {
        const item = asked.get(event.data.id)
        if (item) item.answer = event.data.answer
        break
      }
      case 'file/granted': {
        const { path, name, presented } = event.data
        if (presented) items.push({ kind: 'file', key: `file-${event.seq}`, path, name })
        break
      }
      case 'session/compacted':
        items.push({ kind: 'compacted', key: `compacted-${event.seq}` })
        break
      case 'turn/end':
        items.push({ kind: 'end', key: `turn-${event.data.turn}`, reason: event.data.reason, text: turn?.text ?? '' })
        turn = null
        break
    }
  }

  if (attempt) addSegments(attempt.id, attempt.segments, true)
  for (const step of steps.values()) step.label ||= labels.get(step.name) ?? ''
  if (turn) {
    const doing = turn.todos?.todos.find(todo => todo.state === 'doing')?.text
    // While the user is asked, nothing goes on.
    if (![...asked.values()].some(({ answer }) => !answer))
      items.push({ kind: 'end', key: `turn-${turn.number}`, reason: null, text: '', doing })
  }
  for (const [key, { content }] of waiting) {
    known.add(key)
    // Nobody runs yet: it is about to begin, not to wait.
    items.push({ kind: 'user', key, content, state: turn ? 'waiting' : 'sent' })
  }
  let begins = !turn && waiting.size > 0
  for (const { requestId, content, failure } of sending) {
    if (known.has(requestId)) continue
    items.push({ kind: 'user', key: requestId, content, state: failure ? 'failed' : 'sending', failure })
    begins ||= !turn && !failure
  }
  // The answer is on its way from the press on, not from the host's first word.
  if (begins) items.push({ kind: 'end', key: `turn-${lastTurn + 1}`, reason: null, text: '' })
  return items.filter(item => isSeen(item, asked))
}

/** One line for each thing that happened: a command that was asked for, and the consent to it, are one. */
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

/** Whether a turn is open at the end of the log. */
export function isRunning(events: readonly LogEvent[]): boolean {
  for (let at = events.length - 1; at >= 0; at--) {
    const type = events[at]?.type
    if (type === 'turn/start' || type === 'turn/end') return type === 'turn/start'
  }
  return false
}

const isSame = (one: object, other: object) => {
  const names = Object.keys(one)
  const read = (from: object, name: string) => (from as Record<string, unknown>)[name]
  return names.length === Object.keys(other).length && names.every(name => read(one, name) === read(other, name))
}

/** Keeps every item that didn't change the same object, so that it isn't drawn again. */
export function keepSame(before: readonly Item[], now: Item[]): readonly Item[] {
  const known = new Map(before.map(item => [item.key, item]))
  const kept = now.map(item => {
    const old = known.get(item.key)
    return old && isSame(old, item) ? old : item
  })
  return kept.length === before.length && kept.every((item, at) => item === before[at]) ? before : kept
}
