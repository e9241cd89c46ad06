import { isRecord } from '#common/checks.ts'
import type { CompanionAction, CompanionActions, CompanionState } from '#common/companion/state.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'

type Input<Action extends CompanionAction> =
  Record<never, never> extends CompanionActions[Action]
    ? [input?: CompanionActions[Action]]
    : [input: CompanionActions[Action]]

export type CompanionOperation = <Action extends CompanionAction>(
  action: Action,
  ...input: Input<Action>
) => Promise<CompanionState>

/** The last answer. An older main process gives it no mark: then the state is sent whole every time. */
let last: (CompanionState & { mark?: string }) | undefined

/** Has the calendar's store do one thing; the answer is all that the account has there, afterwards. */
export const companionOperation: CompanionOperation = async (action, ...[input]) => {
  const bridge = getDesktopBridge()
  // An ordinary browser has no such method.
  if (!('mentorAgent' in bridge)) throw new Error('请在Morvia桌面客户端使用导师陪跑')
  // Another account's answer may take its place meanwhile.
  const held = last
  const given = action === 'read' ? { known: held?.mark } : input
  const answer = await bridge.mentorAgent({ operation: 'companion', action, input: given ?? {} })
  if (held?.mark && isRecord(answer) && answer.unchanged === held.mark) return held
  if (!isRecord(answer) || answer.schema !== 1 || !Array.isArray(answer.topics)) throw new Error('陪跑数据响应无效')
  last = answer as CompanionState
  return last
}
