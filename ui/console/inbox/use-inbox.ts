import { useQueryClient } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { usePicked } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { useConsoleRefreshOf } from '../shared/requests/catalog.ts'
import { type InboxMemory, inboxMemory } from './memory.ts'

export type Inbox = {
  userId: string
  memory: InboxMemory
  /** One write at a time: the controls wait meanwhile. */
  busy: boolean
  /** Runs `work` as the inbox's one operation; nothing happens while another one runs. */
  run(work: () => Promise<void>): Promise<void>
  /** The same for a press that must not be lost: it follows the running operation. */
  inTurn: InboxMemory['inTurn']
  /** Somebody who keeps the inbox busy for longer, such as a picture whose sending has no known outcome. */
  hold(who: string, held: boolean): void
  refresh(): void
}

const isHeld = (holders: Record<string, boolean>) => Object.values(holders).includes(true)

export function useInbox(userId: string): Inbox {
  const [memory] = useState(inboxMemory)
  const { holders, inTurn } = memory
  const busy = usePicked(holders, isHeld)
  const refreshOf = useConsoleRefreshOf()
  const refreshing = useLatest(refreshOf)

  const actions = useMemo(
    () => ({
      inTurn,
      hold: (who: string, held: boolean) => holders.set({ [who]: held }),
      async run(work: () => Promise<void>) {
        if (!isHeld(holders.read())) await inTurn(work)
      },
      refresh() {
        for (const group of ['conversation', 'messages', 'records']) void refreshing.current(group)
      },
    }),
    [holders, inTurn],
  )
  return useMemo(() => ({ userId, memory, busy, ...actions }), [userId, memory, busy, actions])
}

/** A colleague's or the cloud's newer answer in place of the one that is shown, until everything is read again. */
export function useSetQuery() {
  const queries = useQueryClient()
  return <Data>(key: readonly unknown[], change: (data: Data) => Data) =>
    void queries.setQueryData<Data>(key, data => data && change(data))
}
