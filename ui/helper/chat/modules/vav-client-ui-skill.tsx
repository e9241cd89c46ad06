/*
 * Offers the session's skills, asked from the host for each query and ranked against it, and draws
 * a skill's call as an ordinary step line.
 */
import type { PageContext, PageModule, ToolViewProps } from '../contract.ts'
import { rankByName, StepLine } from '../primitives.ts'

/** Suggests skills after "/" in the composer, and shows their calls in the conversation. */
export const inject: PageModule['inject'] = ['slots', 'inputTrigger', 'remote', 'sessions']

const compact = { name: 'compact', label: '整理对话', description: '把前面的内容压缩成摘要，很长的对话可以继续' }

export function apply(ctx: PageContext) {
  const remote = ctx.use('remote')
  ctx.use('inputTrigger').registerSource({
    async candidates({ sessionId }, { query, signal }) {
      const result = await remote.call('skill/list', { sessionId }, signal)
      // If the host refuses, nothing is suggested, not even `compact`.
      if (!result.ok) return []
      // A label equal to the id is left out, so `rankByName` ranks it as a name, behind labels
      // that match equally well.
      const skills = result.value.items.map(({ id, name, description }) => ({
        name: id,
        label: name === id ? undefined : name,
        description,
      }))
      const { byId } = ctx.use('sessions').list.getSnapshot()
      // Summarising needs a conversation: `compact` is added only if the session is known not to
      // be blank, and follows skills of equal rank.
      return rankByName(byId[sessionId]?.blank === false ? [...skills, compact] : skills, query)
    },
  })
  ctx
    .use('slots')
    .register({ name: 'tool.call.toolview', key: 'skill' }, (props: ToolViewProps) => <StepLine {...props} />)
}
