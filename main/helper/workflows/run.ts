import { validateRequest } from '#common/cloud/allow-list/index.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import { codeOf, messageOf } from '#common/failure.ts'
import type { PortraitService } from '../../portrait/index.ts'
import { TOO_LARGE, ToolFailure } from '../media/frame/index.ts'
import { alreadySaved, isSaving } from './copy-receipts.ts'
import { copyRequest, isCopyStep } from './copy-requests.ts'
import { type FlowStep, type FrozenRequest, hasSucceeded, isHeld, resolve, type StepChange, type Work } from './flow.ts'
import { mediaRequest } from './media-requests.ts'
import { ADMISSION_UNKNOWN, lookUp, readAdmission, readLibrary } from './receipts.ts'

/** Keeps what the cloud has told. What no longer fits is learnt anew each time: the file holds every key. */
const keep = ({ save }: Work) =>
  save().catch(error => {
    if (codeOf(error) !== TOO_LARGE) throw error
  })

/** Looks up every step whose outcome is open; one that has failed may turn out to be unsettled after all. */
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

/** What the cloud client would never send must not end as an order whose outcome is open. */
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
    // Nothing was sent: the next run reads anew.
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

/** Submits, in order, every step whose time has come. A step that succeeds at once lets the next ones go, too. */
export async function run(work: Work, portraitPrepare?: PortraitService['prepare']): Promise<void> {
  const { call, flow, save } = work
  await sync(work)
  if (isHeld(flow)) return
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
      // On the disk before anything is sent: whatever happens now, the key finds what was ordered.
      step.state = 'submitting'
      await save()
      Object.assign(step, await (step.method === 'GET' ? read(work, step) : submit(work, step)))
    }
    // A failure here would read as if the step still had to be ordered.
    await keep(work)
    call.check()
    if (isHeld(flow)) return
  }
}
