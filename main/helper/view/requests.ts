/*
 * Answers the calls that the bridge sends from the helper's page. Nearly all handlers start with
 * `need`, which finds the active host and checks that the call comes from the main frame of its
 * view. Handlers that wait for the mentor or a dialog verify the host again before they use the
 * result. Browser and account page requests have handlers too, but these refuse or do nothing.
 */
import { action } from '#common/agent/tour.ts'
import type { CompanionRequest } from '#common/bridge/index.ts'
import { hasOnly, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { Call } from '#platform/shell/index.ts'
import { type AgentHostOptions, type HostState, sendTo } from '../state.ts'
import type { Supervisor } from '../supervisor.ts'

/**
 * Missing ids are accepted, and so is a text of up to 160 characters.
 */
const isShortText = (value: unknown) => value === undefined || (typeof value === 'string' && value.length <= 160)

/** The requests of the helper's page to the main process, accepted from that page only. */
export function createViewRequests(
  options: AgentHostOptions,
  supervisor: Pick<Supervisor, 'active' | 'verify'>,
  mentor: (input: unknown) => Promise<unknown>,
) {
  const { shell, window } = options

  /** The host whose page has sent the event, from its main frame. */
  function owner({ page, mainFrame, url }: Call): HostState | null {
    const state = supervisor.active
    // The slash after the origin matters: without it, port 51234 would pass for a host on port
    // 5123.
    const isOwn =
      state?.view?.page === page && mainFrame && url.startsWith(`${state.origin}/`) && supervisor.verify(state)
    return isOwn ? state : null
  }
  function need(call: Call, refusal = '不允许的生意帮手请求'): HostState {
    const state = owner(call)
    if (!state) throw new Failure(refusal)
    return state
  }

  return {
    owns: (call: Call) => owner(call) !== null,

    async onboardingAction(call: Call, input: unknown): Promise<void> {
      // The expected token comes from the host's state, not from the page's input.
      options.onOnboardingAction(action(input, need(call).tourToken))
    },

    async openContext(call: Call): Promise<void> {
      need(call)
      options.onOpenContext()
    },

    async openCompanion(call: Call, input: unknown): Promise<{ opened: true }> {
      const state = need(call, '陪跑中心暂不可用')
      const isValid =
        hasOnly(input, ['view', 'topicId', 'batchId']) &&
        input.view === 'calendar' &&
        isShortText(input.topicId) &&
        isShortText(input.batchId)
      if (!isValid) throw new Failure('陪跑入口无效')
      const request = input as CompanionRequest
      // The page may name a topic or batch that has been deleted since, so the ids are looked up
      // in the calendar as it is now.
      const calendar = await mentor({ operation: 'companion', action: 'read', input: {} })
      if (!supervisor.verify(state)) throw new Failure('账号已变化')
      // An id that wasn't given counts as found. A given one is missing if the list isn't an
      // array.
      const holds = (list: unknown, id: string | undefined) =>
        id === undefined || (Array.isArray(list) && list.some(row => isRecord(row) && row.id === id))
      const isThere =
        isRecord(calendar) && holds(calendar.topics, request.topicId) && holds(calendar.batches, request.batchId)
      if (!isThere) throw new Failure('原选题已不存在，请打开日历查看')
      // The receiver can decline the request with a false answer, which the page then sees as a
      // failure.
      if (!options.onOpenCompanion(request)) throw new Failure('陪跑中心暂不可用')
      return { opened: true }
    },

    async pick(call: Call): Promise<string | null> {
      const state = need(call)
      // A dialog that returns no path leaves `path` undefined, which becomes null for the page.
      const [path] = await shell.openDialog(window(), { folder: true })
      if (!supervisor.verify(state)) throw new Failure('账号已变化')
      return path ?? null
    },

    async credentialPresence(call: Call): Promise<unknown> {
      const state = need(call)
      // Opened before the message is sent, because the message needs the id to which the host's
      // answer refers. Without an answer the request fails after 10 seconds.
      const { id, answer } = state.requests.open({
        timeoutMs: 10_000,
        onTimeout: () => new Failure('读取模型配置超时'),
      })
      sendTo(state, { kind: 'credential', requestId: id })
      return answer
    },

    // Not supported: guest pages and an account page of an outside platform.
    async browserAcquire(call: Call, _workspace: unknown): Promise<never> {
      // Checked first, so a foreign caller gets the general refusal and not the news that the
      // feature is unsupported.
      need(call)
      throw new Failure('生意帮手暂不支持内置浏览器')
    },
    async browserRelease(call: Call, _lease: unknown): Promise<never> {
      need(call)
      throw new Failure('生意帮手暂不支持内置浏览器')
    },
    platformBootstrap: (_: Call): null => null,
    async platformOpen(call: Call, _page: unknown, _bounds: unknown): Promise<never> {
      need(call, '不允许的账户页面请求')
      throw new Failure('没有可以打开的账户页面')
    },
    // Succeeds without an effect: `platformOpen` never opens a page that could be resized.
    async platformResize(call: Call, _bounds: unknown): Promise<void> {
      need(call, '不允许的账户页面请求')
    },
    async platformClose(call: Call): Promise<void> {
      need(call, '不允许的账户页面请求')
    },
  }
}
