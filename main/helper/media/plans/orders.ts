import type { PlainRecord } from '#common/checks.ts'
import { codeOf } from '#common/failure.ts'
import { type Admission, type MediaCall, readByKey, ToolFailure } from '../frame/index.ts'
import { jobView, rules } from '../rules.ts'
import { quoted } from './prepare.ts'
import { type MediaPlan, type MediaPlanTask, plans, planView } from './records.ts'

const UNCLEAR = '提交回执未确定，请用原方案查询，勿重新生成'

/** Applies a submission's outcome to its task. */
function admitted(task: MediaPlanTask, admission: Admission): MediaPlanTask {
  if (admission.state !== 'answered')
    return { ...task, state: admission.state, error: admission.error?.message ?? UNCLEAR }
  try {
    const job = jobView(admission.answer)
    if (job.job_id) return { ...task, state: 'submitted', job, job_id: job.job_id }
  } catch {
    // Without a definite refusal the order may have arrived.
  }
  return { ...task, state: 'unknown', error: UNCLEAR }
}

/** Applies a lookup by idempotency key to its task. */
function found(task: MediaPlanTask, answer: PlainRecord | null): MediaPlanTask {
  if (!answer?.id) return { ...task, job: { status: 'unknown' } }
  const job = jobView(answer)
  const { error: _, ...settled } = task
  return { ...settled, state: 'submitted', job, job_id: job.job_id }
}

async function lookedUp(call: MediaCall, task: MediaPlanTask): Promise<MediaPlanTask> {
  const { state, job_id, key } = task
  if (state === 'submitted' && job_id) return { ...task, job: jobView(await call.request('GET', `/v1/jobs/${job_id}`)) }
  if (state !== 'submitting' && state !== 'unknown') return task
  // An unknown key says nothing about the plan's other tasks.
  return found(task, await readByKey(call, `/v1/jobs/by-key/${key}`))
}

/** Looks up all orders of a plan and stores their states. Sends no order again. */
export async function recovered(call: MediaCall, plan: MediaPlan): Promise<MediaPlan> {
  const tasks: MediaPlanTask[] = []
  for (const task of plan.tasks) tasks.push(await lookedUp(call, task))
  const now = { ...plan, tasks }
  await plans.save(call.context, now)
  return now
}

/** Compares the plan with the current prices; a change expires it. */
async function refreshed(call: MediaCall, plan: MediaPlan): Promise<MediaPlan> {
  const tasks: MediaPlanTask[] = []
  for (const task of plan.tasks) {
    const fresh = await quoted(call, task).catch(async error => {
      if (codeOf(error) !== 'HTTP_409') throw error
      await plans.save(call.context, { ...plan, state: 'expired' })
      throw new ToolFailure('生成方案已变化，请重新准备', 'PLAN_CHANGED')
    })
    tasks.push(fresh)
  }
  return { ...plan, tasks }
}

const pathOf = ({ type }: MediaPlanTask) => (type === 'video' ? '/v1/creation/jobs' : '/v1/jobs')

/** Orders a plan, once. A repeated call only reports its state. */
export async function generate(call: MediaCall, args: PlainRecord, now: () => number) {
  const plan = await plans.load(call.context, rules.id(args.plan_id))
  if (plan.state === 'started') return { ...planView(await recovered(call, plan)), reused: true }
  if (plan.state === 'expired' || plan.expires_at <= now())
    throw new ToolFailure('生成方案已过期，请重新准备', 'PLAN_EXPIRED')

  const fresh = await refreshed(call, plan)
  call.check()
  const started: MediaPlan = { ...fresh, state: 'started' }
  const keep = (index: number, task: MediaPlanTask) => {
    started.tasks[index] = task
    return plans.save(call.context, started)
  }
  await plans.save(call.context, started)
  for (const [index, task] of started.tasks.entries()) {
    call.check()
    await keep(index, { ...task, state: 'submitting' })
    const outcome = admitted(task, await call.submit(pathOf(task), task.body, task.key))
    await keep(index, outcome)
    call.check()
    if (outcome.state !== 'submitted') break
  }
  return planView(started)
}
