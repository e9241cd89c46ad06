import type { Conversation, ConversationDetail } from '#common/console/conversations.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { customerRequest } from '../../shared/requests/request.ts'
import { detailKey } from '../queries.ts'
import { type Inbox, useSetQuery } from '../use-inbox.ts'

export type ControlAction = 'pin' | 'unpin' | 'assign' | 'end' | 'takeover' | 'disable_ai' | 'resume'
export type Control = (action: ControlAction, more?: { member_id?: string; staff_id?: string }) => Promise<boolean>

/** Changes who looks after the conversation, and whether it goes on. True once the cloud has done it. */
export function useControl({ userId, run, refresh }: Inbox, { id, version }: Conversation): Control {
  const setQuery = useSetQuery()
  return async (action, more) => {
    let done = false
    await run(async () => {
      try {
        const conversation = await customerRequest<Conversation>('PUT', `/conversations/${id}/control`, {
          action,
          expected_version: version,
          ...more,
        })
        setQuery<ConversationDetail>(detailKey(id, userId), detail => ({ ...detail, conversation }))
        done = true
      } catch (error) {
        toast.error(cleanBridgeError(error, '操作失败'))
      }
      refresh()
    })
    return done
  }
}
