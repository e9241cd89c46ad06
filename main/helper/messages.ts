/*
 * Dispatches the messages of the agent's child process by their kind. Some are requests for media,
 * mentor knowledge, a model or context, answered under the same `requestId`; others settle
 * requests waiting in `state.requests` or steer the start. The account may change during any wait,
 * so lookups verify the state before the work and again before they answer. Running calls are kept
 * on the state, where limits, duplicate checks and cancellation find them.
 */
import { join } from 'node:path'
import { type ChildMessage, isRequestUuid, mediaArgumentsLimit, modelBodyLimit } from '#common/agent/channel.ts'
import { isMediaOperation } from '#common/agent/media.ts'
import { resourceSessionId } from '#common/agent/mentor-policy.ts'
import { isRecord, isWhole } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { tellStoredDamage } from '#platform/node/stored-file.ts'
import { relayModelCall } from './model-relay.ts'
import { type AgentHostOptions, type HostState, sendTo } from './state.ts'
import type { Settle, Supervisor } from './supervisor.ts'

/**
 * Calls running at once: with eight under way, a ninth is answered as busy and not queued.
 */
const MOST_MEDIA_CALLS = 8
const MOST_MENTOR_LOOKUPS = 4

/** Handles the host child's messages. Malformed or late ones, and those of a former account, aren't answered. */
export function createMessageLoop(
  options: AgentHostOptions,
  supervisor: Pick<Supervisor, 'verify' | 'failStart'>,
  onReady: (state: HostState, url: unknown) => Promise<void>,
) {
  const { verify, failStart } = supervisor

  async function lookUpForMentor(state: HostState, message: ChildMessage & { kind: 'mentor-resource' }) {
    const { requestId, operation, text, sessionId } = message
    const isValid =
      verify(state) &&
      isRequestUuid(requestId) &&
      (operation === 'prepare' || operation === 'search') &&
      typeof text === 'string' &&
      text.length <= 2000 &&
      !text.includes('\0') &&
      resourceSessionId(sessionId)
    const running = state.mentorResources
    // A repeated id is dropped silently, since an answer would carry the id of the call that is
    // still running.
    if (!isValid || running.has(requestId)) return
    // Verifies at the time of answering, so a result that arrives after a change of account is
    // dropped.
    const answer = (outcome: { value?: unknown; error?: string }) =>
      verify(state) && sendTo(state, { kind: 'mentor-resource-response', requestId, ...outcome })
    // Returns before the id is added and outside the `try`, so a refused lookup takes no place and
    // frees none.
    if (running.size >= MOST_MENTOR_LOOKUPS) return void answer({ error: '导师检索繁忙，请稍后重试' })
    running.add(requestId)
    try {
      // The generation goes along so that the lookup itself can notice a change of account.
      const scope = { ownerId: state.owner, generation: state.generation ?? 0 }
      answer({ value: await options.mentorResources(operation, text, scope) })
    } catch {
      answer({ error: '导师知识服务暂不可用' })
    } finally {
      running.delete(requestId)
    }
  }

  async function runMedia(state: HostState, message: ChildMessage & { kind: 'media' }) {
    const { requestId, sessionId, operation, args } = message
    // The order matters: `isRecord` comes before the size check, because
    // `JSON.stringify(undefined)` gives no string to measure. The size counts bytes, so a Chinese
    // character takes three.
    const isValid =
      verify(state) &&
      isRequestUuid(requestId) &&
      typeof sessionId === 'string' &&
      sessionId.length >= 1 &&
      sessionId.length <= 256 &&
      isMediaOperation(operation) &&
      isRecord(args) &&
      Buffer.byteLength(JSON.stringify(args)) <= mediaArgumentsLimit
    const running = state.media
    if (!isValid || running.has(requestId)) return
    const answer = (result: unknown) => verify(state) && sendTo(state, { kind: 'media-response', requestId, result })
    if (running.size >= MOST_MEDIA_CALLS) {
      return void answer({ error: { code: 'BUSY', message: '生成请求较多，请等待当前操作结束' } })
    }
    // Kept under the request's id, where `media-cancel` finds it; the signal reaches the operation
    // through `context`.
    const abort = new AbortController()
    running.set(requestId, abort)
    try {
      const { owner, home } = state
      const context = { owner, home, workspace: join(home, 'workspace'), sessionId, signal: abort.signal }
      answer(await options.media(operation, args, context))
    } catch {
      answer({ error: { code: 'MEDIA_ERROR', message: '生成连接中断，请查询原方案，不要重新生成' } })
    } finally {
      // Runs after success and failure alike; otherwise eight failed calls would block media for
      // good.
      running.delete(requestId)
    }
  }

  async function giveContext(state: HostState, requestId: unknown) {
    // These ids are whole numbers from 1, unlike the UUIDs of the media, mentor and model
    // requests.
    if (!isWhole(requestId, 1) || !verify(state)) return
    const answer = (outcome: { context?: { categories: unknown; brandAssets: unknown }; error?: true }) =>
      verify(state) && sendTo(state, { kind: 'context-response', requestId, ...outcome })
    try {
      // Inside the `try` because taking fields from null or undefined throws; the child then gets
      // an error instead of no answer. Missing brand assets become null.
      const { categories, brandAssets = null } = (await options.getContext()) as Record<string, unknown>
      answer({ context: { categories, brandAssets } })
    } catch {
      answer({ error: true })
    }
  }

  function settleCall(state: HostState, message: { requestId: number; value?: unknown; error?: string }) {
    const { requests } = state
    // The account comes first: even a good value fails the request once the account has changed.
    // An error counts as soon as it is defined, so an empty string is one too.
    if (!verify(state)) requests.fail(message.requestId, new Failure('登录账号已变化'))
    else if (message.error !== undefined) requests.fail(message.requestId, new Failure(String(message.error)))
    else requests.settle(message.requestId, message.value)
  }

  // Mapped over all kinds, so a kind added to `ChildMessage` without a handler here doesn't
  // compile.
  type Handlers = {
    [Kind in ChildMessage['kind']]: (
      state: HostState,
      message: ChildMessage & { kind: Kind },
      settle: Settle,
    ) => unknown
  }
  const handlers: Handlers = {
    // Progress matters only until the view exists.
    progress: (state, { phase }) => verify(state) && !state.view && state.watchdog?.progress(phase),
    'mentor-response': settleCall,
    'article-response': settleCall,
    'mentor-resource': lookUpForMentor,
    'model-cancel': (state, { requestId }) => state.models.get(requestId)?.abort(),
    'media-cancel': (state, { requestId }) => verify(state) && state.media.get(requestId)?.abort(),
    media: runMedia,
    // Only the message is checked here. The running calls are handed to the relay, which refuses
    // one too many itself.
    model(state, { requestId, body }) {
      const isValid =
        isRequestUuid(requestId) &&
        verify(state) &&
        typeof body === 'string' &&
        Buffer.byteLength(body) <= modelBodyLimit
      if (!isValid) return
      return relayModelCall(
        { requestId, body },
        {
          owner: state.owner,
          calls: state.models,
          // A function, not a value, because the account can change while the answer is streaming.
          isCurrent: () => verify(state),
          send: part => sendTo(state, part),
          stream: options.assistantStream,
        },
      )
    },
    context: (state, { requestId }) => giveContext(state, requestId),
    damage: (state, { sentence }) => verify(state) && typeof sentence === 'string' && tellStoredDamage(sentence),
    // Ignored: it concerns the account page of an outside platform, which this program doesn't have.
    'platform-session': () => {},
    'credential-response'({ requests }, { requestId, configured, error }) {
      // Anything but a literal true counts as not configured.
      if (error) requests.fail(requestId, new Failure('暂时无法读取模型配置'))
      else requests.settle(requestId, configured === true)
    },
    fatal(state, _, settle) {
      failStart(state, settle, '生意帮手启动失败，请重试', 'itself')
    },
    ready(state, { url }, settle) {
      // Once there is a view or an origin, a further `ready` is ignored, so the interface isn't
      // loaded twice.
      if (state.view || state.origin) return
      // The start counts as done only when `onReady` has finished; if that rejects, the start
      // fails.
      onReady(state, url).then(settle.resolve, () => failStart(state, settle, '生意帮手界面加载失败，请重试'))
    },
  }

  return function onMessage(state: HostState, message: unknown, settle: Settle): void {
    // `Object.hasOwn` keeps out inherited names: a kind of `toString` would otherwise find a
    // function.
    if (!isRecord(message) || typeof message.kind !== 'string' || !Object.hasOwn(handlers, message.kind)) return
    // The compiler can't link the looked-up handler to the message's kind, so one kind stands for
    // all in the cast. The handler's promise isn't awaited, so each has to deal with its own
    // failures.
    const handle = handlers[message.kind as ChildMessage['kind']] as Handlers['fatal']
    handle(state, message as ChildMessage & { kind: 'fatal' }, settle)
  }
}
