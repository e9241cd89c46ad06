import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import type { ConversationDetail } from '#common/console/conversations.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { serialQueue } from '#common/queues.ts'
import { createStore, usePicked } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { consoleKey, useConsoleRefreshOf } from '../shared/requests/catalog.ts'
import { customerRequest, workspaceScopeKey } from '../shared/requests/request.ts'
import { accountMemory, createPendingMemory } from '../shared/requests/use-pending-request.ts'

/** A text on its way to the customer, as it was typed. */
export type Leaving = { typed: string }

/** What of `text` remains without `sent`; null where that no longer stands at its beginning. */
const without = (text: string, sent: string): string | null =>
  text === sent ? '' : text.startsWith(`${sent}\n`) ? text.slice(sent.length + 1) : null

/**
 * What is typed for each conversation. A text leaves its box when it is sent, so that the next one can be typed at once.
 * One that isn't sent comes back with those that were to follow it: a customer never gets the second half alone.
 */
export function createTypedTexts() {
  const texts = createStore<Record<string, string>>({})
  const leaving = createStore<Record<string, readonly Leaving[]>>({})
  const textOf = (id: string) => texts.read()[id] ?? ''
  const leavingOf = (id: string) => leaving.read()[id] ?? []
  let composing = false
  let waiting: (() => void)[] = []
  /** An input method in the middle of a word would leave its letters in a text that changes under it. */
  const change = (work: () => void) => (composing ? void waiting.push(work) : work())

  return {
    texts,
    leaving,
    compose(now: boolean) {
      composing = now
      if (now) return
      const works = waiting
      waiting = []
      for (const work of works) work()
    },
    /** Takes the text out of its box. */
    take(id: string): Leaving {
      const text = { typed: textOf(id) }
      texts.set({ [id]: '' })
      leaving.set({ [id]: [...leavingOf(id), text] })
      return text
    },
    /** False once it has arrived, or has come back together with one before it. */
    isLeaving: (id: string, text: Leaving) => leavingOf(id).includes(text),
    holds: ({ typed }: Leaving, sent: string) => without(typed, sent) !== null,
    /** The customer has got `sent`: it goes from where it stands by now. */
    arrived(id: string, sent: string) {
      const all = leavingOf(id)
      const text = all.find(({ typed }) => without(typed, sent) !== null)
      if (!text) return change(() => texts.set({ [id]: without(textOf(id), sent) ?? textOf(id) }))
      text.typed = without(text.typed, sent) ?? ''
      if (!text.typed) leaving.set({ [id]: all.filter(each => each !== text) })
    },
    /** Ends the way of a text. If it hasn't arrived, it stands in the box again, before what was typed meanwhile. */
    settle(id: string, text: Leaving) {
      const all = leavingOf(id)
      if (!all.includes(text)) return
      leaving.set({ [id]: [] })
      const back = all.map(({ typed }) => typed)
      change(() => texts.set({ [id]: [...back, textOf(id)].filter(Boolean).join('\n') }))
    },
  }
}

function createMemory(scope: string) {
  /** What keeps the inbox busy: a write goes on while another page is looked at. */
  const holders = createStore<Record<string, boolean>>({})
  const inOrder = serialQueue()
  let open = 0
  return {
    scope,
    typed: createTypedTexts(),
    sentTexts: createPendingMemory(),
    sentReplies: createPendingMemory(),
    holders,
    /** False when the account was signed out before its turn: the work must not run under another account. */
    async inTurn(work: () => Promise<void>): Promise<boolean> {
      open++
      holders.set({ run: true })
      try {
        return await inOrder(async () => {
          if (workspaceScopeKey() !== scope) return false
          await work()
          return true
        })
      } finally {
        open--
        if (open === 0) holders.set({ run: false })
      }
    },
  }
}
export type InboxMemory = ReturnType<typeof createMemory>

/**
 * The agent's drafts and pending messages, kept across page changes and sign-outs: without them a message of unknown
 * outcome would be typed again and could reach the customer twice.
 */
export const inboxMemory = accountMemory(createMemory)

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

const MEMBERS_EVERY = 30_000

export const useMembers = (userId: string) =>
  useQuery({
    queryKey: consoleKey('members', userId),
    queryFn: () => customerRequest('GET', '/members'),
    refetchInterval: MEMBERS_EVERY,
  }).data?.items ?? none

type Resource = 'channel' | 'quick_reply' | 'field' | 'tag' | 'tag_group'

/** What conversations are worked with; an older answer stays when a newer one fails. */
export const useResourceQuery = <Row extends object>(kind: Resource) =>
  useQuery({
    queryKey: consoleKey('records', 'conversation-resource', kind),
    queryFn: () => customerRequest('GET', `/conversation-resources/${kind}`) as Promise<{ items: Row[] }>,
  })
export const useConversationResource = <Row extends object = ConsoleRecord>(kind: Resource) =>
  useResourceQuery<Row>(kind).data?.items ?? none

const none: never[] = []

export const detailKey = (id: string, userId: string) => consoleKey('conversation', 'detail', id, userId)

export const useConversationDetail = (id: string, userId: string) =>
  useQuery({
    queryKey: detailKey(id, userId),
    queryFn: () => customerRequest('GET', `/conversations/${id}`),
    enabled: id !== '',
  })

/** For work that has waited: the conversation as it is known by now, not as the component was drawn with it. */
export function useDetailNow(drawn: ConversationDetail, userId: string): () => ConversationDetail {
  const queries = useQueryClient()
  return () => queries.getQueryData<ConversationDetail>(detailKey(drawn.conversation.id, userId)) ?? drawn
}
