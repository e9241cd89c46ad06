import { useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import type { AiStaff } from '#common/staff/records.ts'
import {
  CustomerRequestError,
  newRequestKey,
  saveRecord,
  workspaceScopeKey,
} from '#ui/console/shared/requests/request.ts'
import { tellWhenBack, usePendingRequest } from '#ui/console/shared/requests/use-pending-request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

type NewStaff = Pick<AiStaff, 'name' | 'data'>

/**
 * Creates one staff member per wizard: all requests use the same idempotency key. The request's content is kept and
 * sent again unchanged until the cloud refuses it for good.
 */
export function useStaffCreation() {
  const [opened] = useState(() => ({ key: newRequestKey(), scope: workspaceScopeKey() }))
  const kept = useRef<NewStaff | null>(null)
  const { busy: creating, alone } = useAlone()
  const request = usePendingRequest<NewStaff, AiStaff>({
    rule: 'with time-out',
    send: ({ name, data }) => saveRecord('staff', name, data, undefined, opened.key),
  })

  function checkScope() {
    if (workspaceScopeKey() !== opened.scope)
      throw new CustomerRequestError('企业或账号已变化，请重新打开创建向导', 409)
  }
  /** Sends the stored request. Resolves to null if the outcome is a failure or unclear; the user has been notified. */
  async function submit(content: NewStaff): Promise<AiStaff | null> {
    const outcome = await (request.open() ? request.query() : request.send(content))
    if (outcome.state === 'done') return outcome.value
    if (outcome.state === 'changed') tellWhenBack(opened.scope, () => tellOpen(content))
    if (outcome.state === 'refused' || outcome.state === 'unclear') {
      if (outcome.state === 'refused' && outcome.status !== 409) kept.current = null
      toast.error(outcome.message || '创建失败')
    }
    return null
  }
  /** After the account has changed, the wizard is gone, but the toast can still look up its request. */
  function tellOpen(content: NewStaff) {
    toast.warning(`退出登录时，新员工“${content.name}”还在创建`, {
      id: `new-staff:${opened.key}`,
      duration: Number.POSITIVE_INFINITY,
      action: {
        label: '查询原请求',
        run: () =>
          void alone(async () => {
            if (await submit(content)) toast.success(`新员工“${content.name}”已创建`)
            else if (request.open()) tellOpen(content)
          }),
      },
    })
  }
  /**
   * Resolves to the new staff member, or to null if the outcome is a failure or unclear. The user has been notified.
   */
  const create = (build: () => Promise<NewStaff> | NewStaff): Promise<AiStaff | null> =>
    alone(async () => {
      try {
        checkScope()
        if (!kept.current) {
          const built = await build()
          checkScope()
          kept.current = structuredClone(built)
        }
        return await submit(kept.current)
      } catch (error) {
        toast.error(cleanBridgeError(error, '创建失败'))
        return null
      }
    })
  return { creating, unclear: request.unclear && !creating, create }
}
