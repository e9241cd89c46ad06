import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure, statusOf } from '#common/failure.ts'
import { isUnfetched, type PosterJob } from '#common/posters/orders.ts'
import { serialQueue } from '#common/queues.ts'
import { settlementBy, usualSettling } from '#common/send-once.ts'
import type { PlanBindings } from './plan-bindings.ts'
import { hashOf, isInFlight, type PosterRequestReceipt, type Receipts } from './receipts.ts'
import { checkSendable, type Scope } from './scope.ts'

/** Identifies an order by its job, or by its idempotency key while no job is known. */
type OrderId = { jobId?: string | null; key?: string }

/**
 * The receipt's new state by its job. An order whose picture can still be fetched stays "unknown", so that it isn't
 * ordered again.
 */
const receiptChange = ({ id, status, receipt }: PosterJob) => {
  const isOpen = receipt?.status === 'unknown' || isUnfetched({ status, receipt })
  return { ...(isId(id) && { job_id: id }), state: isOpen ? 'unknown' : String(status) }
}

/** Orders posters: at most one per idempotency key, and no two with the same body at a time. */
export function createOrders({ receipts, bindings }: { receipts: Receipts; bindings: PlanBindings }) {
  const inOrder = serialQueue()

  async function lookUp({ account, call }: Scope, { jobId, key }: OrderId): Promise<PosterJob> {
    const path = jobId ? (`/v1/posters/jobs/${jobId}` as const) : (`/v1/posters/jobs/by-key/${key}` as const)
    const job = await call('GET', path)
    // Unreadable receipts block orders, not look-ups.
    const all = await receipts.all(account.ownerId).catch(() => [])
    const receipt = all.find(known => (known.job_id !== null && known.job_id === job.id) || known.key === key)
    if (receipt) await receipts.update(account.ownerId, receipt.key, receiptChange(job))
    return job
  }

  async function send({ account, call }: Scope, key: string, body: PlainRecord): Promise<PosterJob> {
    try {
      const job = await call('POST', '/v1/posters/jobs', body, key)
      await receipts.update(account.ownerId, key, receiptChange(job))
      return job
    } catch (error) {
      const state = settlementBy(usualSettling, error) === 'refused' ? 'rejected' : 'unknown'
      await receipts.update(account.ownerId, key, { state })
      throw error
    }
  }

  /** Looks up a key whose receipt is damaged. Until the cloud answers, nothing is ordered. */
  async function findAgain({ call }: Scope, key: string) {
    try {
      const job = await call('GET', `/v1/posters/jobs/by-key/${key}`)
      const { job_id = null, state } = receiptChange(job)
      return { job_id, state }
    } catch (cause) {
      if (statusOf(cause) === 404) return { job_id: null, state: 'rejected' }
      const sentence = '一份海报生成记录已损坏，需要先向云端核对，本次没有提交。请检查网络后重试'
      throw new Failure(sentence, { status: 409, cause })
    }
  }

  /** Stores the receipt of a new order, or returns the one that its key already has. */
  async function admit(scope: Scope, key: string, body: unknown): Promise<PosterRequestReceipt | undefined> {
    const { ownerId } = scope.account
    const hash = hashOf(body)
    await scope.during(() => receipts.mend(ownerId, lost => findAgain(scope, lost)))
    const all = await scope.during(() => receipts.all(ownerId))
    const earlier = all.find(known => known.key === key)
    if (earlier?.hash && earlier.hash !== hash) throw new Failure('原请求标识已用于不同的海报需求', { status: 409 })
    if (earlier) return earlier
    if (all.some(known => known.hash === hash && isInFlight(known)))
      throw new Failure('相同海报已有在途或未知回执，请查询原任务，不要重复生成', { status: 409 })
    if (scope.context.owner !== undefined) await bindings.check(scope, isRecord(body) && body.plan_id)

    checkSendable('/v1/posters/jobs', body, key)
    const receipt = { key, hash, state: 'submitting', job_id: null }
    await receipts.open(ownerId, receipt).catch(cause => {
      throw new Failure('无法保存海报生成记录，本次没有提交，请检查磁盘空间后重试', { status: 409, cause })
    })
    return undefined
  }

  return {
    lookUp,

    /**
     * Orders a poster. With `resend`, an order that the cloud doesn't know or has refused is sent again under its key.
     */
    async generate(scope: Scope, key: string, body: unknown, { resend = false } = {}): Promise<PosterJob> {
      // Serialised: of two equal orders at the same moment, the second must find the first one's receipt.
      const earlier = await inOrder(() => admit(scope, key, body))
      // `admit` has validated the body, or found it equal to a validated one.
      const order = body as PlainRecord
      if (!earlier) return send(scope, key, order)
      try {
        return await lookUp(scope, { jobId: earlier.job_id, key })
      } catch (error) {
        if (resend && earlier.hash && earlier.job_id === null && statusOf(error) === 404) return send(scope, key, order)
        throw error
      }
    },
  }
}
