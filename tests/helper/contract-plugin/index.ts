/*
 * Registers the preset `shop-clerk`, guards the tools of each created agent and installs a remote
 * service that reports an agent's preset. The preset loads a second plugin, whose tool the guard's
 * rule is about.
 */
import type { HostContext } from '#platform/agent/contract.ts'
import { Remote, RemoteError, TypertRemoteService } from '#platform/agent/index.ts'

/** A plugin with an agent preset, a tool guard and a remote service. */

class Ledger extends TypertRemoteService {
  static inject = ['agents'] as const

  constructor(ctx: HostContext) {
    super(ctx, 'shopLedger')
  }

  read({ sessionId }: { sessionId: string }) {
    const agent = this.ctx.use('agents').get(sessionId)
    if (!agent) throw new RemoteError('gateway/bad-request', '没有这位帮手')
    return { preset: agent.options.preset }
  }

  /** Not exported, so remote callers can't reach it. */
  remove() {
    return {}
  }
}
Remote(Ledger, 'read')

export const inject = ['agentPresets', 'tools'] as const

export function apply(ctx: HostContext) {
  ctx.use('agentPresets').register({
    id: 'shop-clerk',
    name: '店员',
    order: 9,
    description: '报价',
    plugins: [{ id: 'prices', name: '@shop/contract/prices', config: { currency: '元' } }],
  })
  ctx.on('agent/created', ({ agent }) => {
    // A returned string refuses the call and becomes its error result; undefined lets it run. So
    // 蛋糕 passes and 配方 doesn't.
    ctx.use('tools').guard(agent, (_, args) => {
      const { name } = args as { name: string }
      return name === '配方' ? '配方不外传' : undefined
    })
  })
  ctx.plugin(Ledger)
}
