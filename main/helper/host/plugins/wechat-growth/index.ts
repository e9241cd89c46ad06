/*
 * Registers one agent preset for writing articles: a persona that fixes the output contract, and
 * the time, web and submission plugins that it works with.
 */
import { builtIn } from '#common/agent/names.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { PRESET } from '../../growth/requests.ts'

export const inject = ['agentPresets'] as const

const persona =
  '你是Morvia公众号内容创作助手。严格依据本轮任务快照执行；按指定JSON契约返回结果，不输出Markdown代码围栏。事实来自提供资料或本轮可追溯来源，不能编造用户经历。'

/** The agents that write articles. Only the article engine uses them. */
export function apply(ctx: HostContext): void {
  // The last plugin is the package's `runtime` export. Its name resolves only while the package's
  // row in packages.ts lists `runtime` under `modules`.
  ctx.use('agentPresets').register({
    id: PRESET,
    name: '公众号内容创作',
    order: 2,
    description: '结合商户上下文、公众号定位与当前稿件完成选题、写作及修改。',
    plugins: [
      { id: 'persona', name: builtIn('vav-persona'), config: { prefix: persona, includeRuntimeContext: false } },
      { id: 'time-context', name: builtIn('vav-time-context') },
      { id: 'tool-web', name: builtIn('vav-tool-web'), config: { fetch: true, searchTimeoutMs: 60_000 } },
      { id: 'morvia-wechat-growth-runtime', name: '@morvia/vav-wechat-growth/runtime' },
    ],
  })
}
