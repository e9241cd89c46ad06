import type { Customer } from '#common/console/customers.ts'
import { cleanBridgeError, isMissing } from '#common/failure.ts'
import { shownInToast, tellWhile, toast } from '#ui/kit/notices/toasts.ts'
import { boundUser, requestsOfThisWorkspace, workspaceScopeKey } from '../../shared/requests/request.ts'
import { tellWhenBack } from '../../shared/requests/use-pending-request.ts'

/** Long enough to paste the link, see whose conversation it opens, and come back. */
const TIME_TO_STOP = 60_000

/**
 * Says that the link of a shared history was copied, and offers to close it. By then the user may have opened another
 * customer, enterprise or screen, so the notice names the customer and keeps to his enterprise.
 */
export function tellCopied(shareId: string, { id, name: whole }: Pick<Customer, 'id' | 'name'>): void {
  const name = shownInToast(whole, 12)
  const user = boundUser()
  const scope = workspaceScopeKey()
  const request = requestsOfThisWorkspace()
  /** If the session has ended meanwhile, the outcome waits for its own user. */
  const tell = (notice: () => void) => (boundUser() === user ? notice() : tellWhenBack(scope, notice))

  async function stop() {
    try {
      // After a lost answer the link may already be gone.
      await tellWhile('正在停止分享…', isMissing(request('DELETE', `/customers/${id}/shares/${shareId}`)))
      tell(() => toast.success('已停止分享，链接打不开了', { description: name }))
    } catch (error) {
      tell(() =>
        toast.error('分享没有停止，链接可能还打得开', {
          description: `${name}：${cleanBridgeError(error, '请重试')}`,
          duration: Number.POSITIVE_INFINITY,
          action: { label: '重试', run: stop },
        }),
      )
    }
  }
  toast.success('分享链接已复制', {
    description: name,
    duration: TIME_TO_STOP,
    action: { label: '停止分享', run: stop },
  })
}
