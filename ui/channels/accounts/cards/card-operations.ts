import { useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import type { ChannelCardOperation, OperationAnswer } from '#common/channels/accounts.ts'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { offerWritten } from '#ui/console/shared/requests/refused-form.ts'
import { customerRequest, isOutdated, isUnclear, newRequestKey } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { useLatest } from '#ui/kit/use-latest.ts'

/**
 * Tracks the pending operation on an account's cards, started here or during an earlier visit. Until it has ended, no
 * other operation may start.
 */
export function useCardOperations(account: string, onEnded: () => void) {
  const path = `/channels/${account}/card-operations` as const
  const open = useQuery({
    queryKey: consoleKey('channel-card-operations', account),
    queryFn: () => customerRequest('GET', path),
    retry: false,
  })
  const [store] = useState(() => createStore<{ own: string; settled: readonly string[] }>({ own: '', settled: [] }))
  const { own, settled } = useStore(store)
  const [note, setNote] = useState('')
  const { busy, alone } = useAlone()
  const known = useLatest(open.data)

  const others = () => known.current?.items.filter(({ key }) => !store.read().settled.includes(key)) ?? []
  const pending = own || open.data?.items.find(({ key }) => !settled.includes(key))?.key || ''

  /** Marks an operation as settled. False if the cloud's list of pending operations can't be read. */
  async function settle(key: string): Promise<boolean> {
    const { isError } = await open.refetch()
    if (isError) return false
    store.set({ own: '', settled: [...store.read().settled, key] })
    return true
  }

  return {
    pending,
    note,
    busy,
    failure: open.error?.message ?? '',
    retry: () => void open.refetch(),
    isFree: pending === '' && open.data !== undefined && open.error === null,
    /** Registers the form's operation before it is sent. An empty key settles it. */
    async record(key: string): Promise<boolean> {
      if (!key) return settle(store.read().own)
      setNote('')
      if (others().some(other => other.key !== key)) return false
      store.set({ own: key, settled: store.read().settled.filter(each => each !== key) })
      return true
    },
    query: () =>
      alone(async () => {
        setNote('')
        try {
          let answer = await customerRequest('GET', `${path}/${pending}`).catch(error => {
            if (statusOf(error) !== 404) throw error
            return null
          })
          if (!answer) {
            const isSettled = await settle(pending)
            return setNote(isSettled ? '原操作请求尚未创建，可以重新操作。' : '操作请求暂时无法更新，请稍后重试。')
          }
          if (answer.status === 'unknown') answer = await customerRequest('POST', `${path}/${pending}/query`)
          if (answer?.status !== 'completed' && answer?.status !== 'failed')
            return setNote('操作结果尚未确认，请稍后查询原请求。')
          if (answer.status === 'failed') setNote(answer.message)
          await settle(pending)
          onEnded()
        } catch (error) {
          setNote(cleanBridgeError(error, '查询失败'))
        }
      }),
  }
}

/** `working`: the platform hasn't finished. Sending the same request again returns its state. */
type Phase = 'editing' | 'working' | 'unknown'

type Needs = {
  account: string
  onPending(key: string): Promise<boolean>
  onDone(): void
  /** A colleague has changed or deleted the card. */
  onOutdated(): void
}

/**
 * Creates, changes or deletes a card. The idempotency key is renewed only after the platform has refused a request, so
 * that a delayed one can't create a second card.
 */
export function useCardOperation({ account, onPending, onDone, onOutdated }: Needs) {
  const path = `/channels/${account}/card-operations` as const
  const [key, setKey] = useState(newRequestKey)
  const [phase, setPhase] = useState<Phase>('editing')
  const [message, setMessage] = useState('')
  const [error, setError] = useState('')
  /** The last body that was sent. A retry must repeat it, even if the card has been reloaded with a newer version. */
  const sent = useRef<ChannelCardOperation | null>(null)
  const { busy, alone } = useAlone()

  /** Resolves to true if the operation has succeeded. */
  async function take(answer: OperationAnswer): Promise<boolean> {
    const { status, message } = answer
    if (status === 'completed') {
      if (message) toast.success(message)
      // If this fails, the page still shows the operation as pending and offers to look it up.
      await onPending('')
      onDone()
      return true
    }
    if (status === 'failed') {
      await onPending('')
      setKey(newRequestKey())
      setError(message)
    } else setMessage(message)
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
