import { validateRequest } from '#common/cloud/allow-list/index.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import { codeOf, messageOf } from '#common/failure.ts'
import type { PortraitService } from '../../portrait/index.ts'
import { TOO_LARGE, ToolFailure } from '../media/frame/index.ts'
import { alreadySaved, isSaving } from './copy-receipts.ts'
import { copyRequest, isCopyStep } from './copy-requests.ts'
import {
  type FlowStep,
  type FrozenRequest,
  hasSucceeded,
  isBlocked,
  resolve,
  type StepChange,
  type Work,
} from './flow.ts'
import { mediaRequest } from './media-requests.ts'
import { ADMISSION_UNKNOWN, lookUp, readAdmission, readLibrary } from './receipts.ts'

/**
 * Stores the cloud's answers. One that exceeds the file's size limit is looked up each time instead; the file has every
 * idempotency key.
 */
const keep = ({ save }: Work) =>
  save().catch(error => {
    if (codeOf(error) !== TOO_LARGE) throw error
  })

/** Looks up every step with an unknown outcome; a failed one may turn out to be pending after all. */
export async function sync(work: Work): Promise<void> {
  const { call, flow } = work
  const open = flow.steps.filter(({ state }) => ['submitted', 'submitting', 'unknown', 'failed'].includes(state))
  if (open.length === 0) return
  for (const step of open) Object.assign(step, await lookUp(call, step))
  await keep(work)
}

async function freeze(work: Work, step: FlowStep, prepare?: PortraitService['prepare']): Promise<FrozenRequest> {
  const input = resolve(work.flow, step)
  const request = isCopyStep(step.type) ? copyRequest(step.type, input) : await mediaRequest(work, step, input, prepare)
  checkSendable(request, step.key)
  return request
}

/** Requests that the cloud client refuses to send must not count as orders with an unknown outcome. */
function checkSendable({ method, route, body }: FrozenRequest, idempotencyKey: string) {
  if (method === 'GET') return
  try {
    validateRequest({ method, path: route, body, idempotencyKey })
  } catch (error) {
    throw new ToolFailure(messageOf(error))
  }
}

async function read({ call, save }: Work, step: FlowStep): Promise<StepChange> {
  try {
    return await readLibrary(call, step)
  } catch (error) {
    // Nothing was ordered: the next run reads again.
    step.state = 'ready'
    await save()
    throw error
  }
}

async function submit({ call }: Work, step: FlowStep): Promise<StepChange> {
  const admission = await call.submit(step.route as CloudPath<'POST'>, step.body, step.key)
  if (admission.state !== 'answered') return { state: admission.state, error: admission.error ?? ADMISSION_UNKNOWN }
  try {
    return readAdmission(step, admission.answer)
  } catch {
    return { state: 'unknown', error: ADMISSION_UNKNOWN }
  }
}

/** Submits all ready steps in order. A step that succeeds immediately can make the next ones ready. */
export async function run(work: Work, portraitPrepare?: PortraitService['prepare']): Promise<void> {
  const { call, flow, save } = work
  await sync(work)
  if (isBlocked(flow)) return
  for (const step of flow.steps) {
    if (step.state !== 'ready' || !step.depends.every(id => hasSucceeded(flow, id))) continue
    call.check()
    if (!step.body) {
      Object.assign(step, await freeze(work, step, portraitPrepare))
      await save()
    }
    const known = isSaving(step) ? await alreadySaved(call, step) : null
    if (known) Object.assign(step, known)
    else {
      // Write-ahead: whatever happens now, the idempotency key finds the order.
      step.state = 'submitting'
      await save()
      Object.assign(step, await (step.method === 'GET' ? read(work, step) : submit(work, step)))
    }
    // A failure here would look as if the step still had to be ordered.
    await keep(work)
    call.check()
    if (isBlocked(flow)) return
  }
}
