import { isId, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { accountIfAny } from '#ui/creation/cloud/account.ts'
import { leaveHandOff } from '#ui/helper/mentor-hand-off.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'

/** Opens a new conversation with the mentor; the question stands there unsent. */
export async function chatWithMentor(prompt: string): Promise<void> {
  const bridge = getDesktopBridge()
  const account = await accountIfAny(bridge.getSession)
  // An ordinary browser has no such method.
  if (!('mentorAgent' in bridge) || !account) throw new Failure('请在桌面客户端使用Kessa老师')
  const created = await bridge.mentorAgent({ operation: 'create' })
  if (!(await account.isStill())) return
  if (!isRecord(created) || !isId(created.id)) throw new Failure('导师对话未能打开，请重试')
  leaveHandOff(account.scope.ownerId, { sessionId: created.id, prompt })
  await navigate({ to: '/mentor' })
}
