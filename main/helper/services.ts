/*
 * Gives the main process mentor requests, articles and the phone's requests, launches and sockets
 * on top of the running agent host. Calls that need the host get it from `ensure()` and confirm
 * with `verify` that it still belongs to the signed-in account; `requestOf` and `openRemoteSocket`
 * check again after reading cookies. Mentor and article requests go to the child as messages and
 * wait in the `requests` table, while phone requests go over HTTP to the host's origin with the
 * partition's cookies. Calendar requests work without the host, straight from the store in the
 * account's folder.
 */
import { accountScope } from '#common/account.ts'
import { type GrowthHostReceipt, hostNotStarted, validHostInput } from '#common/agent/article-request.ts'
import { valid } from '#common/agent/mentor-policy.ts'
import type { RemoteAnswer, RemoteRequest } from '#common/agent/wire.ts'
import { hasExactly, isRecord } from '#common/checks.ts'
import type { CompanionAnswer, CompanionState } from '#common/companion/state.ts'
import { Failure, messageOf } from '#common/failure.ts'
import { CHANNEL_PATH } from '#common/phone/frames.ts'
import { createHarnessRemoteSocket, type RemoteSocket, type RemoteSocketEvents } from '../phone/carrier.ts'
import type { PageRequest } from '../phone/contract.ts'
import { createMobileLauncher, type HostCall, type RefusedCall } from '../phone/launcher/index.ts'
import { createCompanionStore } from './host/plugins/ip-mentor/store.ts'
import { accountHome, ownerKey } from './runtime.ts'
import { type AgentHostOptions, type HostState, sendTo } from './state.ts'
import type { Supervisor } from './supervisor.ts'

const ANSWER_MS = 45_000
const MOST_SOCKETS = 4

/** Version marks of calendar states. The store answers the identical object while its file is unchanged. */
const marks = new WeakMap<CompanionState, string>()

/**
 * The calendar with its version mark, or only the mark if the page already has this version: transferring thousands of
 * topics is slow.
 */
function companionAnswer(state: CompanionState, known: unknown): CompanionAnswer {
  // Keyed by the object itself: a page that sends back the mark it got for this object receives
  // only `unchanged`, while a new object gets a new mark and is sent whole.
  const mark = marks.get(state) ?? crypto.randomUUID()
  marks.set(state, mark)
  return known === mark ? { schema: 1, unchanged: mark } : { ...state, mark }
}

/** The host's interface for mentor, articles and phone. The host's URL and token never leave the main process. */
export function createHostServices(options: AgentHostOptions, supervisor: Supervisor) {
  const { shell, identity, snapshot } = options
  const { ensure, verify } = supervisor

  /** Sends a request to the child. A failure that mentions the original request leaves its outcome open. */
  function call(
    state: HostState,
    kind: 'mentor' | 'article',
    input: unknown,
    { late, lost }: { late: string; lost: string },
  ): Promise<unknown> {
    const { requests } = state
    // The entry is opened before sending, so that a message that can't be sent finds it and fails
    // it with `lost` at once instead of after 45 seconds.
    const { id, answer } = requests.open({ timeoutMs: ANSWER_MS, onTimeout: () => new Failure(late) })
    sendTo(state, { kind, requestId: id, input }, () => requests.fail(id, new Failure(lost)))
    return answer
  }

  async function companion({ action, input }: Record<string, unknown>): Promise<CompanionAnswer> {
    const home = accountHome(shell.folders.userData, ownerKey(identity()?.id))
    const scope = accountScope(snapshot, '登录账号已变化')
    const state = await createCompanionStore(home).execute(action, input)
    // Checked after the wait, since the account may have changed while the store worked on the
    // earlier one's folder.
    scope.check()
    return companionAnswer(state, isRecord(input) ? input.known : undefined)
  }

  async function mentor(input: unknown): Promise<unknown> {
    if (!valid(input) || !isRecord(input)) throw new Failure('导师请求无效')
    // The calendar needs no running host.
    if (input.operation === 'companion') return companion(input)
    const state = await ensure()
    if (!verify(state)) throw new Failure('登录账号已变化，请重新打开导师')
    return call(state, 'mentor', input, {
      late: '导师连接超时，请查询原请求',
      lost: '导师连接已断开，请查询原请求',
    })
  }

  async function wechatGrowth(input: unknown): Promise<GrowthHostReceipt> {
    if (!validHostInput(input)) throw new Failure('文章请求无效')
    const state = await ensure().catch(cause => {
      // The code marks a failure from before the request was sent to the child. The message stays
      // that of the original failure.
      throw new Failure(messageOf(cause), { code: hostNotStarted, cause })
    })
    if (!verify(state)) throw new Failure('登录账号已变化')
    const sentences = { late: '文章连接中断，请查询原任务', lost: '文章连接已断开' }
    return (await call(state, 'article', input, sentences)) as GrowthHostReceipt
  }

  const cookieHeader = async (state: HostState, url: string) =>
    (await state.partition.cookies(url)).map(({ name, value }) => `${name}=${value}`).join('; ')

  async function remoteRequest(call: PageRequest): Promise<Response> {
    call.signal?.throwIfAborted()
    const state = await ensure()
    call.signal?.throwIfAborted()
    return requestOf(state, call)
  }

  async function requestOf(state: HostState, { path, method, body, contentType, signal }: PageRequest) {
    // `//name/x` would resolve to another server, and so would `/\name/x`, which only the
    // comparison of origins below catches.
    const isPath = typeof path === 'string' && path.startsWith('/') && !path.startsWith('//')
    const url = isPath ? URL.parse(path, state.origin) : null
    if (!verify(state) || url?.origin !== state.origin) throw new Failure('生意帮手连接无效')
    const cookie = await cookieHeader(state, url.href)
    signal?.throwIfAborted()
    // Without this check, the request would go out with cookies read for an account that has since
    // changed.
    if (!verify(state)) throw new Failure('账号已变化')
    const response = await fetch(url, {
      method,
      body,
      headers: {
        Origin: state.origin,
        'Accept-Encoding': 'identity',
        ...(contentType && { 'Content-Type': contentType }),
        Cookie: cookie,
      },
      redirect: 'manual',
      signal,
    })
    // A refused response is never read, so its body is cancelled to release the connection.
    const give = () => response.body?.cancel().catch(() => {})
    if (!verify(state)) {
      give()
      throw new Failure('账号已变化')
    }
    // With `redirect: 'manual'` a redirect arrives here as a response instead of being followed,
    // and is refused.
    if (response.status >= 300 && response.status < 400) {
      give()
      throw new Failure('生意帮手会话尚未就绪')
    }
    // Other statuses, such as 404, are passed on; `callsOf` accepts 200 alone.
    return response
  }

  /** Bound to this host: a request of one account must not continue in the next one's host. */
  const callsOf =
    (state: HostState): HostCall =>
    async (method, args, signal) => {
      signal?.throwIfAborted()
      const request: RemoteRequest = { type: 'client-request', rpcId: crypto.randomUUID(), method, payload: { args } }
      const response = await requestOf(state, {
        path: `/api/${method}`,
        method: 'POST',
        body: JSON.stringify(request),
        contentType: 'application/json',
        signal,
      })
      if (response.status !== 200) {
        response.body?.cancel().catch(() => {})
        throw new Failure('帮手连接暂不可用')
      }
      const { result } = (await response.json()) as RemoteAnswer
      if (result?.ok === true) return result.value
      // The host's own refusal keeps its code as `remoteCode`, which the failure for another
      // status doesn't have.
      throw Object.assign<RefusedCall, object>(new Failure('帮手请求未完成'), { remoteCode: result?.error?.code })
    }

  async function mobileLaunch(input: unknown): Promise<unknown> {
    const state = await ensure()
    if (!verify(state)) throw new Failure('登录已变化')
    // One launcher per host state, reused by later calls; `dispose` in the supervisor closes it,
    // and the next host gets its own.
    state.launcher ??= createMobileLauncher({
      root: state.home,
      rpc: callsOf(state),
      current: () => verify(state),
      manageConversations: true,
    })
    const operation = isRecord(input) ? input.operation : undefined
    if (operation === 'helper.history') return state.launcher.history()
    if (operation === 'helper.status') return state.launcher.status((input as { key?: unknown }).key)
    return state.launcher.launch(input)
  }

  async function openRemoteSocket(input: RemoteSocketEvents & { path: string }): Promise<RemoteSocket> {
    const isWhole =
      hasExactly(input, ['path', 'onOpen', 'onMessage', 'onClose']) &&
      input.path === CHANNEL_PATH &&
      [input.onOpen, input.onMessage, input.onClose].every(each => typeof each === 'function')
    if (!isWhole) throw new Failure('不允许的生意帮手实时连接')
    const state = await ensure()
    const { sockets } = state
    if (!verify(state) || sockets.size >= MOST_SOCKETS) throw new Failure('生意帮手实时连接暂不可用')
    const cookie = await cookieHeader(state, `${state.origin}${CHANNEL_PATH}`)
    if (!verify(state)) throw new Failure('账号已变化')
    // Checked again: other sockets may have been opened meanwhile.
    if (sockets.size >= MOST_SOCKETS) throw new Failure('生意帮手实时连接暂不可用')
    const socket: RemoteSocket = createHarnessRemoteSocket({
      origin: state.origin,
      cookie,
      current: () => verify(state),
      onOpen: input.onOpen,
      onMessage: input.onMessage,
      onClose(code) {
        // Gives the place back before the caller hears of the close, so it can open a new socket
        // right away.
        sockets.delete(socket)
        input.onClose(code)
      },
    })
    // No `await` separates this from the second count. With three sockets open, two calls can both
    // pass the first count, but the one that resumes later then finds four and fails.
    sockets.add(socket)
    return socket
  }

  return { mentor, wechatGrowth, remoteRequest, mobileLaunch, openRemoteSocket }
}
