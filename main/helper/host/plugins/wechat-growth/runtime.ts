/*
 * Ties an agent to the article request it is working on. The request is looked up by agent id
 * whenever it is needed and then shapes three things: the prompt of its turn, the web addresses
 * that may be opened, and the check behind the two submit tools. A request counts for a prompt or
 * a submission only if its key is among the ids of the running turn. No failure counter is kept
 * here: refusals are counted from the session's events each time.
 */
import { addressesIn, pageOf, sourcesIn } from '#common/agent/addresses.ts'
import type { GrowthHostAsk } from '#common/agent/article-request.ts'
import { webTools } from '#common/agent/names.ts'
import type { Parameter } from '#common/agent/parameter.ts'
import { turnOf } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { Agent, AssemblyInput, Execution, HostContext } from '#platform/agent/contract.ts'
import { defineTool } from '#platform/agent/index.ts'
import { expressionSubmissionFailures, growthContext, mostRefused, refusalText } from '../../growth/requests.ts'
import { withContext } from '../../prompt-contexts.ts'
import { checkContent, checkExpression } from './check.ts'

export const name = 'morvia-wechat-growth-runtime'
export const inject = ['tools'] as const

const CONTEXT = 'morvia:article'
/** The profile's general prompts, for instance about media tools, are left out of article requests. */
const ownContexts = ['persona', 'time']

/**
 * Parts that do not apply come out as undefined, an empty string or false, and the filter drops
 * them before joining, so no blank paragraphs remain.
 */
function orderText({ context, allowSearch, referenceUrl }: GrowthHostAsk): string {
  const reference = `参考页面：${referenceUrl}。先用 web_fetch 读取；读不到就用已有材料完成，不编造页面内容。`
  return [context, referenceUrl && reference, !allowSearch && '本轮不联网搜索，只用上面的资料。']
    .filter(Boolean)
    .join('\n\n')
}

/**
 * Takes a new snapshot at each call, so searches and refusals from earlier in the same turn are
 * included.
 */
const turnIn = (agent: Agent, { key }: GrowthHostAsk) => turnOf(agent.session.snapshotEvents(), key)

/**
 * Why a stage may not search or open a page. The agent knows the shop's data, and a page could have it put them into an
 * address: it opens only what the user's request names and what its searches have found.
 */
function refusalOf(agent: Agent, request: GrowthHostAsk | undefined, tool: string, args: unknown): string | undefined {
  if (tool !== webTools.search && tool !== webTools.fetch) return undefined
  // Stays null for a search and for arguments that are no record; a fetch with a null page can
  // never pass the checks below.
  const page = tool === webTools.fetch && isRecord(args) ? pageOf(args.url) : null
  // Comes before the search switch, because the reference page may be read even when searching is
  // off.
  if (request && page && page === pageOf(request.referenceUrl)) return undefined
  if (!request?.allowSearch) return '本轮不联网查资料，请用已有的材料完成。'
  if (tool === webTools.search) return undefined
  // Three origins make an address known: the instruction, the context, and the sources found by
  // searches in this turn.
  const known = [addressesIn(request.instruction), addressesIn(request.context), sourcesIn(turnIn(agent, request))]
  const isKnown = page !== null && known.some(pages => pages.has(page))
  return isKnown ? undefined : '只能打开资料中给出的网址，或本轮搜索到的来源，网址要一字不差。'
}

const GIVE_UP = '已多次未通过检查，请不要再提交，用一句话说明原因后结束。'

/** Adds a stage's request to its agent's prompt for that turn only, and validates the submitted answer. */
export function apply(ctx: HostContext): void {
  const tools = ctx.use('tools')
  // Both the service and the request may be absent. The web tools and submissions are then
  // refused, and the prompt gets no order text.
  const requestOf = ({ id }: Agent) => growthContext(ctx).get('growthRequests')?.of(id)

  tools.only([...Object.values(webTools), 'submit_content', 'submit_expression'])

  // Holds the function that removes each agent's guard, by agent id, until the agent is disposed
  // of.
  const guards = new Map<string, () => void>()
  ctx.on('agent/created', ({ agent }) => {
    guards.set(
      agent.id,
      tools.guard(agent, (tool, args) => refusalOf(agent, requestOf(agent), tool, args)),
    )
  })
  ctx.on('agent/disposed', ({ agent }) => {
    guards.get(agent.id)?.()
    guards.delete(agent.id)
  })

  // The flag is set before `next()`, so that the handlers which that call runs find it on the
  // shared input. Their contexts are then cut down to the profile's own, with or without a
  // request.
  ctx.on('system-prompt/assemble', async (_, input: AssemblyInput & { morviaPinnedContext?: true }, next) => {
    // The request already contains the business context from the time of the user's order.
    input.morviaPinnedContext = true
    const { contexts } = await next()
    const own = { contexts: contexts.filter(context => ownContexts.includes(context.name)) }
    const request = requestOf(input.agent)
    // Without the key test, a later turn of the same agent would be given this order again.
    return request && input.requestIds.includes(request.key) ? withContext(own, CONTEXT, orderText(request)) : own
  })

  // Builds and registers one submit tool. Both tools share the turn test, the limit and the
  // wording of refusals, and differ only in the type of `result` and in the check.
  function submission<Result>(
    id: string,
    texts: { label: string; description: string },
    result: Parameter,
    check: (result: Result, request: GrowthHostAsk) => void,
  ) {
    function submit({ result: answer }: { result: Result }, { agent, requestIds }: Execution) {
      const request = requestOf(agent)
      if (!request || !requestIds.includes(request.key)) throw new Failure('本轮没有需要提交的内容。')
      const turn = turnIn(agent, request)
      // With a limit of 3 and 2 refusals so far, `left` is 1: the answer is still checked, but if
      // it fails, the message says to stop instead of asking for a correction. At 0 the answer is
      // not checked any more.
      const left = mostRefused(request.resultSpec) - expressionSubmissionFailures(turn, 0)
      if (left <= 0) throw new Failure(GIVE_UP)
      try {
        check(answer, request)
      } catch (error) {
        throw new Failure(refusalText(error, left === 1 ? GIVE_UP : '请改正后重新提交完整结果。'), { cause: error })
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
