import { wasAdmitted } from '#common/agent/receipts.ts'
import { isAmong, isKey, isRecord } from '#common/checks.ts'
import { HELPER_PATH, type LaunchHistory, type LaunchReceipt } from '#common/phone/calls.ts'
import { serialQueue } from '#common/queues.ts'
import { Refusal } from '../contract.ts'
import { readHistory, statusOf } from './history.ts'
import { createHost, type Host, type HostCall, type RefusedCall } from './host.ts'
import { fingerprintOf, type Launch, validateLaunch } from './input.ts'
import { createReceipts, type LaunchRecord, MOST_RECORDS } from './receipts.ts'
import { createTargets } from './targets.ts'

export type { HostCall, RefusedCall } from './host.ts'
export { validateLaunch } from './input.ts'

/** Error codes after which the prompt was certainly not accepted. After any other failure it may have arrived. */
const admittedNothing = isAmong<unknown>([
  'gateway/arguments-invalid',
  'gateway/bad-request',
  'session/invalid-time-zone',
  'session/attachment-invalid',
  'session/agent-busy',
])

export type MobileLauncher = ReturnType<typeof createMobileLauncher>

/**
 * Passes the phone's tasks to the helper: at most one prompt per idempotency key, also after lost connections, crashes
 * and restarts. A repeated or unclear request is looked up, never sent again.
 */
export function createMobileLauncher({
  root,
  rpc,
  current,
  clock = Date.now,
  manageConversations,
}: {
  /** The account's helper home. */
  root: string
  rpc: HostCall
  /** Whether the account and its host are still the ones that this launcher is for. */
  current(): boolean
  clock?: () => number
  manageConversations: boolean
}) {
  const host = createHost({ rpc, current, manageConversations })
  const receipts = createReceipts(root)
  const { records } = receipts
  const targetOf = createTargets({ host, receipts })
  const inOrder = serialQueue()
  const running = new Map<string, { fingerprint: string; receipt: Promise<LaunchReceipt> }>()

  async function ready() {
    host.check()
    await receipts.load()
    host.check()
  }

  function receiptOf(record: LaunchRecord): LaunchReceipt {
    const { key, created, sessionId } = record
    const status = statusOf(record)
    return {
      id: key,
      status,
      sessionId: created ? sessionId : null,
      path: created ? `${HELPER_PATH}?morvia_session=${encodeURIComponent(sessionId)}` : null,
      ...(status === 'failed' && { message: '请求未发送，请调整后重试' }),
    }
  }

  async function move(record: LaunchRecord, phase: LaunchRecord['phase']) {
    record.phase = phase
    await receipts.save()
  }

  /** Stores the request's phase before sending. If that fails, nothing was sent and the key may be reused. */
  async function prepare(record: LaunchRecord, phase: LaunchRecord['phase']) {
    records.set(record.key, record)
    try {
      await move(record, phase)
    } catch (error) {
      records.delete(record.key)
      throw error
    }
    host.check()
  }

  async function send(record: LaunchRecord, text: string) {
    let isAccepted = false
    try {
      const answer = await host.prompt(record.sessionId, record.key, text)
      isAccepted = answer?.accepted === true
    } catch (error) {
      if (admittedNothing((error as RefusedCall).remoteCode)) await move(record, 'failed')
    }
    if (isAccepted) await move(record, 'accepted')
  }

  async function start(launch: Launch, fingerprint: string): Promise<LaunchReceipt> {
    const { key, persona, text } = launch
    const sessionId = await inOrder(() => targetOf(launch))
    host.check()
    const sendRequested = text.trim() !== ''
    const record: LaunchRecord = {
      key,
      fingerprint,
      phase: 'starting',
      created: true,
      sendRequested,
      sessionId,
      persona,
      createdAt: clock(),
    }
    await prepare(record, 'starting')
    await prepare(record, sendRequested ? 'sending' : 'ready')
    if (sendRequested) await send(record, text)
    host.check()
    return receiptOf(record)
  }

  /** Looks up the outcome of a request, read-only. An unreadable conversation leaves it unknown. */
  async function reconcile(record: LaunchRecord): Promise<LaunchReceipt> {
    const isOpen = () => statusOf(record) === 'unknown'
    if (isOpen()) {
      const found = await lookUp(host, record).catch(() => 'gone')
      if (found !== 'gone') {
        record.created = true
        // Race: the launch itself may have stored the outcome meanwhile.
        if (isOpen() && found !== 'missing') record.phase = found === 'empty' ? 'ready' : 'accepted'
        await receipts.save()
      }
    }
    host.check()
    return receiptOf(record)
  }

  return {
    async launch(input: unknown): Promise<LaunchReceipt> {
      const launch = validateLaunch(input)
      const { key } = launch
      await ready()
      const fingerprint = fingerprintOf(launch)
      const [known, underWay] = [records.get(key), running.get(key)]
      const earlier = underWay ?? known
      if (earlier && earlier.fingerprint !== fingerprint) throw new Refusal(422, '原请求内容已变化')
      if (underWay) return underWay.receipt
      if (known) return reconcile(known)
      const reserved = [...running.keys()].filter(other => !records.has(other)).length
      if (records.size + reserved >= MOST_RECORDS) throw new Refusal(422, '帮手请求记录已满，请先处理现有请求')
      const receipt = start(launch, fingerprint).finally(() => running.delete(key))
      running.set(key, { fingerprint, receipt })
      return receipt
    },

    async status(key: unknown): Promise<LaunchReceipt> {
      if (!isKey(key)) throw new Refusal(422, '原请求标识无效')
      await ready()
      const record = records.get(key)
      if (!record) throw new Refusal(404, '原请求不存在')
      return reconcile(record)
    },

    async history(): Promise<LaunchHistory> {
      await ready()
      return readHistory({ host, receipts })
    },

    /** Aborts all running calls and refuses new ones. */
    close: host.close,
  }
}

const MOST_PAGES = 8

/** Matches the queued message that a request's prompt has become. */
const belongsTo = (key: string) => (message: unknown) =>
  isRecord(message) && isRecord(message.source) && message.source.kind === 'user' && message.source.rpcId === key

/** Searches the conversation for a request's prompt. "gone": no such conversation; "empty": the request had no text. */
async function lookUp(host: Host, record: LaunchRecord): Promise<'gone' | 'empty' | 'found' | 'missing'> {
  const { key, sessionId, phase, sendRequested } = record
  const projections = await host.projections(sessionId)
  if (!projections) return 'gone'
  if (phase === 'starting' && sendRequested === false) return 'empty'
  const { values, asOfSeq: throughSeq } = projections
  const waiting = ['next-turn', 'next-step'].flatMap(queue => values.inbox?.[queue] ?? [])
  if (waiting.some(belongsTo(key))) return 'found'

  let beforeSeq: number | undefined
  for (let page = 0; page < MOST_PAGES; page++) {
    const { records, hasMore } = await host.page(sessionId, { throughSeq, beforeSeq })
    const events = records.map(({ event }) => event)
    if (wasAdmitted(events, key)) return 'found'
    beforeSeq = events[0]?.seq
    if (!hasMore || beforeSeq === undefined) break
  }
  return 'missing'
}
