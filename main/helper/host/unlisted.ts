import { Failure } from '#common/failure.ts'
import type { Execution, HostContext } from '#platform/agent/contract.ts'

/**
 * Refuses a change of the user's things in a conversation that his list doesn't show. A screen has asked there, often
 * with strangers' texts: the title of a work could order a video.
 */
export function checkMayChange(ctx: HostContext, { agent }: Execution): void {
  if (!ctx.use('permissionPresets').isListed(agent.session))
    throw new Failure('这次只能查看和回答，不能制作、上传、保存或改动内容。请直接回答；用户想做的话，会自己来说')
}
