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

/** The last answer, cached by its `mark`. Older main processes send no mark, and then the whole state each time. */
let last: (CompanionState & { mark?: string }) | undefined

/** Runs one operation in the calendar's store; resolves to the account's whole state after it. */
export const companionOperation: CompanionOperation = async (action, ...[input]) => {
  const bridge = getDesktopBridge()
  // Outside the desktop program the bridge lacks this method.
  if (!('mentorAgent' in bridge)) throw new Error('请在Morvia桌面客户端使用导师陪跑')
  // `last` may be replaced during the request, by another account's answer.
  const held = last
  const given = action === 'read' ? { known: held?.mark } : input
  const answer = await bridge.mentorAgent({ operation: 'companion', action, input: given ?? {} })
  if (held?.mark && isRecord(answer) && answer.unchanged === held.mark) return held
  if (!isRecord(answer) || answer.schema !== 1 || !Array.isArray(answer.topics)) throw new Error('陪跑数据响应无效')
  last = answer as CompanionState
  return last
}
