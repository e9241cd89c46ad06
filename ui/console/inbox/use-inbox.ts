import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import type { ConversationDetail } from '#common/console/conversations.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { serialQueue } from '#common/queues.ts'
import { askAtEnd, orRestart } from '#ui/kit/session/question-at-end.ts'
import { createStore, usePicked } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { consoleKey, useConsoleRefreshOf } from '../shared/requests/catalog.ts'
import { customerRequest, workspaceScopeKey } from '../shared/requests/request.ts'
import { accountMemory, createPendingMemory } from '../shared/requests/use-pending-request.ts'

/** A text that is being sent, as it was typed. */
export type OutgoingText = { typed: string }

/** A text in the composer that looks for a quick reply. With Chinese punctuation the key for "/" writes "、". */
export const isReplySearch = (text: string): boolean => /^[/、]/.test(text)

/** The rest of `text` after `sent` was removed from its beginning; null if it doesn't begin with it. */
const without = (text: string, sent: string): string | null =>
  text === sent ? '' : text.startsWith(`${sent}\n`) ? text.slice(sent.length + 1) : null

/**
 * The composer's text for each conversation. A text leaves the composer when it is sent, so that the next one can be
 * typed at once. If it fails it returns, together with all texts that were queued behind it: a customer never gets only
 * the second half.
 */
export function createTypedTexts() {
  const texts = createStore<Record<string, string>>({})
  const outgoing = createStore<Record<string, readonly OutgoingText[]>>({})
  const textOf = (id: string) => texts.read()[id] ?? ''
  const outgoingOf = (id: string) => outgoing.read()[id] ?? []
  let composing = false
  let waiting: (() => void)[] = []
  /**
   * Changes wait until an input method's composition has ended: changing the text during it would leave stray letters.
   */
  const change = (work: () => void) => (composing ? void waiting.push(work) : work())

  /** Ends the sending of a text. If it hasn't arrived it is put back, before the text that was typed meanwhile. */
  function settle(id: string, text: OutgoingText) {
    const all = outgoingOf(id)
    if (!all.includes(text)) return
    outgoing.set({ [id]: [] })
    const back = all.map(({ typed }) => typed)
    change(() => texts.set({ [id]: [...back, textOf(id)].filter(Boolean).join('\n') }))
  }

  return {
    texts,
    outgoing,
    compose(now: boolean) {
      composing = now
      if (now) return
      const works = waiting
      waiting = []
      for (const work of works) work()
    },
    /** Takes the text out of the composer to send it. */
    take(id: string): OutgoingText {
      const text = { typed: textOf(id) }
      texts.set({ [id]: '' })
      outgoing.set({ [id]: [...outgoingOf(id), text] })
      return text
    },
    /**
     * Takes the search for a quick reply out of the composer, so that the next words can be typed at once. Texts for the
     * customer stay. The returned function is for a reply that hasn't arrived: it puts back the texts that were queued
     * behind it, or else the search, unless something has been typed since.
     */
    takeSearch(id: string, search: string): () => void {
      let isTaken = false
      change(() => {
        isTaken = isReplySearch(search) && textOf(id) === search
        if (isTaken) texts.set({ [id]: '' })
      })
      return () => {
        const [next] = outgoingOf(id)
        if (next) return settle(id, next)
        change(() => {
          if (isTaken && !textOf(id)) texts.set({ [id]: search })
        })
      }
    },
    /** False once the text has arrived or was put back. */
    isOutgoing: (id: string, text: OutgoingText) => outgoingOf(id).includes(text),
    holds: ({ typed }: OutgoingText, sent: string) => without(typed, sent) !== null,
    /** `sent` has reached the customer: removes it wherever it is by now. */
    arrived(id: string, sent: string) {
      const all = outgoingOf(id)
      const text = all.find(({ typed }) => without(typed, sent) !== null)
      if (!text) return change(() => texts.set({ [id]: without(textOf(id), sent) ?? textOf(id) }))
      text.typed = without(text.typed, sent) ?? ''
      if (!text.typed) outgoing.set({ [id]: all.filter(each => each !== text) })
    },
    settle,
    /** Whether a text is on its way to a customer, or stands in a composer. */
    hasUnsent: () =>
      Object.values(outgoing.read()).some(all => all.length > 0) ||
      Object.values(texts.read()).some(text => text.trim() && !isReplySearch(text)),
  }
}

function createMemory(scope: string) {
  const typed = createTypedTexts()
  const sentReplies = createPendingMemory()
  const losesText = () => sentReplies.running || typed.hasUnsent()
  // Those of another account can't be deleted.
  askAtEnd(losesText, '“AI客服”里还有没发出的消息，请先发送或删除', orRestart)
  /** What keeps the inbox busy, by name. Writes continue while another page is shown. */
  const holders = createStore<Record<string, boolean>>({})
  const inOrder = serialQueue()
  let open = 0
  return {
    scope,
    typed,
    sentTexts: createPendingMemory(),
    sentReplies,
    holders,
    /**
     * Runs `work` after the operations before it. False if the account was signed out by then: it must not run for
     * another one.
     */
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
 * The agent's drafts and pending messages, which survive page changes and sign-outs: otherwise a message with an
 * unclear outcome would be typed again and could reach the customer twice.
 */
const inboxMemory = accountMemory(createMemory)

export type Inbox = {
  userId: string
  memory: InboxMemory
  /** True while a write is running; the controls are disabled. */
  busy: boolean
  /** Runs `work` unless another operation is running. */
  run(work: () => Promise<void>): Promise<void>
  /** Queues `work` behind the running operation, for clicks that must not be lost. */
  inTurn: InboxMemory['inTurn']
  /** Keeps the inbox busy for longer, such as for a picture with an unclear outcome. */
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

/** Puts a newer answer into the query cache until the query is fetched again. */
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

/** The resources for working with conversations. After a failed refetch the older answer is kept. */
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

/**
 * Returns the newest cached conversation, for work that continues after a wait and would otherwise use the one of its
 * render.
 */
export function useDetailNow(drawn: ConversationDetail, userId: string): () => ConversationDetail {
  const queries = useQueryClient()
  return () => queries.getQueryData<ConversationDetail>(detailKey(drawn.conversation.id, userId)) ?? drawn
}
