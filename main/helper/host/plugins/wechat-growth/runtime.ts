import type { GrowthHostAsk } from '#common/agent/article-request.ts'
import type { LogEvent } from '#common/agent/events.ts'
import type { Parameter } from '#common/agent/parameter.ts'
import { turnOf } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import { Failure, messageOf } from '#common/failure.ts'
import type { Agent, AssemblyInput, Execution, HostContext } from '#platform/agent/contract.ts'
import { defineTool } from '#platform/agent/index.ts'
import { expressionSubmissionFailures, growthContext, mostRefused } from '../../growth/requests.ts'
import { withContext } from '../../prompt-contexts.ts'
import { checkContent, checkExpression } from './check.ts'

export const name = 'morvia-wechat-growth-runtime'
export const inject = ['tools'] as const

const CONTEXT = 'morvia:article'
/** The profile's general prompts, for instance about media tools, are left out of article requests. */
const ownContexts = ['persona', 'time']

function orderText({ context, allowSearch, referenceUrl }: GrowthHostAsk): string {
  const reference = `参考页面：${referenceUrl}。先用 web_fetch 读取；读不到就用已有材料完成，不编造页面内容。`
  return [context, referenceUrl && reference, !allowSearch && '本轮不联网搜索，只用上面的资料。']
    .filter(Boolean)
    .join('\n\n')
}

const samePage = (one: unknown, other: string) =>
  typeof one === 'string' &&
  URL.canParse(one) &&
  URL.canParse(other) &&
  new URL(one).href.split('#')[0] === new URL(other).href.split('#')[0]

function refusalOf(request: GrowthHostAsk | undefined, tool: string, args: unknown): string | undefined {
  if (request?.allowSearch || (tool !== 'web_search' && tool !== 'web_fetch')) return undefined
  const isReference = tool === 'web_fetch' && isRecord(args) && samePage(args.url, request?.referenceUrl ?? '')
  return isReference ? undefined : '本轮不联网查资料，请用已有的材料完成。'
}

/**
 * The results of searches and pages, with the opened URLs. A refusal is left out: it quotes the refused answer.
 */
function foundIn(turn: readonly LogEvent[]): string {
  const results = turn.flatMap(event =>
    event.type === 'tool/result' && !event.data.message.isError ? [event.data.message] : [],
  )
  const answered = new Set(results.map(({ toolCallId }) => toolCallId))
  const calls = turn.filter(event => event.type === 'tool/call' && answered.has(event.data.callId))
  return JSON.stringify([calls, results])
}

const GIVE_UP = '已多次未通过检查，请不要再提交，用一句话说明原因后结束。'

/** The failure for the model, with the position of a JSON error. */
function faultOf(error: unknown, isLast: boolean): string {
  const { cause } = error instanceof Error ? error : {}
  const fault = `未通过检查：${messageOf(error)}${cause instanceof SyntaxError ? `（${cause.message}）` : ''}。`
  return fault + (isLast ? GIVE_UP : '请改正后重新提交完整结果。')
}

/** Adds a stage's request to its agent's prompt for that turn only, and validates the submitted answer. */
export function apply(ctx: HostContext): void {
  const tools = ctx.use('tools')
  const requestOf = ({ id }: Agent) => growthContext(ctx).get('growthRequests')?.of(id)

  tools.only(['web_search', 'web_fetch', 'submit_content', 'submit_expression'])

  const guards = new Map<string, () => void>()
  ctx.on('agent/created', ({ agent }) => {
    guards.set(
      agent.id,
      tools.guard(agent, (tool, args) => refusalOf(requestOf(agent), tool, args)),
    )
  })
  ctx.on('agent/disposed', ({ agent }) => {
    guards.get(agent.id)?.()
    guards.delete(agent.id)
  })

  ctx.on('system-prompt/assemble', async (_, input: AssemblyInput & { morviaPinnedContext?: true }, next) => {
    // The request already contains the business context from the time of the user's order.
    input.morviaPinnedContext = true
    const { contexts } = await next()
    const own = { contexts: contexts.filter(context => ownContexts.includes(context.name)) }
    const request = requestOf(input.agent)
    return request && input.requestIds.includes(request.key) ? withContext(own, CONTEXT, orderText(request)) : own
  })

  function submission<Result>(
    id: string,
    texts: { label: string; description: string },
    result: Parameter,
    check: (result: Result, request: GrowthHostAsk, read: () => string) => void,
  ) {
    function submit({ result: answer }: { result: Result }, { agent, requestIds }: Execution) {
      const request = requestOf(agent)
      if (!request || !requestIds.includes(request.key)) throw new Failure('本轮没有需要提交的内容。')
      const turn = turnOf(agent.session.snapshotEvents(), request.key)
      const left = mostRefused(request.resultSpec) - expressionSubmissionFailures(turn, 0)
      if (left <= 0) throw new Failure(GIVE_UP)
      try {
        check(answer, request, () => foundIn(turn))
      } catch (error) {
        throw new Failure(faultOf(error, left === 1), { cause: error })
      }
      return '已收到。请只回复“完成”，不要再调用工具。'
    }
    tools.register(
      defineTool<{ result: Result }, string>({
        name: id,
        ...texts,
        parameters: { result: { ...result, required: true } },
        execute: submit,
      }),
    )
  }

  submission<string>(
    'submit_content',
    { label: '提交内容', description: '提交本轮的最终结果。未通过检查时会说明原因，改正后再提交一次完整结果。' },
    { type: 'string', description: '本轮要求的JSON，写成一个字符串；不带代码围栏和说明' },
    checkContent,
  )
  submission<object>(
    'submit_expression',
    { label: '提交表达检查', description: '提交本轮的表达检查。未通过检查时会说明原因，改正后再提交一次。' },
    { type: 'object', description: '检查对象本身，不转成字符串' },
    checkExpression,
  )
}
