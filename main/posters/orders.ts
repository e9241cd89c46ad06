import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { settlementBy, usualSettling } from '#common/send-once.ts'
import type { PlanBindings } from './plan-bindings.ts'
import { hashOf, isInFlight, type PosterRequestReceipt, type Receipts } from './receipts.ts'
import { checkSendable, type Scope } from './scope.ts'

const JOBS = '/v1/posters/jobs'

/** Which order of a poster is meant: by its job, or by its key while no job is known. */
export type Wanted = { jobId?: string | null; key?: string }

/** Orders posters so that one key never leads to two, and one body not to two at a time. */
export function createOrders({
  receipts,
  bindings,
  warn,
}: {
  receipts: Receipts
  bindings: PlanBindings
  warn(message: string, error: unknown): void
}) {
  /** For what is known only after the order has gone out: a full disk must not hide the poster from its buyer. */
  async function note({ account }: Scope, receipt: PosterRequestReceipt): Promise<void> {
    await receipts
      .store(account.ownerId, receipt)
      .catch(error => warn('海报生成记录未能更新，下次查询时会再次更新', error))
  }

  async function noteJob(scope: Scope, job: PlainRecord, key: string | undefined): Promise<void> {
    const all = await receipts.all(scope.account.ownerId).catch(() => [])
    const receipt = all.find(known => (known.job_id !== null && known.job_id === job.id) || known.key === key)
    const { id, status, receipt: outcome } = job
    if (!receipt || typeof id !== 'string') return
    const state = isRecord(outcome) && outcome.status === 'unknown' ? 'unknown' : String(status)
    if (receipt.state !== state || receipt.job_id !== id) await note(scope, { ...receipt, job_id: id, state })
  }

  async function lookUp(scope: Scope, { jobId, key }: Wanted): Promise<PlainRecord> {
    const job = await scope.call({ method: 'GET', path: jobId ? `${JOBS}/${jobId}` : `${JOBS}/by-key/${key}` })
    await noteJob(scope, job, key)
    return job
  }

  async function send(scope: Scope, receipt: PosterRequestReceipt, body: unknown): Promise<PlainRecord> {
    try {
      const job = await scope.call({ method: 'POST', path: JOBS, body, idempotencyKey: receipt.key })
      await note(scope, { ...receipt, job_id: isId(job.id) ? job.id : null, state: String(job.status) })
      return job
    } catch (error) {
      const state = settlementBy(usualSettling, error) === 'refused' ? 'rejected' : 'unknown'
      await note(scope, { ...receipt, state })
      throw error
    }
  }

  return {
    lookUp,

    async generate(scope: Scope, key: string, body: unknown): Promise<PlainRecord> {
      const { ownerId } = scope.account
      const hash = hashOf(body)
      const all = await scope.during(() => receipts.all(ownerId))
      const earlier = all.find(known => known.key === key)
      if (earlier && earlier.hash !== hash) throw new Failure('原请求标识已用于不同的海报需求', { status: 409 })
      if (earlier) return lookUp(scope, { jobId: earlier.job_id, key })
      if (all.some(known => known.hash === hash && isInFlight(known)))
        throw new Failure('相同海报已有在途或未知回执，请查询原任务，不要重复生成', { status: 409 })
      if (scope.context.owner !== undefined) await bindings.check(scope, isRecord(body) && body.plan_id)

      checkSendable({ method: 'POST', path: JOBS, body, idempotencyKey: key })
      const receipt = { key, hash, state: 'submitting', job_id: null }
      await receipts.store(ownerId, receipt).catch(cause => {
        throw new Failure('无法保存海报生成记录，本次没有提交，请检查磁盘空间后重试', { status: 409, cause })
      })
      return send(scope, receipt, body)
    },
  }
}
