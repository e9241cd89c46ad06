/*
 * Gives an agent the mentor's rules and two tools. Whenever a system prompt is assembled, the
 * plugin asks the main process for the current rules over the channel, strips outdated sentences
 * and adds the result to the prompt, followed by fixed delivery rules. The knowledge search uses
 * the same bridge with another operation, while the calendar tool works on a store in the home
 * folder. The last good rules live in a variable of `apply`, so they outlast failed requests but
 * not a restart.
 */
import { randomUUID } from 'node:crypto'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { pendingTable } from '#common/queues.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { defineTool } from '#platform/agent/index.ts'
import { type HostChannel, processChannel } from '../../channel.ts'
import { withContext } from '../../prompt-contexts.ts'
import { calendarTool } from './calendar-tool.ts'
import { createKnowledgeSearch, type KnowledgeSearchResult } from './knowledge-search.ts'
import { createCompanionStore } from './store.ts'

/**
 * The closing separator is matched too, so that none is left dangling: '普通问题默认 200 至 350 字；先问清楚。'
 * becomes '先问清楚。'.
 */
const lengthLimit = /(?:普通问题默认|默认控制在)\s*200\s*至\s*350\s*字[；。]?/g
const plainText = /使用纯文本和数字序号，不使用 Markdown 标记(?:或表情符号|、表情、内部 JSON 或工具流程报告)。?/g
const plainAnswer = /以纯文本、数字序号写成Kessa老师的普通回答[；。]?/g

/** Removes instructions for an older, short and plain style of answering from the cloud's rules. */
export const normalizeMentorRules = (value: unknown): string =>
  String(value ?? '')
    .replaceAll('先给明确判断，再给简短、可执行的步骤。', '先给明确判断，再按问题复杂度提供充分、可执行的步骤。')
    .replace(lengthLimit, '')
    .replace(plainText, '')
    .replace(plainAnswer, '')

/**
 * Follows the cloud's rules in the prompt, and stands alone until some have arrived.
 */
export const mentorDeliveryRules =
  '交付方式：根据任务复杂度和用户要求充分回答，不设固定字数，不限制纯文本。按需使用 Markdown、表格、图表、图片、音视频和 Word／Excel／PowerPoint／PDF 等办公成果。使用与生意帮手相同的完整 Harness 技能、工具、模型和权限流程；导师只在人设与 IP 知识上不同。保留其它工具提供的多模态、文件、浏览器与任务上下文。文件和媒体必须真实生成、验证后交付，不用文字描述冒充文件。'

/**
 * Upper bound for both operations; the request for rules is cancelled much earlier by `RULES_MS`.
 */
const WAIT_MS = 45_000

/** Requests the mentor's rules and knowledge from the cloud through the main process, as the account of this host. */
export function createMentorBridge(channel: HostChannel) {
  // Several requests may be under way on the one channel, so each answer is matched to its request
  // by a random id.
  const pending = pendingTable<unknown, string>(randomUUID)
  const lost = () => pending.failAll(new Failure('导师连接已断开'))
  const offs = [
    channel.onMessage(message => {
      // The channel carries other kinds of messages as well, which are not for this bridge.
      if (message.kind !== 'mentor-resource-response') return
      const { requestId, value, error } = message
      if (error === undefined) pending.settle(requestId, value)
      else pending.fail(requestId, new Failure(error))
    }),
    channel.onLoss(lost),
  ]
  return {
    async request(operation: 'prepare' | 'search', text: string, sessionId: string, signal?: AbortSignal) {
      // An already aborted signal fires no further event, so the listener below would never hear
      // of it; hence the check before anything is opened.
      if (!channel.connected || signal?.aborted) throw new Failure('导师连接已断开或请求取消')
      const { id, answer } = pending.open({ timeoutMs: WAIT_MS, onTimeout: () => new Failure('知识检索超时') })
      const cancelled = () => pending.fail(id, new Failure('导师请求已取消'))
      signal?.addEventListener('abort', cancelled, { once: true })
      // If sending fails, no answer will come; failing the request here spares the caller the full
      // time limit.
      channel.send({ kind: 'mentor-resource', requestId: id, operation, text, sessionId }, error => {
        if (error) pending.fail(id, error)
      })
      try {
        return await answer
      } finally {
        // The caller's signal may outlive this request, and listeners would pile up on it.
        signal?.removeEventListener('abort', cancelled)
      }
    },
    dispose() {
      for (const off of offs) off()
      lost()
    },
  }
}

export const name = 'morvia-ip-mentor-runtime'
export const inject = ['tools', 'environment', 'permissionPresets'] as const

const CONTEXT = 'morvia:mentor-rules'
/** Short, because the user shouldn't wait for fresh rules. */
const RULES_MS = 5000

const query = { type: 'string', description: '一个独立的短问题，1至160字' } as const

/** The mentor's own plugins: the rules, the knowledge base and the content calendar. */
export function apply(ctx: HostContext, _?: unknown, channel = processChannel()): void {
  const bridge = createMentorBridge(channel)
  const knowledge = createKnowledgeSearch((text, sessionId, signal) =>
    bridge.request('search', text, sessionId, signal),
  )
  ctx.effect(
    () => () => {
      knowledge.clear()
      bridge.dispose()
    },
    'morvia: mentor knowledge',
  )

  let rules = ''
  ctx.on('system-prompt/assemble', async (_assembly, { agent, signal }, next) => {
    // In a variable of its own: Node 20 drops a time limit that only `any` refers to.
    const limit = AbortSignal.timeout(RULES_MS)
    const late = AbortSignal.any([signal, limit])
    // Both run at once, so the prompt waits for the slower one, not for the sum. Only the request
    // for rules may fail quietly; an error from `next` still rejects the assembly.
    const [assembled, prepared] = await Promise.all([
      next(),
      bridge.request('prepare', '', agent.id, late).catch(() => null),
    ])
    // Anything but a record inside a record counts as no answer. A config without `rules` does
    // count, and empties them.
    const config = isRecord(prepared) && isRecord(prepared.config) ? prepared.config : null
    // On a failure the last known rules stay in force.
    if (config) rules = normalizeMentorRules(config.rules).trim()
    // Empty rules are filtered out, so the text doesn't begin with blank lines.
    return withContext(assembled, CONTEXT, [rules, mentorDeliveryRules].filter(Boolean).join('\n\n'))
  })

  const tools = ctx.use('tools')
  tools.register(
    defineTool<{ query?: string; queries?: string[] }, KnowledgeSearchResult>({
      name: 'search_ip_knowledge',
      label: '查阅 IP 知识库',
      description:
        '在 IP 打造知识库中检索做法。把需要拆成 1 至 4 个互不依赖的短问题，放进一次调用的 queries；只有一个问题时用 query。一轮最多 6 个不同的问题，查过的会直接返回。status 为 unavailable 表示没能查到知识库，不等于没有相关内容。',
      parameters: { query, queries: { type: 'array', description: '几个独立的短问题', items: query } },
      execute: (args, { agent, turn, signal }) =>
        knowledge.execute(args, { sessionId: agent.session.id, turnKey: String(turn), signal }),
    }),
  )
  tools.register(calendarTool(ctx, createCompanionStore(ctx.use('environment').home)))
}
