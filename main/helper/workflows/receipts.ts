/*
 * Translates cloud answers into changes of a step, both right after an order and later, when its
 * outcome is looked up. The receipt kind in the step table picks the reader for each case. An
 * order that can't be confirmed becomes unknown instead of failed, so that it is looked up and not
 * paid for twice. The functions return changes and leave the step itself untouched; a change
 * without a state says nothing new about it.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import { rowOf } from '#common/workflow-steps/table.ts'
import { type JobView, type MediaCall, membersOf, readByKey, recordOf, ToolFailure } from '../media/frame/index.ts'
import { lookUpCopy, readReceipt, succeededWith } from './copy-receipts.ts'
import { assetView, type FlowStep, jobView, PROVIDER_UNKNOWN, rules, type StepChange, type StepState } from './flow.ts'

export const ADMISSION_UNKNOWN = {
  code: 'ADMISSION_UNKNOWN',
  message: '提交回执待确认，请查询原流程，勿重新生成',
}

function candidateView({ id, status, asset, plan }: PlainRecord): PlainRecord {
  // A plan of null is kept, since only undefined means that there is none.
  return { id, status, ...(isRecord(asset) && { asset: assetView(asset) }), ...(plan !== undefined && { plan }) }
}

/** The output of a finished job for later steps. */
function jobOutput(step: FlowStep, job: PlainRecord): PlainRecord {
  const { id, artifact_id, text, result, materials, candidates } = job
  const output: PlainRecord = { job: id }
  if (artifact_id) output.artifact = artifact_id
  if (text) output.text = text
  if (isRecord(result)) output.timeline = membersOf(result, ['duration', 'segments'])
  if (Array.isArray(materials))
    output.materials = materials.map(each => membersOf(each, ['asset_id', 'description', 'talking']))
  if (Array.isArray(candidates)) {
    const views = candidates.filter(isRecord).map(candidateView)
    output.candidates = views
    // Later steps refer to a single artifact. With one ready video and one failed, the ready one
    // becomes the artifact; with two ready, the choice stays open and no candidate is picked.
    const [only, ...others] = readyAssets(views)
    if (rowOf(step.type).receipt === 'remix job' && only && others.length === 0) output.artifact = only
  }
  return output
}

/** The playable videos of a remix. */
export const readyAssets = (candidates: unknown): string[] =>
  (Array.isArray(candidates) ? candidates : []).flatMap(each => {
    const { status, asset } = recordOf(each)
    return status === 'ready' && isRecord(asset) ? [String(asset.id)] : []
  })

/**
 * Any other status, such as running, means that the work is still under way.
 */
function stateOfJob({ status }: JobView): StepState {
  if (status === 'succeeded') return 'succeeded'
  return status === 'failed' || status === 'cancelled' ? 'failed' : 'submitted'
}

/** Applies a job's current state to its step. */
function readJob(value: unknown): StepChange {
  const answer = recordOf(value)
  // Without an id there is no proof that the order arrived, nor that it didn't.
  if (!answer.id) return { state: 'unknown' }
  const job = jobView(answer)
  // Must be tested before the status: such a job reports failed, yet whether the provider took the
  // order is open. Reading it as failed would invite a second order.
  if (answer.error === PROVIDER_UNKNOWN.code) return { job, state: 'unknown', error: PROVIDER_UNKNOWN }
  // The undefined error is deliberate: it clears the one left by an earlier lost answer, whereas
  // omitting the key would keep it.
  return { job, state: stateOfJob(job), error: undefined }
}

/** Applies the answer of a request to its step. An unreadable answer throws, because its outcome is unknown. */
export function readAdmission(step: FlowStep, answer: unknown): StepChange {
  switch (rowOf(step.type).receipt) {
    case 'library read':
    case 'copy record':
      return succeededWith(step, answer)
    case 'copy receipt':
      return readReceipt(step, answer)
    case 'voice operation':
      // The answer isn't read at all; lookUpVoice later fetches the outcome by the step's key.
      return { state: 'submitted' }
    case 'text': {
      const { text } = recordOf(answer)
      // An empty text passes, because only the type is checked.
      if (typeof text !== 'string') throw new ToolFailure('文字回执尚未确认', 'RECEIPT_INVALID')
      return { state: 'succeeded', output: { text } }
    }
    default: {
      const job = jobView(answer)
      if (!job.job_id) throw new ToolFailure('任务回执尚未确认', 'RECEIPT_INVALID')
      // Stays submitted even if the job has already finished, because the output is gathered by
      // the lookup.
      return { state: 'submitted', job }
    }
  }
}

async function lookUpText(call: MediaCall, { key }: FlowStep): Promise<StepChange> {
  const found = await readByKey(call, `/v1/text/requests/${key}`)
  if (!found) return { state: 'unknown' }
  const { status, result } = found
  if (status === 'failed') return { state: 'failed', error: undefined }
  // An empty change leaves the step as it was. That covers a request still in progress and a
  // success that came without its result.
  if (status !== 'succeeded' || !isRecord(result)) return {}
  return { state: 'succeeded', output: { text: result.text }, error: undefined }
}

async function lookUpVoice(call: MediaCall, { key }: FlowStep): Promise<StepChange> {
  const operation = await readByKey(call, `/v1/voice/operations/${key}`)
  // An operation that can't be found is handled like one the cloud itself calls unknown.
  const { status, id, asset_id, asset, job_id } = operation ?? { status: 'unknown' }
  if (status === 'failed') return { state: 'failed', error: undefined }
  if (status === 'uncertain' || status === 'unknown') return { state: 'unknown' }
  if (status !== 'succeeded') return {}
  const artifact = asset_id || recordOf(asset).id
  const output = {
    ...membersOf(operation, ['name', 'transcript']),
    ...(id ? { operation: id } : {}),
    ...(artifact ? { artifact } : {}),
  }
  if (!job_id) return { state: 'succeeded', output, error: undefined }
  // The operation has succeeded, but the job it started decides the state. With a running job the
  // step is submitted and already carries its output, which readJob doesn't overwrite.
  return { output, ...readJob(await call.request('GET', `/v1/jobs/${rules.id(job_id)}`)) }
}

async function lookUpJob(call: MediaCall, step: FlowStep): Promise<StepChange> {
  const place = rowOf(step.type).receipt === 'remix job' ? '/v1/remix/jobs' : '/v1/jobs'
  const id = step.job?.job_id
  // If the answer to the order was lost, there is no job id, and the key stored before sending is
  // the only way back to the job.
  const answer = id ? await call.request('GET', `${place}/${id}`) : await readByKey(call, `${place}/by-key/${step.key}`)
  const change = readJob(answer)
  return change.state === 'succeeded' ? { ...change, output: jobOutput(step, recordOf(answer)) } : change
}

/** Whether a failure says nothing about the text itself: a cancel, a change of account, an outage. */
function isTemporary(error: unknown): boolean {
  if (!(error instanceof ToolFailure)) return false
  const { code, status } = error
  // Status 0 is tested by itself because a missing status also turns into 0 in the last
  // comparison. A failure with no status at all is thus not temporary, unless its code says so.
  return code === 'CANCELLED' || code.startsWith('AUTH_') || status === 0 || (status ?? 0) >= 500
}

/** Reads a text of the library. Temporary failures throw, all others reject the step. */
export async function readLibrary(call: MediaCall, step: FlowStep): Promise<StepChange> {
  try {
    // The check of the answer stands inside the try too, so a text whose version has changed since
    // rejects the step: version 3 where 2 was asked for gives SOURCE_VERSION_CHANGED.
    return succeededWith(step, await call.request('GET', step.route as CloudPath<'GET'>))
  } catch (error) {
    if (isTemporary(error)) throw error
    return { state: 'rejected', error: error instanceof ToolFailure ? error.shown : ADMISSION_UNKNOWN }
  }
}

/** Looks up the outcome of a step. Never sends it again. */
export async function lookUp(call: MediaCall, step: FlowStep): Promise<StepChange> {
  switch (rowOf(step.type).receipt) {
    case 'library read':
      // Reading orders nothing, so here the lookup simply makes the request again.
      return readLibrary(call, step)
    case 'copy record':
    case 'copy receipt':
      return lookUpCopy(call, step)
    case 'text':
      return lookUpText(call, step)
    case 'voice operation':
      return lookUpVoice(call, step)
    default:
      return lookUpJob(call, step)
  }
}
