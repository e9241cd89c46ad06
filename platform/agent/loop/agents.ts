/*
 * Takes prompts into a conversation's log and answers them in a loop per agent, which closes one
 * turn and goes on while the log's state still shows an open one. `admit` appends the prompt,
 * opens a turn if none runs, and the loop in `drive` does the rest. The session's state holds the
 * inbox, the open turn and the asked questions, while the maps here hold just what lives in
 * memory: agents and pending answers. `cancel` and `close` never end a turn themselves. They abort
 * its signal, and the loop logs the end.
 */
import { randomUUID } from 'node:crypto'
import type { InteractionAnswer, StreamFrame, TurnReason, UserMessage } from '#common/agent/events.ts'
import { codeOf, sentenceOf } from '#common/failure.ts'
import type { Agent, HostContext, HostServices } from '../contract.ts'
import { RemoteError } from '../remote.ts'
import { closing, HOST_STOPPED, opening } from '../sessions/state.ts'
import type { LiveSession } from '../sessions/store.ts'
import { answerTurn, createFrames, type Frames, type TurnParts } from './turn.ts'

const MOST_WAITING = 20

type LiveAgent = Agent & {
  live: LiveSession
  frames: Frames
  /** Settles when all `agent/created` listeners have finished. */
  ready: Promise<void>
  /**
   * Null means that no turn is open: `start`, `cancel` and the loop all go by it.
   */
  controller: AbortController | null
  /** Prompts that were queued when the user pressed stop: they aren't answered either. */
  stopped: readonly UserMessage[]
  /**
   * The running loop. It can outlast `controller` for a moment, while the end of the last turn is
   * being saved.
   */
  driving: Promise<void> | null
}

/** The abort reason of a turn. */
class Stop extends Error {
  readonly reason: TurnReason
  constructor(reason: TurnReason) {
    super('The turn was stopped')
    this.reason = reason
  }
}

/** One agent for each conversation. It answers the queued prompts turn by turn, one turn at a time. */
export function createAgents({
  root,
  parts,
  model,
  report,
}: {
  root: HostContext
  parts: TurnParts
  model(): { provider: string; model: string }
  report(message: string, error: unknown): void
}) {
  const agents = new Map<string, LiveAgent>()
  const answers = new Map<string, (answer: InteractionAnswer) => void>()
  let closed = false

  async function tell(event: 'agent/created' | 'agent/disposed', agent: Agent) {
    await Promise.all(root.handlers(event, agent.options.preset).map(async handler => handler({ agent })))
  }

  function stream(agent: Agent, frame: StreamFrame) {
    for (const handler of root.handlers('agent/assistant-stream', agent.options.preset)) {
      // One failing listener must not keep the frame from the others or break the turn that sends
      // it.
      try {
        handler({ agent, frame })
      } catch (error) {
        report('A listener of the stream failed', error)
      }
    }
  }

  function agentOf(live: LiveSession): LiveAgent {
    const there = agents.get(live.id)
    if (there) return there
    const { preset } = live.state
    const agent: LiveAgent = {
      id: live.id,
      session: live,
      live,
      get running() {
        return live.state.open || live.state.inbox.length > 0
      },
      get options() {
        return { ...model(), preset }
      },
      frames: createFrames(frame => stream(agent, frame)),
      ready: Promise.resolve(),
      controller: null,
      stopped: [],
      driving: null,
    }
    // Registered before the listeners run, so that one that looks the agent up finds this one
    // instead of creating a second.
    agents.set(live.id, agent)
    agent.ready = tell('agent/created', agent)
    // The first turn awaits it and reports the failure.
    agent.ready.catch(() => {})
    return agent
  }

  async function turn(agent: LiveAgent, signal: AbortSignal): Promise<TurnReason> {
    try {
      // A rejected `ready` stays rejected, so later turns of this agent fail here too.
      await agent.ready
      const reason = await answerTurn(parts, { agent, session: agent.live, signal, frames: agent.frames })
      // A cancel at the last moment still counts: the prompts that it drops end for the same reason, unanswered.
      signal.throwIfAborted()
      return reason
    } catch (error) {
      // After a stop, whatever was thrown counts as its consequence: the turn ends with the stop's
      // reason and nothing is reported.
      if (signal.reason instanceof Stop) return signal.reason.reason
      report(`A turn of ${agent.id} failed`, error)
      return { kind: 'error', error: { message: sentenceOf(error, '回复未完成，请重试。'), code: codeOf(error) } }
    }
  }

  async function drive(agent: LiveAgent) {
    const { live } = agent
    while (agent.controller) {
      const reason = await turn(agent, agent.controller.signal)
      // If A and B are queued at the stop and C arrives before the turn has ended, A and B are
      // abandoned and C goes to `next`. Messages are compared by identity. Once closed, the whole
      // inbox is abandoned.
      const abandoned = live.state.inbox.filter(message => closed || agent.stopped.includes(message))
      const next = live.state.inbox.filter(message => !abandoned.includes(message))
      agent.stopped = []
      live.append(closing(live.state, reason, { abandoned, next }))
      // No await lies between reading the inbox and this line, so a prompt can't slip in between
      // and be left without a turn.
      agent.controller = live.state.open ? new AbortController() : null
      await live.flush().catch(error => report(`The end of a turn of ${agent.id} was not saved`, error))
    }
    agent.driving = null
  }

  /** Opens the turn synchronously, so that a cancel right after it finds something to cancel. */
  function start(agent: LiveAgent) {
    if (agent.controller) return
    agent.live.append(opening(agent.live.state, agent.live.state.inbox))
    agent.controller = new AbortController()
    // A prompt admitted while the loop saves its last turn finds `driving` still set. The loop
    // then sees the new controller and goes on, so two loops never run for one agent.
    agent.driving ??= drive(agent)
  }

  async function dispose(id: string) {
    const agent = agents.get(id)
    if (!agent) return
    agents.delete(id)
    await tell('agent/disposed', agent).catch(error => report(`The end of agent ${id} failed`, error))
  }

  const interactions: HostServices['interactions'] = {
    ask({ agent, callId, signal }, question) {
      const live = agents.get(agent.id)?.live
      if (!live || signal.aborted) return Promise.resolve({ kind: 'dropped' })
      const id = randomUUID()
      return new Promise(resolve => {
        const settle = (answer: InteractionAnswer) => {
          answers.delete(id)
          signal.removeEventListener('abort', drop)
          resolve(answer)
        }
        const drop = () => settle({ kind: 'dropped' })
        signal.addEventListener('abort', drop, { once: true })
        // Registered before the question is logged, so that whoever reacts to the entry can
        // already answer.
        answers.set(id, settle)
        live.append([{ type: 'interaction/asked', data: { ...question, id, callId } }])
      })
    },
  }

  return {
    interactions,
    list: (): Agent[] => [...agents.values()],
    get: (id: string): Agent | undefined => agents.get(id),
    agentOf,
    dispose,
    soFar: (id: string) => agents.get(id)?.frames.soFar() ?? [],

    /** Queues a prompt: the next turn answers it. Resolves when the prompt is on the disk. */
    async admit(live: LiveSession, message: UserMessage, title: string): Promise<void> {
      if (closed) throw new RemoteError('session/closing', '生意帮手正在关闭，请重新打开后再发送')
      if (live.state.inbox.length >= MOST_WAITING)
        throw new RemoteError('session/agent-busy', '等待回答的消息已有 20 条，请等前面的回答完成后再发送')
      live.append([
        { type: 'agent/inbox/spliced', data: { inserted: [message] } },
        ...(live.state.title || !title ? [] : [{ type: 'session/title', data: { title } } as const]),
      ])
      // Must follow the append, because the turn is opened with what the inbox holds.
      start(agentOf(live))
      await live.flush()
    },

    /** Interrupts the running turn and drops the prompts that are queued by now. */
    cancel(id: string): void {
      const agent = agents.get(id)
      if (!agent?.controller) return
      // A snapshot: prompts that arrive after the stop are still answered.
      agent.stopped = [...agent.live.state.inbox]
      agent.controller.abort(new Stop({ kind: 'interrupted' }))
    },

    answer(live: LiveSession, id: string, answer: InteractionAnswer): void {
      const settle = answers.get(id)
      const asked = live.state.interactions.get(id)
      if (!settle || !asked) throw new RemoteError('session/answer-late', '这个问题已经结束，不需要再回答')
      // A wrong kind leaves the question pending, so another answer can follow.
      if (answer.kind !== asked.kind) throw new RemoteError('gateway/bad-request', '回答的形式不对')
      // Logged before the asker resumes, so the answer precedes whatever the asker logs next.
      live.append([{ type: 'interaction/answered', data: { id, answer } }])
      settle(answer)
    },

    /** Aborts every running turn as failed, and waits until that is logged. */
    async close(): Promise<void> {
      // Set first, so that `admit` refuses new prompts and the loops drop the queued ones instead
      // of opening another turn.
      closed = true
      const running = [...agents.values()]
      for (const agent of running) agent.controller?.abort(new Stop(HOST_STOPPED))
      await Promise.all(running.map(({ driving }) => driving))
      for (const { id } of running) await dispose(id)
    },
  }
}

export type Agents = ReturnType<typeof createAgents>
