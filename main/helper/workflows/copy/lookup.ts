import { isRecord } from '#common/checks.ts'
import { type MediaCall, readByKey } from '../../media/frame/index.ts'
import type { FlowStep, StepChange } from '../flow.ts'
import { readReceipt, recordOutput } from './receipts.ts'

/** What a text that came at once, or a record that was saved, does to its step. */
export const succeededWith = (step: FlowStep, answer: unknown): StepChange => ({
  state: 'succeeded',
  output: recordOutput(step, answer),
  error: undefined,
})

async function lookUpText(call: MediaCall, step: FlowStep): Promise<StepChange> {
  const { status, result } = (await readByKey(call, `/v1/text/requests/${step.key}`)) ?? {}
  if (status === 'succeeded' && result) return succeededWith(step, result)
  if (status === 'failed') return { state: 'failed', error: undefined }
  return status === 'pending' ? { state: 'submitted', error: undefined } : { state: 'unknown' }
}

const oneLine = (text: unknown) => (typeof text === 'string' ? text.trim().replace(/\s+/g, ' ') : undefined)

/** The record that holds what the step saves. Such requests have no ledger: only the content tells. */
async function findSaved(call: MediaCall, { type, body = {} }: FlowStep): Promise<unknown> {
  const isPersona = type === 'persona_save'
  const answer = await call.request('GET', isPersona ? '/v1/personas' : '/v1/copy/history')
  const items = isRecord(answer) && Array.isArray(answer.items) ? answer.items.filter(isRecord) : []
  return items.find(({ description, content }) =>
    isPersona ? oneLine(description) === oneLine(body.description) : content === body.content,
  )
}

export const isSaving = ({ type }: FlowStep) => type === 'persona_save' || type === 'copy_save'

/** The change for a step whose record is there already, whoever made it; nothing for one that isn't. */
export async function alreadySaved(call: MediaCall, step: FlowStep): Promise<StepChange | null> {
  const found = await findSaved(call, step)
  return found ? succeededWith(step, found) : null
}

async function lookUpReceipt(call: MediaCall, step: FlowStep): Promise<StepChange> {
  const place = step.type === 'extract' ? '/v1/extractions' : '/v1/discovery/searches'
  if (step.job?.job_id) return readReceipt(step, await call.request('GET', `${place}/${step.job.job_id}`))
  const receipt = await readByKey(call, `${place}/by-key/${step.key}`)
  return receipt ? readReceipt(step, receipt) : { state: 'unknown' }
}

/** Asks what became of an unsettled copy step. */
export async function lookUpCopy(call: MediaCall, step: FlowStep): Promise<StepChange> {
  if (isSaving(step)) return (await alreadySaved(call, step)) ?? { state: 'unknown' }
  return step.type === 'extract' || step.type === 'discovery_search'
    ? lookUpReceipt(call, step)
    : lookUpText(call, step)
}
