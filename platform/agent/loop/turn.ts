/*
 * Drives one turn of an agent, from the logged user messages to a reason for its end. The session
 * log is the shared state: answers, tool calls and results are appended to it, and the next model
 * request is built from it again. A turn either compacts the conversation on request and ends, or
 * assembles the system prompt once, compacts earlier turns if the context is full, and then
 * alternates model calls with tool runs. The other two factories supply the prompt text and the
 * stream frames that `answerTurn` uses.
 */
import { randomUUID } from 'node:crypto'
import { basename } from 'node:path'
import type {
  AnswerBlock,
  LogEntry,
  StreamChunk,
  StreamFrame,
  ToolCallBlock,
  TurnReason,
  UserMessage,
} from '#common/agent/events.ts'
import { Failure } from '#common/failure.ts'
import type {
  Agent,
  Assembly,
  AssemblyInput,
  Execution,
  HostContext,
  HostServices,
  ModelConnection,
  PromptContext,
} from '../contract.ts'
import { callModel, type Draft, type SaidBlock } from '../model/client.ts'
import type { Providers } from '../model/providers.ts'
import type { LiveSession } from '../sessions/store.ts'
import { asksToCompact, compact, isFull } from './compaction.ts'
import { historyOf, type Message } from './history.ts'
import type { Tools } from './tools.ts'

/**
 * Bounds the model calls of the main loop. Calls made for a summary don't count towards it.
 */
const MOST_CALLS = 100

/** Stop reasons of a truncated answer: the token limit, or a full context window. */
const CUT_STOPS: readonly unknown[] = ['max_tokens', 'model_context_window_exceeded']
const CUT_CALL = '没有执行：这次回答太长，写到一半就断了。要分成几次来做，每次写短一些。'

export type TurnParts = { tools: Tools; providers: Providers; prompt: SystemPrompt; inTurn: InTurn }
type InTurn = <T>(signal: AbortSignal | undefined, call: () => Promise<T>) => Promise<T>

/**
 * Parts that aren't text still give an empty line: "a", a picture and "b" become "a\n\nb".
 */
const wordsOf = (messages: readonly UserMessage[]) =>
  messages
    .flatMap(({ content }) => content)
    .map(part => (part.type === 'text' ? part.text : ''))
    .join('\n')

const isCall = (block: AnswerBlock): block is ToolCallBlock => block.type === 'tool-call'

/**
 * Answers the prompts of the running turn: calls the model, runs its tool calls in order and calls it again, until it
 * asks for none. Model calls are never retried. Throws when the turn is cancelled or fails; received text is kept.
 */
export async function answerTurn(
  { tools, providers, prompt, inTurn }: TurnParts,
  { agent, session, signal, frames }: { agent: Agent; session: LiveSession; signal: AbortSignal; frames: Frames },
): Promise<TurnReason> {
  const { turn } = session.state
  // Splits the log: events before this index belong to earlier turns, which compaction may
  // summarise; those from it on are the running turn.
  const start = session.events.findLastIndex(({ type }) => type === 'turn/start')
  const messages = session.events.slice(start).flatMap(event => (event.type === 'user/message' ? [event.data] : []))
  const requestIds = messages.flatMap(({ source }) => (source.kind === 'user' ? [source.rpcId] : []))

  const found = providers.choice()
  if (!found) throw new Failure('还没有可用的模型，请先在设置中配置。', { code: 'MODEL_NOT_FOUND' })
  const { provider, model } = found
  const withPictures = model.input.includes('image')
  const window = model.contextWindow
  // Thinking blocks are sent back within their turn only, and no turn outlives the process: memory is enough.
  const answers = new Map<string, readonly SaidBlock[]>()
  // The whole turn uses one connection, even if the settings change: no other service accepts this one's thinking.
  let begunWith: ModelConnection | undefined

  /** Calls the model once. `shown`: the answer is streamed and logged, even one that breaks off. */
  async function call(system: string, talk: readonly Message[], options: { tools: boolean; shown: boolean }) {
    await session.flush()
    // Set by the first call that gets this far, which may be a summary, and reused by all later
    // calls of the turn.
    begunWith ??= await provider.connection()
    const connection = begunWith
    const offered = options.tools ? tools.described(agent.options.preset) : []
    // The smaller limit wins: 8000 for the connection and 4000 for the model give 4000. An empty
    // system prompt or tool list is left out of the request.
    const body = {
      model: model.id,
      max_tokens: Math.min(connection.maxTokens, model.maxTokens),
      stream: true,
      ...(system && { system }),
      ...(offered.length && { tools: offered }),
      messages: talk,
    }
    // Stays undefined if `inTurn` fails before it runs the callback, hence the optional access in
    // the error path.
    let draft: Draft | undefined
    const attempt = options.shown ? frames.attempt() : undefined
    // The id ties the logged message to its blocks with thinking in `answers`, which `history`
    // passes on. An interrupted answer gets no such entry, and empty content isn't logged at all.
    const log = (content: AnswerBlock[], interrupted: boolean) => {
      if (!content.length || !options.shown) return
      const id = randomUUID()
      if (draft && !interrupted) answers.set(id, draft.said())
      session.append([{ type: 'assistant/message', data: { interrupted, message: { id, content } } }])
    }
    try {
      await inTurn(signal, () => {
        // `callModel` returns the draft at once, before the answer settles. Storing it here keeps
        // the received text within reach when the promise rejects.
        const running = callModel({ connection, body, signal, chunk: piece => attempt?.chunk(piece) })
        draft = running.draft
        return running.answer
      })
      // Thrown inside the `try`, so that a refused answer takes the same path as a broken one: its
      // text is logged as interrupted and its attempt abandoned.
      if (draft?.stop === 'refusal')
        throw new Failure('模型不愿意接着写，这次回答没有完成。请换个说法再试；还是不行，就新建对话。', {
          code: 'REFUSED',
        })
    } catch (error) {
      // `text()` leaves out tool calls. They won't run after this error, so logging them would
      // leave calls without results.
      log(draft?.text() ?? [], true)
      attempt?.end('abandoned')
      throw error
    }
    if (!draft) throw new Failure('模型没有给出回答')
    const content = draft.content()
    log(content, false)
    attempt?.end('completed')
    return { content, cut: CUT_STOPS.includes(draft.stop) }
  }

  async function summarise(system: string, text: string) {
    const talk: Message[] = [{ role: 'user', content: [{ type: 'text', text }] }]
    const { content } = await call(system, talk, { tools: false, shown: false })
    return content.map(block => (block.type === 'text' ? block.text : '')).join('')
  }

  // Built anew for every request, because each round of the loop appends an answer and tool
  // results to the log.
  const history = () => historyOf(session.events, { workspace: session.workspace, withPictures, answers })

  if (asksToCompact(wordsOf(messages))) {
    const earlier = await historyOf(session.events.slice(0, start), {
      workspace: session.workspace,
      withPictures: false,
    })
    // Counts in the current turn's own events, unlike the automatic compaction further down, which
    // stops at `start`.
    const throughSeq = session.events.length
    if (earlier.length) await compact({ session, messages: earlier, throughSeq, window, ask: summarise })
    const text = earlier.length ? '已把前面的对话整理成摘要，可以接着聊。' : '这段对话还没有需要整理的内容。'
    const message = { id: randomUUID(), content: [{ type: 'text' as const, text }] }
    session.append([{ type: 'assistant/message', data: { interrupted: false, message } }])
    return { kind: 'completed' }
  }

  const system = await prompt.assemble({ signal, agent, turn, requestIds })
  // The check measures the whole history, including the new prompt, but only the turns before
  // `start` are summarised. It is made once, before the loop, and a first turn with nothing before
  // it skips it.
  if (start > 0 && isFull(system, await history(), window)) {
    const earlier = await historyOf(session.events.slice(0, start), {
      workspace: session.workspace,
      withPictures: false,
    })
    if (earlier.length) await compact({ session, messages: earlier, throughSeq: start, window, ask: summarise })
  }

  /** Tells the model why a tool call didn't run. */
  const neverRun = ({ id: callId, name, arguments: text }: ToolCallBlock, reason: string): LogEntry[] => [
    {
      type: 'tool/call',
      data: { name, label: tools.labelOf(agent.options.preset, name, text), callId, arguments: text },
    },
    {
      type: 'tool/result',
      data: { message: { toolCallId: callId, isError: true, content: [{ type: 'text', text: reason }] } },
    },
  ]

  /** Returns why the answer's further calls must not run, if the tool says so. */
  async function run({ id: callId, name, arguments: text }: ToolCallBlock): Promise<string | undefined> {
    // Filled by `dropRest` while the tool executes. The current call still finishes and its result
    // is logged; only the calls after it are affected.
    let dropped: string | undefined
    signal.throwIfAborted()
    const label = tools.labelOf(agent.options.preset, name, text)
    session.append([{ type: 'tool/call', data: { name, label, callId, arguments: text } }])
    await session.flush()
    // Checked again because the turn may have been cancelled during the flush; the tool must not
    // start then.
    signal.throwIfAborted()
    const exec: Execution = {
      signal,
      turn,
      requestIds,
      agent,
      callId,
      // Without a given name the file shows under the last part of its path: `/a/b.txt` becomes
      // `b.txt`.
      grant: (path, { name: shown = basename(path), presented } = {}) =>
        session.append([{ type: 'file/granted', data: { path, name: shown, callId, presented } }]),
      know: file => session.append([{ type: 'file/known', data: { ...file, callId } }]),
      dropRest: reason => {
        dropped = reason
      },
    }
    const result = await tools.run(name, text, exec)
    // The result is null only after a cancel, when the tool didn't return within its wind-down
    // time. A result that comes in time is logged even so, and the next line then ends the turn.
    if (result) session.append([{ type: 'tool/result', data: { message: { toolCallId: callId, ...result } } }])
    signal.throwIfAborted()
    return dropped
  }

  for (let calls = 0; calls < MOST_CALLS; calls++) {
    signal.throwIfAborted()
    const { content, cut } = await call(system, await history(), { tools: true, shown: true })
    const asked = content.filter(isCall)
    // Comes before the check for empty content, so an answer cut off before any text ends as
    // `max-tokens` and not as a failure. Its calls are logged with error results instead of being
    // run.
    if (cut) {
      // Their arguments may be incomplete.
      session.append(asked.flatMap(each => neverRun(each, CUT_CALL)))
      return { kind: 'max-tokens' }
    }
    // Thinking and blank text don't count as content, so an answer made of nothing else fails
    // here.
    if (!content.length) throw new Failure('模型没有给出回答，请换个说法再试。', { code: 'EMPTY_ANSWER' })
    if (!asked.length) return { kind: 'completed' }
    for (const [at, one] of asked.entries()) {
      const dropped = await run(one)
      // Compared with undefined, so even an empty reason stops the rest. If the first of three
      // calls drops the rest, the second and third get error results with its reason, and the loop
      // goes on to ask the model again.
      if (dropped === undefined) continue
      session.append(asked.slice(at + 1).flatMap(each => neverRun(each, dropped)))
      break
    }
  }
  // Reached when the last permitted answer still asked for tools. Those have run by now and their
  // results are in the log, so a new turn can build on them.
  throw new Failure(`这次已经连续做了 ${MOST_CALLS} 步，先停在这里。发送“继续”可以接着做。`, { code: 'TOO_MANY_CALLS' })
}

/** Assembles the system prompt: the registered texts, then what `system-prompt/assemble` adds for the turn. */
export function createSystemPrompt(root: HostContext) {
  const registered = new Set<PromptContext & { order: number; preset: string | null }>()

  return {
    service: (caller: HostContext): HostServices['systemPrompt'] => ({
      context: context =>
        caller.effect(() => {
          // A fresh object per registration: registering the same context twice gives two entries,
          // and each removal deletes just its own.
          const entry = { ...context, preset: caller.preset }
          registered.add(entry)
          return () => void registered.delete(entry)
        }, `prompt context ${context.name}`),
    }),

    async assemble(input: AssemblyInput): Promise<string> {
      const { preset } = input.agent.options
      // The sort is stable, so contexts of equal `order` keep the order in which they were
      // registered.
      const base: Assembly = {
        contexts: [...registered]
          .filter(entry => entry.preset === null || entry.preset === preset)
          .sort((a, b) => a.order - b.order)
          .map(({ name, text }) => ({ name, text })),
      }
      const handlers = root.handlers('system-prompt/assemble', preset)
      // Passes `base` to every handler; later handlers' changes reach an earlier one through the
      // promise that its third argument returns.
      const run = async (at: number): Promise<Assembly> => {
        const handler = handlers[at]
        return handler ? handler(base, input, () => run(at + 1)) : base
      }
      const { contexts } = await run(0)
      return contexts
        .map(({ text }) => text.trim())
        .filter(Boolean)
        .join('\n\n')
    },
  }
}

type SystemPrompt = ReturnType<typeof createSystemPrompt>

/**
 * Streams a model's answer as frames. The running attempt is also buffered, with merged chunks, for pages that begin to
 * watch in the middle.
 */
export function createFrames(send: (frame: StreamFrame) => void) {
  type Attempt = { attemptId: string; revision: number; chunks: StreamChunk[] }
  // At most one attempt is open. Starting another replaces it, after which `chunk` and `end` of
  // the older one do nothing.
  let open: Attempt | null = null

  // Merges a chunk into the last one if both are text or belong to the same tool call: "He" and
  // "llo" become "Hello". A new entry is a copy, because later merging changes it and the original
  // is also sent as a frame.
  function keep(chunks: StreamChunk[], chunk: StreamChunk) {
    const last = chunks.at(-1)
    if (chunk.type === 'text-delta' && last?.type === 'text-delta') last.text += chunk.text
    else if (chunk.type === 'tool-call-delta' && last?.type === 'tool-call-delta' && last.id === chunk.id)
      last.argumentsDelta += chunk.argumentsDelta
    else chunks.push({ ...chunk })
  }

  return {
    attempt() {
      const current: Attempt = { attemptId: randomUUID(), revision: 0, chunks: [] }
      open = current
      let index = 0
      // Every frame takes the next revision, so `start` has 1 and the first chunk 2.
      const next = () => ({ attemptId: current.attemptId, revision: ++current.revision })
      send({ ...next(), type: 'start' })
      return {
        chunk(chunk: StreamChunk) {
          if (open !== current) return
          keep(current.chunks, chunk)
          send({ ...next(), type: 'chunk', index: index++, chunk })
        },
        end(kind: 'completed' | 'abandoned') {
          if (open !== current) return
          open = null
          send({ ...next(), type: 'end', outcome: { kind } })
        },
      }
    },
    /** The running attempt so far, in merged frames whose revisions the next live frame continues. */
    soFar(): StreamFrame[] {
      if (!open) return []
      const { attemptId, revision, chunks } = open
      // Counts back from the latest revision. After a start and three chunks the revision is 4; if
      // they merged into two, the start gets 2 and the chunks 3 and 4, so the next live frame, 5,
      // follows on.
      const first = revision - chunks.length
      return [
        { attemptId, revision: first, type: 'start' },
        ...chunks.map((chunk, index): StreamFrame => {
          // Copied because the buffered chunk may still grow while the attempt runs.
          return { attemptId, revision: first + 1 + index, type: 'chunk', index, chunk: { ...chunk } }
        }),
      ]
    },
  }
}

export type Frames = ReturnType<typeof createFrames>
