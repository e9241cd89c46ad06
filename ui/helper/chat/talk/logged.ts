/*
 * Replays the log from its first to its last entry and derives the conversation's items, along
 * with the lookups that `itemsOf` needs to add streaming answers and unsent prompts. The lists and
 * maps share their objects: a later entry finds a step, question or to-do list and changes it in
 * place, so it stays where it first appeared. Entries therefore have to come in log order. Each
 * run builds new objects, so a result from an earlier run doesn't change.
 */
import type { LogData, LogEvent, UserMessage } from '#common/agent/events.ts'
import { shownFileName } from '#common/file-names.ts'
import { segmentsOf } from './attempt.ts'
import type { Item, ItemOf } from './item.ts'
import { todosOf, todoTool } from './item.ts'

/** The state of a conversation derived from its log. */
export type Logged = {
  items: readonly Item[]
  /**
   * By interaction id, including those already answered.
   */
  asked: ReadonlyMap<string, ItemOf<'asked'>>
  /** Queued prompts that no turn has processed yet. */
  waiting: ReadonlyMap<string, UserMessage>
  /** The ids of all prompts that the host has received. */
  known: ReadonlySet<string>
  /** The displayed labels of tools by name. */
  labels: ReadonlyMap<string, string>
  /**
   * Zero if no turn has started. `itemsOf` keys an early progress line with the number after this
   * one, so the key still fits once the turn starts.
   */
  lastTurn: number
  turn: { number: number; text: string; todos?: ItemOf<'todos'> } | null
}

/**
 * A user's prompt keeps the id under which the page sent it, so its item has the same key while
 * sending, waiting and logged.
 */
const requestOf = ({ id, source }: UserMessage) => (source.kind === 'user' ? source.rpcId : id)

export const preparedStep = (key: string, name: string, argsRaw: string): ItemOf<'step'> => ({
  kind: 'step',
  key,
  name,
  label: '',
  argsRaw,
  phase: 'preparing',
  isError: false,
  content: [],
})

/** Reduces the log to items. `shownAs` maps messages to the keys under which they were shown while streaming in. */
export function foldLog(events: readonly LogEvent[], shownAs: ReadonlyMap<string, string>): Logged {
  const items: Item[] = []
  const steps = new Map<string, ItemOf<'step'>>()
  const asked = new Map<string, ItemOf<'asked'>>()
  const waiting = new Map<string, UserMessage>()
  const labels = new Map<string, string>()
  const known = new Set<string>()
  let lastTurn = 0
  let turn: Logged['turn'] = null

  // A call usually shows up twice, in the answer and as `tool/call`; whichever comes first creates
  // the step, and the other finds it.
  function stepOf(key: string, name: string, argsRaw: string): ItemOf<'step'> {
    const known = steps.get(key)
    if (known) return known
    const item = preparedStep(key, name, argsRaw)
    steps.set(key, item)
    items.push(item)
    return item
  }

  /** Leaves out the tool calls of an interrupted answer; those that did run have log entries of their own. */
  function addAnswer({ interrupted, message }: LogData['assistant/message']) {
    // `at` also counts calls and blank texts, as it does while streaming; text, call, text gives
    // the keys `…/0` and `…/2`.
    segmentsOf(message.content).forEach((segment, at) => {
      if (segment.kind === 'text') {
        if (!segment.text.trim()) return
        const key = `${shownAs.get(message.id) ?? message.id}/${at}`
        items.push({ kind: 'answer', key, text: segment.text, live: false })
        // Separates answers by a blank line, with none before the first: `A` and `B` become
        // `A\n\nB`.
        if (turn) turn.text += `${turn.text && '\n\n'}${segment.text}`
      } else if (!interrupted && segment.name !== todoTool) stepOf(segment.id, segment.name, segment.argsRaw)
    })
  }

  function addTodos(argsRaw: string) {
    const todos = todosOf(argsRaw)
    if (!todos || !turn) return
    // Each turn has one list, at the place of its first call. Unreadable arguments leave the
    // previous list standing.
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
        // Messages from other sources count as known but aren't shown.
        if (event.data.source.kind === 'user')
          items.push({ kind: 'user', key, content: event.data.content, state: 'sent' })
        break
      }
      case 'assistant/message':
        addAnswer(event.data)
        break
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
        // To-do calls have no step, so their results are passed over.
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
        // Keyed by sequence number, so presenting the same path twice gives two items.
        if (presented) items.push({ kind: 'file', key: `file-${event.seq}`, path, name: shownFileName(name) })
        break
      }
      case 'session/compacted':
        items.push({ kind: 'compacted', key: `compacted-${event.seq}` })
        break
      case 'turn/end':
        // Takes over the key of the progress line, which it replaces.
        items.push({ kind: 'end', key: `turn-${event.data.turn}`, reason: event.data.reason, text: turn?.text ?? '' })
        turn = null
        break
    }
  }

  // Needs the complete loop: a step known only from an answer may get its label from a later call
  // of the same tool.
  for (const step of steps.values()) step.label ||= labels.get(step.name) ?? ''
  // Queued prompts have been received, too. Otherwise `itemsOf` would show one twice, as waiting
  // and as sending.
  for (const key of waiting.keys()) known.add(key)
  return { items, asked, waiting, known, labels, lastTurn, turn }
}
