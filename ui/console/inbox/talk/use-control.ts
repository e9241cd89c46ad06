import type { ConversationDetail } from '#common/console/conversations.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { customerRequest } from '../../shared/requests/request.ts'
import { detailKey, useDetailNow } from '../queries.ts'
import { type Inbox, useSetQuery } from '../use-inbox.ts'

export type ControlAction = 'pin' | 'unpin' | 'assign' | 'end' | 'takeover' | 'disable_ai' | 'resume'
export type Control = (action: ControlAction, more?: { member_id?: string; staff_id?: string }) => Promise<boolean>

/** Part of an operation that needs a person in charge: true once one is. `about` says what a failure was to do. */
export type BeManual = (about?: string) => Promise<boolean>

/** Changes who looks after the conversation, and whether it goes on. */
export function useControl({ userId, run, inTurn, refresh }: Inbox, detail: ConversationDetail) {
  const { id, name } = detail.conversation
  const setQuery = useSetQuery()
  const now = useDetailNow(detail, userId)

  // Another conversation may be open by the time that a failure is told.
  const change = async (action: ControlAction, more?: Parameters<Control>[1], about = name) => {
    try {
      const conversation = await customerRequest('PUT', `/conversations/${id}/control`, {
        action,
        expected_version: now().conversation.version,
        ...more,
      })
      setQuery<ConversationDetail>(detailKey(id, userId), detail => ({ ...detail, conversation }))
      return true
    } catch (error) {
      toast.error(cleanBridgeError(error, '操作失败'), { description: about })
      return false
    } finally {
      refresh()
    }
  }
  const beManual: BeManual = async about =>
    now().conversation.data.mode === 'manual' || change('takeover', undefined, about)

  /** True once the cloud has done it. */
  const control: Control = async (action, more) => {
    let done = false
    await run(async () => {
      done = await change(action, more)
    })
    return done
  }
  return {
    control,
    beManual,
    takeOver: () =>
      inTurn(async () => {
        await beManual()
      }),
  }
}
