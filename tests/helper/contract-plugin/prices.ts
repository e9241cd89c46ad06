/*
 * Adds a fixed context and the tool `price_of`, and names the requests being answered in each
 * assembled prompt. The currency comes from the preset's config, so a call for 蛋糕 renders as 蛋糕：12
 * 元.
 */
import type { HostContext } from '#platform/agent/contract.ts'
import { defineTool } from '#platform/agent/index.ts'

export const inject = ['tools', 'systemPrompt'] as const

export function apply(ctx: HostContext, { currency }: { currency: string }) {
  ctx.use('systemPrompt').context({ name: 'shop:prices', order: 5, text: '价格以价目表为准。' })
  ctx.use('tools').register(
    defineTool<{ name: string }, { price: number }>({
      name: 'price_of',
      label: '查价目表',
      description: '查一款商品的价格',
      parameters: { name: { type: 'string', required: true } },
      output: { render: ({ name }, { price }) => `${name}：${price} ${currency}` },
      execute: () => ({ price: 12 }),
    }),
  )
  ctx.on('system-prompt/assemble', async (_, { requestIds }, next) => {
    // Contexts gathered further down the chain are kept, and this one follows them.
    const assembly = await next()
    return { contexts: [...assembly.contexts, { name: 'shop:today', text: `这次回答 ${requestIds.join('、')}` }] }
  })
}
