/*
 * Collects usage events in memory and sends them through the desktop bridge. Finished cloud calls
 * enter through trackApiRequest, which derives a feature from the path; the batcher stamps the
 * event, queues it and sends on a timer or once enough have gathered. Queue, session, failure
 * count and timer belong to the current subject, so setSubject has to come before track, or events
 * are discarded.
 */
import type { CloudBody, CloudPath } from '#common/cloud/contract.ts'
import { isCloudError } from '#common/cloud/exchange.ts'
import { getDesktopBridge } from '../desktop/bridge.ts'
import { newHexId } from './hex.ts'

const MOST_QUEUED = 100
const BATCH = 30
const FLUSH_AT = 15
const MOST_FAILURES = 5

const PATH = '/v1/telemetry/events' satisfies CloudPath<'POST'>

type Batch = CloudBody<'POST', typeof PATH>
type StampedEvent = Batch['events'][number]
export type TelemetryEvent = Omit<StampedEvent, 'event_id' | 'session_id' | 'source' | 'occurred_at'>

/**
 * Queues one user's events and sends them in batches. Failures are silent; a batch is dropped after the fifth in a row.
 */
export function createTelemetryBatcher(
  source: StampedEvent['source'],
  send: (events: StampedEvent[]) => Promise<void>,
) {
  let subject = ''
  let session = newHexId()
  let queue: StampedEvent[] = []
  let sending = false
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const stopTimer = () => {
    clearTimeout(timer)
    timer = undefined
  }
  // At most one timer is pending. The wait is 12 s after a success and doubles with each failure:
  // 24, 48, 96, then 180 s, because 192 is capped.
  function schedule() {
    if (timer !== undefined || queue.length === 0) return
    timer = setTimeout(
      () => {
        timer = undefined
        void flush()
      },
      Math.min(180_000, 12_000 * 2 ** Math.min(failures, 4)),
    )
  }

  async function flush(): Promise<void> {
    if (sending || queue.length === 0 || !subject) return
    stopTimer()
    sending = true
    // The user may change while the batch is on its way; the result then must not touch the new
    // user's queue or failure count.
    const sender = subject
    const batch = queue.slice(0, BATCH)
    const drop = () => {
      // Removes by identity, not by position: events tracked during the send may already have
      // pushed the oldest ones out of the full queue.
      queue = queue.filter(event => !batch.includes(event))
      failures = 0
    }
    try {
      await send(batch)
      if (subject === sender) drop()
    } catch {
      if (subject === sender && ++failures === MOST_FAILURES) drop()
    }
    sending = false
    schedule()
  }

  return {
    /** The signed-in user's id, or an empty text. Another user starts with an empty queue and a new session. */
    setSubject(id: string) {
      if (id === subject) return
      subject = id
      session = newHexId()
      queue = []
      failures = 0
      stopTimer()
    },
    track(event: TelemetryEvent) {
      if (!subject) return
      const stamp = { event_id: newHexId(), session_id: session, source, occurred_at: Date.now() / 1000 }
      // Beyond 100 events the oldest are lost. The stamp is spread last, so its fields win over
      // the event's.
      queue = [...queue, { ...event, ...stamp }].slice(-MOST_QUEUED)
      if (queue.length >= FLUSH_AT) void flush()
      else schedule()
    },
    flush,
  }
}

export const telemetry = createTelemetryBatcher('desktop', async events => {
  const body: Batch = { events }
  const answer = await getDesktopBridge().cloudRequest({ method: 'POST', path: PATH, body })
  // The bridge can return an error as an ordinary answer; throwing makes flush count it as a
  // failure.
  if (isCloudError(answer)) throw new Error('遥测暂不可用')
})

type Feature = NonNullable<TelemetryEvent['feature']>

const features = new Map<string, Feature>([
  ['jobs', 'video'],
  ['creation', 'video'],
  ['text', 'copy'],
  ['copy', 'copy'],
  ['library', 'library'],
  ['personas', 'library'],
  ['voice', 'voice'],
  ['speech', 'voice'],
  ['mentor', 'mentor'],
  ['social', 'publish'],
  ['assets', 'assets'],
  ['projects', 'projects'],
  ['discovery', 'discovery'],
  ['extractions', 'discovery'],
  ['support', 'support'],
])

export function telemetryFeatureOf(path: string): Feature {
  // Takes the segment after the version: '/v1/jobs/12' gives 'jobs' and so 'video'. Unlisted
  // segments become 'other'.
  const segment = /^\/v1\/([^/?]*)/.exec(path)?.[1] ?? ''
  if (segment === 'me') return path.includes('referrals') ? 'referrals' : 'account'
  return features.get(segment) ?? 'other'
}

/** Records the outcome and duration of a cloud call, except for telemetry's own requests. */
export function trackApiRequest(path: string, start: number, outcome: NonNullable<TelemetryEvent['outcome']>) {
  if (path.startsWith('/v1/telemetry/')) return
  // The start must come from performance.now() as well. A call of 150 s is recorded as 120,000 ms.
  const elapsed = Math.round(performance.now() - start)
  telemetry.track({
    name: 'api_request',
    feature: telemetryFeatureOf(path),
    outcome,
    duration_ms: Math.min(120_000, Math.max(0, elapsed)),
  })
}
