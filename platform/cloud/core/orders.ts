import type { PlainRecord } from '#common/checks.ts'
import { pause } from '#common/waiting.ts'
import type { JobFailure, JobHold, Jobs } from './jobs.ts'
import { json, pathPattern, Reply, refusal } from './route.ts'
import {
  type ArticleFault,
  articleFaults,
  latch,
  type ScriptedReplies,
  type ScriptedReply,
} from './scripted-replies.ts'

type When = 'before' | 'after'

/**
 * Faults for requests with this method (any, if absent) and path pattern (`/v1/jobs/<id>`, `/v1/*`): for one request or
 * as many as `times` says.
 */
type RequestOrder = { method?: string; path: string; times?: number | 'all' } & (
  | { do: 'lose'; when: When }
  | { do: 'answer'; when: When; status: number; body?: unknown }
  | { do: 'cut'; bytes: number }
  | { do: 'ignore-range' }
  | { do: 'delay'; ms?: number }
)

export type ConsoleOrder =
  | {
      do: 'customer'
      text?: string
      name?: string
      account?: string
      picture?: boolean
      /** The text of a file that is sent, too. */
      file?: string
      filename?: string
      /** The title of a note or video: the text is a comment on it, not a message. */
      below?: string
    }
  | ({ do: 'colleague'; name?: string } & (
      | { conversation: string; action: 'takeover' | 'end' | 'pause' }
      | { record: string; kind: string; rename?: string; data?: PlainRecord }
      | { record: string; kind: string; action: 'delete' }
    ))
  | { do: 'console-access'; access?: string; menus?: readonly string[] }

/** Closes the sockets on which desktops wait for their phones; without a code it stops sending on them. */
export type DesktopOrder = { do: 'desktop'; code?: number }

/**
 * Orders for the local cloud that simulate faults and other people, given in code by `order`, by hand by `/~orders`.
 *
 * lose          cuts the connection before the work, or after it was done
 * answer        answers this instead; a text is sent as an HTML page, as gateways do it
 * cut           cuts the connection after so many bytes of the answer
 * ignore-range  answers a range request with the whole file
 * delay         holds the request back before the work; without `ms` until the order is taken back
 * hold-jobs     jobs stop at a stage until the order is taken back; texts are jobs, too
 * fail-job      the next job of a kind fails, at a stage or at its end; a poster with the code compose_fix comes with
 *               its words over the picture's subject
 * say           the helper's model gives these answers, one per call; after a `halt` it is silent in mid-answer until the
 *               order is taken back
 * article       an article's review leaves a check open ("repair"), an answer doesn't fit ("invalid"), or one stops
 *               half-way until the order is taken back ("halt"); `times` as often
 * expire        ends an asset, a sign-in, a text-message code, or all access tokens of a user
 * sign-in       what the phone does in a sign-in by code picture: the one with this id, or the newest
 * token-life    how long access tokens live from now on
 * desktop       closes the desktops' sockets with this code; without one it stops sending on them
 * platform      the next request to a platform stands still until the order is taken back ("hold"), is unknown until it
 *               is queried ("unknown"), or fails ("fail"), which also applies to one that is held or unknown already
 *
 * In the workspace of the customer-service console that was opened last:
 * customer        a customer, known by the name or new, writes on an account, with a picture or a file if wished,
 *                 or a comment "below" a note or video
 * colleague       ends or takes a conversation, or changes or deletes a record, as the other people of the shop do
 * console-access  who sees the console ("internal_test", "intro_only"), and with which menus
 */
export type Order =
  | RequestOrder
  | ({ do: 'hold-jobs' } & JobHold)
  | ({ do: 'fail-job' } & JobFailure)
  | { do: 'say'; replies: ScriptedReply[] }
  | { do: 'article'; as: ArticleFault; times?: number }
  | { do: 'expire'; id: string }
  | { do: 'sign-in'; status: string; id?: string; phone?: string }
  | { do: 'token-life'; seconds: number }
  | DesktopOrder
  | PlatformOrder
  | ConsoleOrder

export type ActiveOrder = {
  id: number
  /** Settles when the order has met its first request or job. */
  met: Promise<void>
  /** Takes the order back and releases the requests and jobs that it holds. */
  end(): void
}

/** All faults that were ordered for one request. */
export type RequestFaults = {
  waits: Promise<unknown>[]
  before?: Reply | 'lose'
  after?: Reply | 'lose'
  cut?: number
  ignoreRange?: boolean
}

type Entry = { order: Order; pattern: RegExp | null; left: number; meet(): void; ended: Promise<void>; end(): void }

const replyOf = (status: number, body: unknown = { detail: '服务暂不可用，请稍后重试' }) =>
  typeof body === 'string'
    ? new Reply(status, { 'Content-Type': 'text/html; charset=utf-8' }, () => [body])
    : json(status, body)

/** The orders that are still in effect. */
export function createOrders(needs: {
  jobs: Jobs
  scriptedReplies: ScriptedReplies
  expire(id: string): void
  moveSignIn(move: { id?: string; status: string; phone?: string }): void
  setTokenLife(seconds: number): void
  atConsole(order: ConsoleOrder): void
  atDesktop(order: DesktopOrder): void
  platformFaults: PlatformFaults
}) {
  const { jobs, platformFaults, scriptedReplies, expire, moveSignIn, setTokenLife, atConsole, atDesktop } = needs
  const active = new Map<number, Entry>()
  let last = 0

  /** Returns a function that undoes the order; null if nothing can be undone. Calls `used` after its whole effect. */
  function carryOut(order: Order, met: () => void, used: () => void): (() => void) | null {
    switch (order.do) {
      case 'hold-jobs':
        return jobs.hold(order)
      case 'fail-job':
        return jobs.failNext(order, used)
      case 'say':
        if (!Array.isArray(order.replies) || !order.replies.length)
          throw refusal(422, 'Says what? "replies" is missing')
        return scriptedReplies.add(order.replies, met, used)
      case 'article':
        if (!articleFaults.includes(order.as))
          throw refusal(422, `Which way? "as" is one of ${articleFaults.join(', ')}`)
        return scriptedReplies.addFault(order.as, order.times ?? 1, met, used)
      case 'expire':
        expire(order.id)
        return null
      case 'sign-in':
        moveSignIn(order)
        return null
      case 'token-life':
        setTokenLife(order.seconds)
        return null
      case 'platform':
        return platformFaults.give(order, met, used)
      case 'customer':
      case 'colleague':
      case 'console-access':
        atConsole(order)
        return null
      case 'desktop':
        atDesktop(order)
        return null
      case 'lose':
      case 'answer':
      case 'cut':
      case 'ignore-range':
      case 'delay':
        if (typeof order.path !== 'string') throw refusal(422, 'Which requests? "path" is missing')
        if ((order.do === 'lose' || order.do === 'answer') && order.when !== 'before' && order.when !== 'after')
          throw refusal(422, 'Before or after the work? "when" is missing')
        return () => {}
      default:
        throw refusal(422, 'Unknown "do": see the orders in platform/cloud/core/orders.ts')
    }
  }

  return {
    give(order: Order): ActiveOrder {
      const id = ++last
      const met = latch()
      const ended = latch()
      const undo = carryOut(order, met.open, () => {
        active.delete(id)
        met.open()
      })
      const end = () => {
        if (active.delete(id)) undo?.()
        ended.open()
      }
      const pattern = 'path' in order ? pathPattern(order.path) : null
      const times = 'path' in order ? (order.times ?? 1) : 'all'
      const left = times === 'all' ? Number.POSITIVE_INFINITY : times
      if (undo) active.set(id, { order, pattern, left, meet: met.open, ended: ended.opened, end })
      return { id, met: met.opened, end }
    },

    list: () => [...active].map(([id, { order }]) => ({ id, ...order })),
    end: (id: number) => active.get(id)?.end(),

    meet(method: string, path: string): RequestFaults {
      const faults: RequestFaults = { waits: [] }
      for (const [id, entry] of active) {
        const { order, pattern, ended } = entry
        if (!('path' in order) || entry.left === 0 || !pattern?.test(path)) continue
        if (order.method !== undefined && order.method !== method) continue
        entry.left--
        entry.meet()
        if (order.do === 'lose') faults[order.when] = 'lose'
        if (order.do === 'answer') faults[order.when] = replyOf(order.status, order.body)
        if (order.do === 'cut') faults.cut = order.bytes
        if (order.do === 'ignore-range') faults.ignoreRange = true
        if (order.do === 'delay') faults.waits.push(order.ms === undefined ? ended : pause(order.ms))
        const holdsOn = order.do === 'delay' && order.ms === undefined
        if (entry.left === 0 && !holdsOn) active.delete(id)
      }
      return faults
    },
  }
}

const platformOutcomes = ['hold', 'unknown', 'fail'] as const
type PlatformOrder = {
  do: 'platform'
  as: (typeof platformOutcomes)[number]
  /** What the platform is doing; any work if absent. */
  kind?: string
  /** Why it fails. */
  message?: string
}

type PlatformEntry = { order: PlatformOrder; work: string; kind: string; met(): void; used(): void }

/** The faults ordered for requests to platforms. Each applies to one request and stays with it. */
export function createPlatformFaults() {
  const entries = new Set<PlatformEntry>()
  const fits = ({ kind }: PlatformOrder, name: string) => kind === undefined || kind === name
  const of = (work: string) => [...entries].find(entry => entry.work === work)

  function bind(entry: PlatformEntry, work: string, kind: string) {
    Object.assign(entry, { work, kind })
    entry.met()
  }
  function finish(entry: PlatformEntry) {
    entries.delete(entry)
    entry.used()
  }

  return {
    /** Returns a function that undoes the order and releases held work. */
    give(order: PlatformOrder, met: () => void, used: () => void): () => void {
      if (!platformOutcomes.includes(order.as)) throw refusal(422, `How? "as" is one of ${platformOutcomes.join(', ')}`)
      const entry: PlatformEntry = { order, work: '', kind: '', met, used }
      // Work that is already held or unknown is what the caller wants to see fail.
      const held = order.as === 'fail' && [...entries].find(({ work, kind }) => work && fits(order, kind))
      if (held) {
        bind(entry, held.work, held.kind)
        finish(held)
      }
      entries.add(entry)
      return () => entries.delete(entry)
    },
    /** Binds new work to the oldest order that fits it. */
    meet(work: string, kind: string) {
      const entry = [...entries].find(({ order, work }) => !work && fits(order, kind))
      if (entry) bind(entry, work, kind)
    },
    of: (work: string) => of(work)?.order,
    end(work: string) {
      const entry = of(work)
      if (entry) finish(entry)
    },
  }
}

type PlatformFaults = ReturnType<typeof createPlatformFaults>
