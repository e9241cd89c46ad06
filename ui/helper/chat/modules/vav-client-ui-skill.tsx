import type { PageContext, PageModule, ToolViewProps } from '../contract.ts'
import { rankByName, StepLine } from '../primitives.ts'

/** Skills after "/" in the composer, and their calls in the talk. */
export const inject: PageModule['inject'] = ['slots', 'inputTrigger', 'remote']

export function apply(ctx: PageContext) {
  const remote = ctx.use('remote')
  ctx.use('inputTrigger').registerSource({
    async candidates({ sessionId }, { query, signal }) {
      const result = await remote.call('skill/list', { sessionId }, signal)
      if (!result.ok) return []
      const candidates = result.value.items.map(({ id, name, description }) => ({
        name: id,
        label: name === id ? undefined : name,
        description,
      }))
      return rankByName(candidates, query)
    },
  })
  ctx
    .use('slots')
    .register({ name: 'tool.call.toolview', key: 'skill' }, (props: ToolViewProps) => <StepLine {...props} />)
}
