import { useRef, useState } from 'react'
import type { ChannelCardOperation, OperationAnswer } from '#common/channels/accounts.ts'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import { offerWritten } from '#ui/console/shared/requests/refused-form.ts'
import { customerRequest, isOutdated, isUnclear, newRequestKey } from '#ui/console/shared/requests/request.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

/** `working`: the platform isn't done yet; the same request, sent again, tells how it stands. */
type Phase = 'editing' | 'working' | 'unknown'

type Needs = {
  account: string
  onPending(key: string): Promise<boolean>
  onDone(): void
  /** Somebody else has changed the card or taken it away. */
  onOutdated(): void
}

/**
 * One operation on a card. Its key stays the same until the platform has turned it down: a request that arrives late
 * can't become a second card.
 */
export function useCardOperation({ account, onPending, onDone, onOutdated }: Needs) {
  const path = `/channels/${account}/card-operations` as const
  const [key, setKey] = useState(newRequestKey)
  const [phase, setPhase] = useState<Phase>('editing')
  const [message, setMessage] = useState('')
  const [error, setError] = useState('')
  /** What went out last: the card may have been read again since, with another version. */
  const sent = useRef<ChannelCardOperation | null>(null)
  const { busy, alone } = useAlone()

  /** True once the card is as it was wanted. */
  async function take(answer: OperationAnswer): Promise<boolean> {
    const { status } = answer
    setMessage(status === 'failed' ? '' : answer.message)
    if (status === 'completed') {
      // Where that isn't noted, the page asks about it.
      await onPending('')
      onDone()
      return true
    }
    if (status === 'failed') {
      await onPending('')
      setKey(newRequestKey())
      setError(answer.message)
    }
    setPhase(status === 'failed' ? 'editing' : status === 'unknown' ? 'unknown' : 'working')
    return false
  }
  const run = async (work: () => Promise<boolean>): Promise<boolean> =>
    (await alone(() => {
      setError('')
      setMessage('')
      return work()
    })) === true

  return {
    phase,
    message,
    error,
    busy,
    refuse: setError,
    submit: (operation: ChannelCardOperation) =>
      run(async () => {
        if (!(await onPending(key))) {
          setError('操作请求暂时无法记录，请稍后重试。')
          return false
        }
        const body = (phase === 'working' && sent.current) || operation
        sent.current = body
        try {
          return await take(await customerRequest('POST', path, body, key))
        } catch (failure) {
          setError(cleanBridgeError(failure, '操作失败'))
          if (isOutdated(failure)) onOutdated()
          offerWritten(failure, body)
          const isOpen = isUnclear('upload', failure) || !(await onPending(''))
          setPhase(isOpen ? 'unknown' : 'editing')
          return false
        }
      }),
    query: () =>
      run(async () => {
        try {
          return await take(await customerRequest('POST', `${path}/${key}/query`))
        } catch (failure) {
          const isMissing = statusOf(failure) === 404 && (await onPending(''))
          if (isMissing) setPhase('editing')
          setError(isMissing ? '原操作请求尚未创建，可以重新操作。' : cleanBridgeError(failure, '操作失败'))
          return false
        }
      }),
  }
}
