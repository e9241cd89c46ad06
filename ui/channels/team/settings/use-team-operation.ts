import { useEffect, useRef } from 'react'
import type { TeamOperation, TeamOperationAnswer } from '#common/channels/team.ts'
import { statusOf } from '#common/failure.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { CustomerRequestError, customerRequest } from '#ui/console/shared/requests/request.ts'
import { usePendingRequest } from '#ui/console/shared/requests/use-pending-request.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'
import { useLatest } from '#ui/kit/use-latest.ts'

export const UNCONFIRMED = '操作结果尚未确认，请查询原请求。'

/** What has no end yet has no known outcome: nothing else may be sent in its place. */
function ended(answer: TeamOperationAnswer): TeamOperationAnswer {
  if (['succeeded', 'failed', 'cancelled'].includes(answer.status)) return answer
  throw new CustomerRequestError(UNCONFIRMED, 0)
}

/** Hands the team over or closes it. Neither can be taken back, so each is sent once and then only asked about. */
export function useTeamOperation({
  one,
  readAgain,
  onFinished,
}: {
  one: ReturnType<typeof useAlone>
  readAgain(): Promise<unknown>
  onFinished(action: TeamOperation['action']): void
}) {
  const refresh = useConsoleRefresh()
  const request = usePendingRequest<TeamOperation, TeamOperationAnswer>({
    rule: 'with time-out',
    send: async (body, key) => ended(await customerRequest('POST', '/team/operations', body, key)),
    async find(key) {
      try {
        return ended(await customerRequest('GET', `/team/operations/${key}`))
      } catch (error) {
        // Never stored: the dialog is free again, and this says why.
        if (statusOf(error) === 404) toastFailure(error)
        throw error
      }
    },
  })

  // With another owner the page may be taken away before the user could ask: he is told all the same.
  const left = useRef(false)
  /** The press on the dialog's main button. */
  const run = (operation: TeamOperation) =>
    one.alone(async () => {
      const { action } = request.body ?? operation
      let outcome = await (request.unclear ? request.query() : request.send(operation))
      if (outcome.state === 'unclear' && left.current) outcome = await request.query()
      if (outcome.state === 'done' && outcome.value.status === 'succeeded') {
        onFinished(action)
        void refresh()
        return
      }
      if (outcome.state === 'changed') return
      if (outcome.state === 'unclear') {
        toast[outcome.message === UNCONFIRMED ? 'info' : 'error'](outcome.message)
        return
      }
      if (outcome.state === 'done') toast.error('操作失败')
      if (outcome.state === 'refused') toast.error(outcome.message)
      if (!left.current) await readAgain()
    })

  const ask = useLatest(() => {
    const { unclear, body } = request
    if (unclear && body) void run(body)
  })
  useEffect(() => {
    left.current = false
    return () => {
      left.current = true
      ask.current()
    }
  }, [])

  return { unclear: request.unclear, run }
}
