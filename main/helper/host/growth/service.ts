/*
 * Starts, polls and cancels the writing requests of articles. An `ask` opens the conversation,
 * stores the request in the index and then sends its prompt; later calls work out the status from
 * the conversation's log and save only what the log can't tell. Operations run one after another
 * in a queue, and the index is opened at the first valid one. Beside the queue, a listener passes
 * the model's stream to the previews, which share the request's key with the index.
 */
import { readIn, sourcesIn } from '#common/agent/addresses.ts'
import { type GrowthHostAsk, type GrowthHostReceipt, validHostInput } from '#common/agent/article-request.ts'
import type { LogEvent } from '#common/agent/events.ts'
import { turnOf, wasAdmitted } from '#common/agent/receipts.ts'
import { codeOf, Failure, sentenceOf } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { sha256 } from '../../../sha256.ts'
import { isLogLost, limited } from '../session-calls.ts'
import { type GrowthHostRecord, type HostIndexStore, openHostIndex } from './host-index.ts'
import { loggedPreview, outcomeOf, publicToolStages } from './outcome.ts'
import { expressionSubmissionFailures, growthContext, isAboutWording, mostRefused, PRESET } from './requests.ts'
import { type ArticleStreams, createArticleStreams, streamsArticle } from './streams.ts'

const NOT_SENT = '生成请求未提交，请重试'
const SWITCHED_OFF: GrowthHostReceipt = {
  status: 'failed',
  message: '插件“公众号内容创作”已关闭。请打开生意帮手的“设置”，在“插件”中启用它，再重新生成',
}
const LOST: GrowthHostReceipt = {
  status: 'failed',
  message: '本次生成的记录已损坏，无法取回结果，原稿已保留。请重新生成',
}

/** The operations on a request: start, poll, cancel. */
function createOperations({
  ctx,
  index,
  streams,
}: {
  ctx: HostContext
  index: HostIndexStore
  streams: ArticleStreams
}) {
  // The workspace comes first because the session needs its id. Its failure is reworded for the
  // user, with the original kept as the cause.
  async function createSession(sessionId: string): Promise<void> {
    const { workspace } = await limited(signal => ctx.use('workspaceController').initializeDefault(signal)).catch(
      cause => {
        throw new Failure(sentenceOf(cause, '文章工作区无法打开'), { cause })
      },
    )
    const { workspaceId } = workspace
    await ctx.use('sessionController').create({ sessionId, workspaceId, agentPreset: PRESET })
  }

  async function read(sessionId: string): Promise<{ events: readonly LogEvent[]; isOurs: boolean }> {
    if (!index.hasSession(sessionId)) throw new Failure('文章会话不存在')
    const { session, events } = await ctx.use('sessionQuery').readSession(sessionId)
    return { events, isOurs: session.agentPreset === PRESET }
  }

  async function logOf(sessionId: string): Promise<readonly LogEvent[]> {
    const { events, isOurs } = await read(sessionId)
    if (!isOurs) throw new Failure('文章会话不匹配')
    return events
  }

  async function openSession(sessionId: string): Promise<void> {
    if (!index.hasSession(sessionId)) {
      // The session is created before the index lists it. If creation fails, the index doesn't
      // know the session, and the next `ask` tries again.
      await createSession(sessionId)
      await index.addSession(sessionId)
    }
    const { events, isOurs } = await read(sessionId)
    // The workspace may have created the session for another agent. It is still empty, so the agent can be changed.
    if (!isOurs && !events.some(({ type }) => type === 'turn/start' || type === 'user/message'))
      await createSession(sessionId)
    // Reads the session once more, since creating it again may not have changed its agent. If it
    // still belongs to another one, this throws before a request is stored.
    await logOf(sessionId)
  }

  const stopTurn = (sessionId: string) => ctx.use('sessionController').cancel({ sessionId })

  async function refuse(record: GrowthHostRecord): Promise<GrowthHostReceipt> {
    Object.assign(record, { state: 'failed', message: NOT_SENT })
    await index.close(record)
    return { status: 'failed', message: NOT_SENT }
  }

  /** A request's status. Without a log it counts as failed, or its article would wait for ever. */
  const receipt = (record: GrowthHostRecord): Promise<GrowthHostReceipt> =>
    readReceipt(record).catch(error => {
      if (isLogLost(error)) return LOST
      throw error
    })

  async function readReceipt(record: GrowthHostRecord): Promise<GrowthHostReceipt> {
    const { key, sessionId, resultSpec: spec, state } = record
    // Checked before the log is read: the stop is this service's own decision, and nothing found
    // in the log later may replace it.
    if (record.validationStopped) return { status: 'failed', message: '内容检查未通过，本次已停止，原稿已保留' }
    const events = await logOf(sessionId)
    // Requests are serialised: the earlier prompt was given up before this one, and can't arrive any more.
    if (state === 'prepared' && !wasAdmitted(events, key)) return refuse(record)

    const turn = turnOf(events, key)
    // Closing a record empties its instruction. The condition near the end uses that to close an
    // ended request once, however often it is polled.
    const hasEnded = turn.at(-1)?.type === 'turn/end'
    // Applies to stages about the wording, whose limit is 2: the first refusal leaves the model
    // another attempt, the second ends the request here.
    if (isAboutWording(spec) && expressionSubmissionFailures(turn, 0) >= mostRefused(spec)) {
      // Stopping comes before the flag. If it fails, the record stays unmarked and the next poll
      // tries again.
      if (!hasEnded) await stopTurn(sessionId)
      record.validationStopped = true
      streams.clear(key)
      await index.close(record)
      return { status: 'failed', message: '内容检查连续未通过，本次已停止，原稿已保留' }
    }
    const outcome = outcomeOf(events, turn, record)
    const report = {
      ...outcome,
      ...(outcome.status === 'succeeded' && { pages: [...sourcesIn(turn), ...readIn(turn)] }),
      stages: publicToolStages(turn, key),
      ...(streamsArticle(spec) && !record.cancelRequested && { preview: streams.read(key) ?? loggedPreview(turn) }),
    }
    // Best effort: the next request saves it, too.
    if (hasEnded && record.instruction) await index.close(record).catch(() => {})
    return report
  }

  async function ask(input: GrowthHostAsk): Promise<GrowthHostReceipt> {
    const { key, sessionId, instruction } = input
    // The fingerprint covers the whole input. Repeating the same `ask` returns the status of the
    // first one without a second prompt, while the same key with other content is refused.
    const fingerprint = sha256(JSON.stringify(input))
    const known = index.request(key)
    if (known && known.fingerprint !== fingerprint) throw new Failure('请求标识已用于其他文章任务')
    if (known) return receipt(known)

    try {
      await openSession(sessionId)
    } catch (error) {
      // No request has been stored yet, so the same key can be asked again once the plugin is
      // enabled.
      if (codeOf(error) === 'session/preset-unknown') return SWITCHED_OFF
      throw error
    }
    // Computing these receipts also settles earlier requests: one that was prepared but never
    // reached the log is marked as failed and no longer blocks the conversation. One that is still
    // running, or whose end is unclear, does.
    for (const earlier of index.requestsOf(sessionId)) {
      const { status } = await receipt(earlier)
      if (status === 'pending' || status === 'unknown') throw new Failure('请等待当前文章任务结束')
    }
    const record: GrowthHostRecord = { ...input, fingerprint, state: 'prepared' }
    // Stored before the prompt is sent. If the host stops in between, the record is found as
    // `prepared`, and the log shows whether the prompt arrived.
    await index.addRequest(record)

    try {
      const content = [{ type: 'text' as const, text: instruction }]
      const prompt = { sessionId, requestId: key, mode: 'queue' as const, content, clientTimeZone: 'Asia/Shanghai' }
      await limited(signal => ctx.use('sessionController').prompt(prompt, signal))
    } catch {
      // A failed or timed-out call doesn't prove that the prompt was lost, so the log decides. If
      // the prompt isn't there, the request is refused. If it is there, or the log can't be read,
      // the status is unknown and the record stays `prepared` for a later poll.
      const events = await logOf(sessionId).catch(() => null)
      if (events && !wasAdmitted(events, key)) return refuse(record)
      return { status: 'unknown', message: '连接已中断，请查询本次生成结果' }
    }
    record.state = 'accepted'
    await index.save()
    return { status: 'pending' }
  }

  async function cancel(key: string): Promise<GrowthHostReceipt> {
    const record = index.request(key)
    if (!record) throw new Failure('文章任务不存在')
    try {
      // The log's content isn't needed, but reading it shows that the session exists and belongs
      // to the right agent before its turn is stopped.
      await logOf(record.sessionId)
    } catch (error) {
      if (isLogLost(error)) return LOST
      throw error
    }
    await stopTurn(record.sessionId)
    // Set after the stop has succeeded, so a failed stop leaves the request uncancelled. From here
    // on the stream listener ignores its frames, and the cleared preview can't come back.
    record.cancelRequested = true
    streams.clear(key)
    await index.close(record)
    // Still pending: the next poll takes the final status from the log, where an answer accepted
    // before the stop may yet count if the turn succeeded.
    return { status: 'pending' }
  }

  async function request(key: string): Promise<GrowthHostReceipt> {
    const record = index.request(key)
    return record ? receipt(record) : { status: 'not_found' }
  }

  return { ask, cancel, request }
}

export type Operations = ReturnType<typeof createOperations>

export type GrowthHostService = { execute(input: unknown): Promise<GrowthHostReceipt> }

/**
 * Runs the writing stages of articles, each in its own agent conversation. Each request is sent to a model once; every
 * later poll reads the outcome from the conversation's log.
 */
export function createGrowthHostService(ctx: HostContext, home: string): GrowthHostService {
  // The operations read the index, wait and then write to it. Without the queue, two asks could
  // both find the conversation free and both send a prompt.
  const inOrder = serialQueue()
  const streams = createArticleStreams()
  // Assigned only after the index has been read, so a failed opening is tried again by the next
  // call. Until then `latestOf` finds nothing and stream frames are ignored.
  let opened: { index: HostIndexStore; operations: Operations } | null = null
  const latestOf = (sessionId: string) => opened?.index.latestOf(sessionId)

  async function open() {
    const index = await openHostIndex(home)
    opened = { index, operations: createOperations({ ctx, index, streams }) }
    return opened
  }

  growthContext(ctx).provide('growthRequests', () => ({ of: latestOf }))
  ctx.on('agent/assistant-stream', ({ agent, frame }) => {
    // A frame names its session but not the request, so it is credited to the latest one. That
    // holds because a new request must wait until the earlier ones have ended.
    const record = latestOf(agent.session.id)
    if (record && !record.cancelRequested && streamsArticle(record.resultSpec)) streams.accept(record.key, frame)
  })

  return {
    execute: input =>
      inOrder(async () => {
        if (!validHostInput(input)) throw new Failure('文章任务参数无效')
        const { operations } = opened ?? (await open())
        return input.operation === 'ask' ? operations.ask(input) : operations[input.operation](input.key)
      }),
  }
}
